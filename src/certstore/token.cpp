/*
 * Lists the certificates on cards and signs with their keys by way of a separate helper program.
 * Each exchange finds the helper, starts it, writes one request and perhaps a PIN, reads the whole
 * reply and turns failures into signing errors. Listing asks at once; choosing a key only prepares
 * a signer, which starts a helper for each signature. The PIN stays with that signer, so several
 * signatures need no further question to the caller.
 */
#include "certstore/token.h"

#include <fmt/format.h>

#include "cardhelper/protocol.h"
#include "certstore/issuers.h"
#include "foundation/log.h"
#include "platform/child_process.h"

namespace certstore::token {

using cardhelper::FailureCode;
using platform::ChildError;
using platform::ChildProcess;
using enum SignError::Kind;

namespace {

constexpr std::string_view log_target = "certstore::token";

// Looks for the helper in the directory of the running program, which Linux names through a
// symbolic link.
std::optional<std::filesystem::path> find_card_helper() {
  std::error_code error;
  const auto self = std::filesystem::read_symlink("/proc/self/exe", error);
  const auto helper = self.parent_path() / "kelvo-card-helper";
  // The link's error is tested first, because the file check overwrites it. Without a link the
  // path would be a bare name, sought in the working directory.
  if (!error && std::filesystem::is_regular_file(helper, error)) return helper;
  log_warn(log_target, "no card helper at {}", helper.native());
  return std::nullopt;
}

// A helper that runs out of time is reported as a device error; the kinds without a case of their
// own keep their message as technical text.
SignError explain(const ChildError& error) {
  switch (error.kind) {
    case ChildError::Kind::Cancelled:
      return Cancelled;
    case ChildError::Kind::TimedOut:
      return DeviceError;
    case ChildError::Kind::NotStarted:
      return {SigningFailed, "the card helper did not start: " + error.message};
    default:
      return {SigningFailed, "the card helper: " + error.message};
  }
}

SignError explain(const cardhelper::Failure& failure) {
  switch (failure.code) {
    case FailureCode::WrongPin:
      return {WrongPin, {}, failure.last_try};
    case FailureCode::PinLocked:
      return PinLocked;
    case FailureCode::PinExpired:
      return PinExpired;
    case FailureCode::Cancelled:
      return Cancelled;
    case FailureCode::Gone:
      return KeyGone;
    case FailureCode::NotLoggedIn:
      return NotLoggedIn;
    case FailureCode::DeviceError:
      return DeviceError;
    case FailureCode::KeyCannotSign:
      return KeyCannotSign;
    // These codes have no sentence of their own, so they are logged and passed on with the
    // helper's text.
    case FailureCode::Module:
    case FailureCode::BadRequest:
    case FailureCode::Other:
      break;
  }
  log_warn(log_target, "card helper: {}: {}", cardhelper::name_of(failure.code), failure.text);
  return {SigningFailed, failure.text};
}

/// One helper process, asked once.
Result<std::string, ChildError> ask(const std::filesystem::path& helper, const std::string& request,
                                    const std::optional<Secret>& pin,
                                    const platform::ChildLimits& limits) {
  ChildProcess child = TRY(ChildProcess::start({helper}, limits));
  TRY(child.write(request));
  // The line end separates the request from the PIN, which goes on a second line.
  TRY(child.write("\n"));
  if (pin) {
    TRY(child.write(pin->view()));
    TRY(child.write("\n"));
  }
  // Tells the helper that nothing more will come.
  child.close_input();
  // Read before waiting: a child that is stuck on a full output pipe would not exit.
  std::string reply = TRY(child.read_to_end());
  const int status = TRY(child.wait());
  // The status counts only when there is no reply; a helper that answered and then exited badly is
  // still heard. A negative status is a signal, so -9 reads "signal 9".
  if (reply.empty())
    return Err(ChildError{ChildError::Kind::Closed,
                          status < 0 ? fmt::format("it stopped (signal {})", -status)
                                     : fmt::format("it stopped (exit code {})", status)});
  return reply;
}

/// What was asked for, or why there is none.
template <class Wanted>
Result<Wanted, SignError> exchange(const cardhelper::Request& request,
                                   const std::optional<Secret>& pin,
                                   const platform::ChildLimits& limits) {
  const auto helper = find_card_helper();
  if (!helper) return Err(SignError(HelperMissing));
  const auto line = ask(*helper, cardhelper::write_request(request), pin, limits);
  if (!line) {
    log_warn(log_target, "the card helper failed: {}", line.error().message);
    return Err(explain(line.error()));
  }
  auto reply = cardhelper::read_reply(*line);
  if (!reply)
    return Err(SignError(SigningFailed, "the card helper's reply is unreadable: " + reply.error()));
  if (const auto* failure = std::get_if<cardhelper::Failure>(&*reply))
    return Err(explain(*failure));
  // A well-formed reply of another type than the request calls for is an internal error, not the
  // card's.
  auto* wanted = std::get_if<Wanted>(&*reply);
  if (!wanted) return Err(SignError(SigningInternal));
  return std::move(*wanted);
}

class CardSigner : public Signer {
 public:
  CardSigner(cardhelper::Sign request, std::optional<Secret> pin, JobControl job)
      : request_(std::move(request)), pin_(std::move(pin)), job_(std::move(job)) {}

