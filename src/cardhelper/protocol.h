#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "foundation/result.h"

// What the program and its card helper say to each other: one line of JSON each way, for one
// helper process. A PIN follows the request on a line of its own, outside the JSON.

namespace cardhelper {

struct ListTokens {
  std::string module;  ///< full path of the card's PKCS#11 library
};

enum class Mechanism : uint8_t {
  Rsa,    ///< signs a DigestInfo
  Ecdsa,  ///< signs the bare digest
};

struct Sign {
  std::string module;
  std::string serial, label;  ///< of the token, as it was listed
  std::string fingerprint;    ///< of the certificate whose key signs
  Mechanism mechanism{};
  std::string data;
  bool pin = false;  ///< false: it is typed on the reader
};
using Request = std::variant<ListTokens, Sign>;

struct CertOnToken {
  std::string der;
  bool has_key = false;  ///< its key could be seen without logging in
};

/// A card, or something like one.
struct TokenInfo {
  std::string label, serial, manufacturer, model;
  bool pin_pad = false;       ///< the PIN is typed on the reader
  bool keys_visible = false;  ///< without logging in
  std::vector<CertOnToken> certificates;
};

enum class FailureCode : uint8_t {
  WrongPin,
  PinLocked,
  PinExpired,
  Cancelled,
  Gone,  ///< the token or the key is not there any more
  NotLoggedIn,
  DeviceError,
  KeyCannotSign,
  Module,  ///< the library cannot be used
  BadRequest,
  Other,
};

struct Failure {
  FailureCode code = FailureCode::Other;
  std::string text = {};  ///< technical, in English
  bool last_try = false;  ///< one more wrong PIN locks the token
};

using Tokens = std::vector<TokenInfo>;
struct Signature {
  std::string bytes;  ///< as the token gives it: of ECDSA two numbers, one behind the other
};
using Reply = std::variant<Tokens, Signature, Failure>;

// Lines without their line feed. Reading is strict; an error says what is wrong.
std::string write_request(const Request& request);
Result<Request, std::string> read_request(std::string_view line);
std::string write_reply(const Reply& reply);
Result<Reply, std::string> read_reply(std::string_view line);

std::string_view name_of(FailureCode code);

}  // namespace cardhelper
