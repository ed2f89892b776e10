#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "certstore/signing_key.h"
#include "foundation/job_control.h"
#include "platform/secret.h"

// Keys on smart cards. Their libraries run in the card helper, one process for each call: these
// functions block until it has answered, and `job` ends it.

namespace certstore::token {

/// A card, or something like one.
struct TokenKeys {
  std::string label, serial, manufacturer, model;
  bool pin_pad = false;                   ///< the PIN is typed on the reader
  std::vector<Certificate> keys;          ///< those that may sign
  std::vector<Certificate> certificates;  ///< all, in the token's order
};

/// `module` is the full path of the card's PKCS#11 library.
Result<std::vector<TokenKeys>, SignError> list_tokens(const std::string& module,
                                                      const JobControl& job = {});

/// The key of one of the token's certificates. Without a PIN, the reader asks for it.
Result<SigningKey, SignError> card_key(const std::string& module, const TokenKeys& token,
                                       const Certificate& certificate, std::optional<Secret> pin,
                                       const JobControl& job = {});

struct KnownModule {
  std::string name;
  std::string path;
};
/// The libraries for cards that this computer has.
std::vector<KnownModule> installed_modules();

}  // namespace certstore::token
