/*
 * Turns requests and replies into JSON and back, for the talk between the main program and the
 * helper. Reading goes through Fields, which takes entries by key, goes on with default values
 * after a problem, and lets finish decide between the value and the problem. Bytes travel as
 * base64, and enumerators as names from a table. The writing and reading functions must agree on
 * every key.
 */
#include "cardhelper/protocol.h"

#include <algorithm>
#include <array>

#include "foundation/base64.h"
#include "foundation/json.h"

namespace cardhelper {

namespace {

// A name's position is the number of its Mechanism, in both directions, so table and enumeration
// must keep the same order.
constexpr std::array<std::string_view, 2> mechanisms = {"rsa", "ecdsa"};
// Indexed by FailureCode, whose order it must follow. A new code needs its name here, or name_of
// reads behind the end.
constexpr std::array<std::string_view, 11> codes = {
    "wrong_pin",    "pin_locked",      "pin_expired", "cancelled",   "gone", "not_logged_in",
    "device_error", "key_cannot_sign", "module",      "bad_request", "other"};

/// Reads the entries of an object; the first that is missing, or of another kind, is the error.
class Fields {
 public:
  // Only a reference is kept, so json must outlive this object. When it is no object, take finds
  // no key in it and "no object" stays the problem.
  explicit Fields(const Json& json) : json_(json) {
    if (!json.is_object()) problem_ = "no object";
  }
  std::string text(const char* key) { return take(key, &Json::is_string, std::string()); }
  bool flag(const char* key) { return take(key, &Json::is_boolean, false); }
  std::string bytes(const char* key) {
    const std::string encoded = text(key);
    auto decoded = foundation::from_base64(encoded);
    // After a failed text() the empty string is decoded, and the problem noted first stays.
    if (!decoded) fail(key);
    return decoded.value_or("");
  }
  template <class Choice, size_t count>
  Choice one_of(const char* key, const std::array<std::string_view, count>& names) {
    const auto found = std::ranges::find(names, text(key));
    // An unknown name is a problem just like a missing one; "ecdsa" is found at 1 and gives the
    // choice with that number.
    if (found == names.end()) return fail(key), Choice{};
    return static_cast<Choice>(found - names.begin());
  }
  template <class Item, class Read>
  std::vector<Item> list(const char* key, Read read) {
    std::vector<Item> items;
    // Held in a variable because the Fields of the entries refer into it.
    const Json list = take(key, &Json::is_array, Json::array());
    for (const Json& entry : list) {
      Fields fields(entry);
      items.push_back(read(fields));
      // Each entry notes problems in its own Fields; unless they are handed up, the outer finish
      // would not see them.
      if (!fields.problem_.empty()) problem_ = fields.problem_;
    }
    return items;
  }

  template <class T>
  Result<T, std::string> finish(T value) const {
    // The argument is built before this runs, so the reads inside it have already noted their
    // problems. After one, value may hold defaults and is dropped.
    if (!problem_.empty()) return Err(problem_);
    return value;
  }

 private:
  template <class T>
  T take(const char* key, bool (Json::*is_right)() const noexcept, T otherwise) {
    // An entry of the wrong kind counts as missing: a number under "label" gives "bad label".
    const auto found = json_.find(key);
    if (found == json_.end() || !((*found).*is_right)()) return fail(key), otherwise;
    return found->template get<T>();
  }
  void fail(std::string_view key) {
    // The first problem wins. Braced initialisers are read from left to right, so a request with
    // both serial and label wrong gives "bad serial". The helper's main program compares the error
    // with "bad data", so the wording matters.
    if (problem_.empty()) problem_ = "bad " + std::string(key);
  }

