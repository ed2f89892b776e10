/*
 * Puts together what a document is signed with: the certificate chain, a summary of the signer's
 * certificate and the object that signs. It also turns a raw ECDSA signature into DER.
 */
#include "certstore/signing_key.h"

#include <algorithm>

namespace certstore {

Result<SigningKey, SignError> make_signing_key(Certificate certificate,
                                               std::vector<Certificate> possible_issuers,
                                               std::shared_ptr<Signer> signer) {
  if (certificate.key().kind == KeyKind::Unsupported)
    return Err(SignError(SignError::Kind::UnsupportedKey));
  // Must come before the next statement, which moves the certificate away.
  auto summary = CertificateSummary::of(certificate);
  return SigningKey{order_chain(std::move(certificate), std::move(possible_issuers)),
                    std::move(summary), std::move(signer)};
}

std::vector<Certificate> order_chain(Certificate signer, std::vector<Certificate> others) {
  // Without its own copies among the others, the signer cannot turn up as an issuer.
  std::erase(others, signer);
  std::vector<Certificate> chain = {std::move(signer)};
  while (!chain.back().is_self_issued()) {
    const Certificate& current = chain.back();
    auto next = std::ranges::find_if(others, [&](const Certificate& other) {
      return check_issuer(current, other) == SignatureCheck::Valid;
    });
    // One whose signature cannot be checked here is better than none.
    if (next == others.end())
      next = std::ranges::find(others, current.issuer(), &Certificate::subject);
    if (next == others.end()) break;
    Certificate issuer = std::move(*next);
    // Each issuer leaves the candidates once used, so the loop ends even if certificates name each
    // other in a circle.
    others.erase(next);
    chain.push_back(std::move(issuer));
  }
  return chain;
}

std::optional<std::string> ecdsa_signature_der(std::string_view numbers) {
  constexpr size_t longest = 2 * 66;  // P-521
  const size_t half = numbers.size() / 2;
  // Both numbers must have the same width: 64 octets, as from P-256, split into 32 and 32, while
  // 63 give nothing.
  if (numbers.empty() || numbers.size() % 2 || numbers.size() > longest) return std::nullopt;
  return der::element(der::Sequence, {der::der_integer(numbers.substr(0, half)),
                                      der::der_integer(numbers.substr(half))});
}

}  // namespace certstore