  // Writes the data into the stored request, so calls on one signer must not overlap.
  Result<std::string, SignError> sign(std::string_view digest) override {
    request_.data = digest;
    if (request_.mechanism == cardhelper::Mechanism::Rsa) {
      const der::Oid& sha256 = oid_of(DigestAlgorithm::Sha256);
      // A PKCS#1 v1.5 signature covers a DigestInfo, which names the hash: 19 octets go before the
      // 32 of SHA-256, 51 in all.
      request_.data = der::element(
          der::Sequence,
          {der::element(der::Sequence, {der::oid(sha256), der::element(der::Null, "")}),
           der::element(der::OctetString, digest)});
    }
    // Long enough for somebody who has to find the card's PIN.
    auto signature = TRY(exchange<cardhelper::Signature>(
        request_, pin_, {.time = std::chrono::minutes(5), .job = job_}));
    if (request_.mechanism == cardhelper::Mechanism::Rsa) return std::move(signature.bytes);
    // The card's ECDSA signature is the two bare numbers, and a length that cannot be split evenly
    // ends as an internal error.
    auto encoded = ecdsa_signature_der(signature.bytes);
    if (!encoded) return Err(SignError(SigningInternal));
    return std::move(*encoded);
  }

 private:
  cardhelper::Sign request_;
  std::optional<Secret> pin_;
  JobControl job_;
};

}  // namespace

Result<std::vector<TokenKeys>, SignError> list_tokens(const std::string& module,
                                                      const JobControl& job) {
  const auto found = exchange<cardhelper::Tokens>(cardhelper::ListTokens{module}, std::nullopt,
                                                  {.time = std::chrono::minutes(1), .job = job});
  // What has no kind of its own is blamed on the chosen library here, with the text kept; kinds
  // such as a missing helper pass unchanged.
  if (!found && found.error().kind == SigningFailed)
    return Err(SignError(ModuleUnusable, found.error().text));
  if (!found) return Err(found.error());
  std::vector<TokenKeys> tokens;
  for (const cardhelper::TokenInfo& info : *found) {
    TokenKeys token{info.label, info.serial, info.manufacturer, info.model, info.pin_pad, {}, {}};
    for (const cardhelper::CertOnToken& entry : info.certificates) {
      auto certificate = Certificate::read(entry.der);
      // One unreadable certificate does not hide the others on the token.
      if (!certificate) continue;
      // Some tokens show their keys only after the PIN.
      if ((entry.has_key || !info.keys_visible) && !CertificateSummary::of(*certificate).is_ca)
        token.keys.push_back(*certificate);
      token.certificates.push_back(std::move(*certificate));
    }
    tokens.push_back(std::move(token));
  }
  return tokens;
}

// Starts no helper, so a wrong PIN shows only at the first signature.
Result<SigningKey, SignError> card_key(const std::string& module, const TokenKeys& token,
                                       const Certificate& certificate, std::optional<Secret> pin,
                                       const JobControl& job) {
  // It would end the PIN's line early, and the rest would count as another try.
  if (pin && pin->view().find_first_of("\r\n") != std::string_view::npos)
    return Err(SignError(WrongPin));
  // The request says only whether a PIN follows, not which. An unsupported key passes as ECDSA
  // here, but make_signing_key refuses it below.
  cardhelper::Sign request{.module = module,
                           .serial = token.serial,
                           .label = token.label,
                           .fingerprint = certificate.fingerprint(),
                           .mechanism = certificate.key().kind == KeyKind::Rsa
                                            ? cardhelper::Mechanism::Rsa
                                            : cardhelper::Mechanism::Ecdsa,
                           .pin = pin.has_value()};
  // These are only candidates: order_chain keeps those that link up and drops the rest.
  std::vector<Certificate> issuers = token.certificates;
  add_known_issuers(certificate, issuers);
  return make_signing_key(certificate, std::move(issuers),
                          std::make_shared<CardSigner>(std::move(request), std::move(pin), job));
}

}  // namespace certstore::token