  const Json& json_;
  std::string problem_;
};

Result<Json, std::string> parse(std::string_view line) {
  // Refusing repeated names leaves no doubt about which of two values counts.
  auto json = foundation::parse_json(line, foundation::RepeatedNames::Refuse);
  if (!json) return Err(json.error().message);
  return std::move(*json);
}

}  // namespace

std::string_view name_of(FailureCode code) {
  return codes[static_cast<size_t>(code)];
}

std::string write_request(const Request& request) {
  if (const auto* list = std::get_if<ListTokens>(&request))
    return foundation::write_json({{"op", "tokens"}, {"module", list->module}});
  // "pin" only says whether a PIN follows; the helper reads the PIN itself from a line of its own.
  const auto& sign = std::get<Sign>(request);
  return foundation::write_json({{"op", "sign"},
                                 {"module", sign.module},
                                 {"serial", sign.serial},
                                 {"label", sign.label},
                                 {"cert", sign.fingerprint},
                                 {"mechanism", mechanisms[static_cast<size_t>(sign.mechanism)]},
                                 {"data", foundation::to_base64(sign.data)},
                                 {"pin", sign.pin}});
}

Result<Request, std::string> read_request(std::string_view line) {
  const Json json = TRY(parse(line));
  Fields fields(json);
  const std::string what = fields.text("op");
  if (what == "tokens") return fields.finish<Request>(ListTokens{fields.text("module")});
  // A missing "op" ends here too, since text() then gives an empty string.
  if (what != "sign") return Err(std::string("bad op"));
  return fields.finish<Request>(Sign{
      fields.text("module"), fields.text("serial"), fields.text("label"), fields.text("cert"),
      fields.one_of<Mechanism>("mechanism", mechanisms), fields.bytes("data"), fields.flag("pin")});
}

std::string write_reply(const Reply& reply) {
  if (const auto* signature = std::get_if<Signature>(&reply))
    return foundation::write_json({{"signature", foundation::to_base64(signature->bytes)}});
  if (const auto* failure = std::get_if<Failure>(&reply))
    return foundation::write_json({{"failed",
                                    {{"code", name_of(failure->code)},
                                     {"last_try", failure->last_try},
                                     {"text", failure->text}}}});
  // Whatever is neither a signature nor a failure must be Tokens; std::get throws if Reply gets
  // another kind without a branch above.
  Json tokens = Json::array();
  for (const TokenInfo& token : std::get<Tokens>(reply)) {
    Json certificates = Json::array();
    for (const CertOnToken& certificate : token.certificates)
      certificates.push_back(
          {{"der", foundation::to_base64(certificate.der)}, {"has_key", certificate.has_key}});
    tokens.push_back({{"label", token.label},
                      {"serial", token.serial},
                      {"manufacturer", token.manufacturer},
                      {"model", token.model},
                      {"pin_pad", token.pin_pad},
                      {"keys_visible", token.keys_visible},
                      {"certificates", std::move(certificates)}});
  }
  Json json;
  json["tokens"] = std::move(tokens);
  return foundation::write_json(json);
}

// The key that is present decides the kind, with "signature" before "failed". Anything else, even
// JSON that is no object, falls through to the tokens and fails there if they are missing.
Result<Reply, std::string> read_reply(std::string_view line) {
  const Json json = TRY(parse(line));
  Fields fields(json);
  if (json.contains("signature")) return fields.finish<Reply>(Signature{fields.bytes("signature")});
  if (json.contains("failed")) {
    Fields failure(json["failed"]);
    // The entries are read through failure, so its own finish must be asked; fields knows nothing
    // of their problems.
    return failure.finish<Reply>(Failure{failure.one_of<FailureCode>("code", codes),
                                         failure.text("text"), failure.flag("last_try")});
  }
  auto tokens = fields.list<TokenInfo>("tokens", [](Fields& token) {
    return TokenInfo{token.text("label"),
                     token.text("serial"),
                     token.text("manufacturer"),
                     token.text("model"),
                     token.flag("pin_pad"),
                     token.flag("keys_visible"),
                     token.list<CertOnToken>("certificates", [](Fields& certificate) {
                       return CertOnToken{certificate.bytes("der"), certificate.flag("has_key")};
                     })};
  });
  // An empty list is a valid reply.
  return fields.finish<Reply>(std::move(tokens));
}

}  // namespace cardhelper
