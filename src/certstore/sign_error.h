#pragma once

#include <string>

#include "foundation/shared_string.h"

namespace certstore {

/// Every way in which signing can fail.
struct SignError {
  enum class Kind : uint8_t {
    // A certificate file
    NotCertificateFile,
    WrongPassword,
    NoPrivateKey,
    KeyMismatch,
    // A certificate and its key
    UnsupportedKey,
    UnreadableCertificate,
    CertificateExpired,
    CertificateNotYetValid,
    NotForSigning,
    // The document
    UnreadableStructure,
    Encrypted,
    CertifiedNoChanges,
    PageChanged,
    SigningInternal,
    // Whoever holds the key
    Cancelled,
    WrongPin,  ///< with `last_try`
    PinLocked,
    KeyGone,
    PinExpired,
    NotLoggedIn,
    DeviceError,
    KeyCannotSign,
    KeychainLocked,
    SigningFailed,   ///< with a text
    ModuleUnusable,  ///< with a text: a card's library
    HelperMissing,
    // The time stamp
    TimestampUnreachable,  ///< with a text
    TimestampLoginRefused,
    TimestampLoginInClear,
    TimestampUnusable,
    // The result
    SelfCheckFailed,
    InputUnreadable,
    OutputUnwritable,
  };
  Kind kind = Kind::SigningInternal;
  std::string text{};     ///< technical, in English
  bool last_try = false;  ///< one more wrong PIN locks the card
  int system_code = 0;    ///< why the system could not write the file

  SignError(Kind kind, std::string text = {}, bool last_try = false)
      : kind(kind), text(std::move(text)), last_try(last_try) {}
  friend bool operator==(const SignError&, const SignError&) = default;
};

/// What the user reads.
foundation::SharedString error_text(const SignError& error);

}  // namespace certstore
