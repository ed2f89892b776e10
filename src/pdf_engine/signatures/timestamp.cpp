/*
 * Obtains a time stamp for a signature value over HTTP and keeps the passwords for servers that
 * want a login. A request carries the SHA-256 hash of the signature and a fresh nonce; the token
 * that comes back is accepted only if it matches both and its own signature holds. The login is
 * held back until the server answers 401. Whether it was then accepted is noted in the
 * TimestampServer, and that note decides whether a typed password may be saved.
 */
#include "pdf_engine/signatures/timestamp.h"

#include <fmt/format.h>

#include <array>

#include "foundation/log.h"
#include "foundation/random.h"
#include "pdf_engine/signatures/timestamp_token.h"
#include "platform/http.h"
#include "platform/saved_secrets.h"

namespace pdf_editor::sign {

using certstore::DigestAlgorithm;
using enum SignError::Kind;

namespace {

constexpr std::string_view log_target = "pdf_editor::sign::timestamp";

// Reading, saving and forgetting all build the key here. A change to its form would cut off the
// passwords already stored.
platform::SecretPlace place_of(const std::string& user, const std::string& address) {
  return {"timestamp", user + "@" + address};
}

/// Eight bytes, the first neither zero nor negative: what comes back must be the same.
std::string make_nonce() {
  std::array<uint8_t, 8> bytes;
  foundation::fill_random(bytes);
  // The mask leaves an even number from 0 to 126 and the 1 makes it 1 to 127: 0x00 becomes 0x01,
  // 0xFF becomes 0x7F. As a DER integer it is then positive and has no leading zero, so the nonce
  // read from the token can be compared byte for byte.
  bytes[0] = static_cast<uint8_t>((bytes[0] & 0x7E) + 1);
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::string make_query(std::string_view signature, std::string_view nonce) {
  const std::string imprint = der::element(
      der::Sequence,
      {der::element(der::Sequence, der::oid(certstore::oid_of(DigestAlgorithm::Sha256))),
       der::element(der::OctetString,
                    certstore::digest_parts(DigestAlgorithm::Sha256, {signature}))});
  // In order: version 1, the hash with its algorithm, the nonce, and a true flag that asks for the
  // authority's certificate. Without that certificate in the token, read_timestamp_token has
  // nothing to check the signature with.
  return der::element(der::Sequence,
                      {der::der_integer("\1"), imprint, der::element(der::Integer, nonce),
                       der::element(der::Boolean, "\xFF")});
}

/// The token inside an answer; nothing when the authority refused.
std::optional<std::string_view> token_from_reply(std::string_view reply) {
  const auto whole = der::first_element(reply);
  const auto parts = whole ? der::split_elements(whole->content) : std::nullopt;
  if (!parts || parts->size() < 2) return std::nullopt;
  const auto status = der::split_elements(parts->front().content);
  if (!status || status->empty() || status->front().tag != der::Integer) return std::nullopt;
  const std::string_view value = status->front().content;
  // Status 0 is granted and 1 is granted with changes. The zero needs its explicit length, because
  // a plain "\0" literal would turn into an empty view.
  const bool granted = value == std::string_view("\0", 1) || value == "\1";
  // This is a view into `reply`, which has to outlive it.
  return granted ? std::optional((*parts)[1].whole) : std::nullopt;
}

Result<platform::HttpReply, SignError> post(const TimestampServer& server, const std::string& query,
                                            std::optional<platform::HttpLogin> login,
                                            const JobControl& job) {
  // Plain HTTP is let through at this level; ask() turns down a user on an address that is not
  // https before it gets here. The answer may take up to 262,144 bytes and 30 seconds.
  auto reply = platform::fetch({.address = server.address,
                                .headers = {"Content-Type: application/timestamp-query",
                                            "Accept: application/timestamp-reply"},
                                .body = query,
                                .login = std::move(login),
                                .allow_plain_http = true,
                                .most_redirects = 3,
                                .most_bytes = 256 << 10,
                                .whole_time = std::chrono::seconds(30)},
                               job);
  if (reply) return std::move(*reply);
  // Kept apart from the other failures, so that a job the user stopped is not reported as an
  // unreachable server.
  if (reply.error().kind == platform::HttpError::Kind::Cancelled) return Err(SignError(Cancelled));
  return Err(SignError(TimestampUnreachable, reply.error().message));
}

// An empty secret means either that none was saved or that reading failed; only the failure is
// logged. The login is then tried with an empty password.
Secret saved_password(const TimestampServer& server) {
  auto saved = platform::read_secret(place_of(server.user, server.address));
  if (!saved)
    log_warn(log_target, "the saved time stamp password could not be read: {}", saved.error());
  return saved && *saved ? **saved : Secret();
}

// Sends the query without a login first and repeats it with one only after a 401 and only if a
// user is set. The same query, nonce included, serves both times.
Result<std::string, SignError> ask(TimestampServer& server, const std::string& query,
                                   const JobControl& job) {
  // Checked before anything is sent, even though the server might never ask for the login.
  if (!server.user.empty() && !platform::is_https(server.address))
    return Err(SignError(TimestampLoginInClear));
  auto reply = TRY(post(server, query, std::nullopt, job));
  if (reply.status == 401 && !server.user.empty()) {
    // A password in the request takes precedence over the saved one.
    const Secret password = server.password.empty() ? saved_password(server) : server.password;
    reply = TRY(post(server, query, platform::HttpLogin{server.user, password}, job));
    // Set only on this path. A server that answers without asking leaves the flag as it was, since
    // the password was never put to the test.
    server.login_accepted = reply.status == 200;
  }
  // Reached with 401 either when there is no user to log in with or when the login was turned
  // down.
  if (reply.status == 401) return Err(SignError(TimestampLoginRefused));
  if (reply.status != 200)
    return Err(SignError(TimestampUnreachable, fmt::format("HTTP {}", reply.status)));
  return std::move(reply.body);
}

}  // namespace

Result<std::string, SignError> timestamp_signature(std::string_view signature,
                                                   TimestampServer& server, const JobControl& job) {
  const std::string nonce = make_nonce();
  const std::string reply = TRY(ask(server, make_query(signature, nonce), job));
  const auto token = token_from_reply(reply);
  const auto data = token ? SignedData::read(*token) : std::nullopt;
  const auto stamp = data ? read_timestamp_token(*data, {signature}) : std::nullopt;
  // A refusal, an unreadable token, another message's hash, a bad signature and a foreign nonce
  // all end in the same error.
  if (!stamp || !stamp->verified() || stamp->nonce != nonce)
    return Err(SignError(TimestampUnusable));
  // Copied out, because the view would dangle once `reply` goes away.
  return std::string(*token);
}

bool save_timestamp_password(const TimestampServer& server) {
  // An empty password means that a saved one may have served, so there is nothing new to keep.
  if (!server.login_accepted || server.password.empty()) return false;
  const auto saved = platform::save_secret(place_of(server.user, server.address),
                                           "Kelvo PDF: " + server.address, server.password);
  if (!saved) log_warn(log_target, "the time stamp password could not be saved: {}", saved.error());
  return saved.has_value();
}

bool forget_timestamp_password(const std::string& user, const std::string& address) {
  const auto done = platform::forget_secret(place_of(user, address));
  if (!done)
    log_warn(log_target, "the time stamp password could not be forgotten: {}", done.error());
  return done.has_value();
}

}  // namespace pdf_editor::sign
