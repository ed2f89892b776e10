#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "certstore/certificate.h"
#include "certstore/sign_error.h"
#include "foundation/result.h"

namespace certstore {

/// Signs without showing its key: a file's, the computer's or a card's. It may block, also for a
/// person who types a PIN.
class Signer {
 public:
  virtual ~Signer() = default;
  /// `digest` is the bare hash, of SHA-384 for a P-384 key and of SHA-256 for every other. The
  /// signature is as CMS wants it.
  virtual Result<std::string, SignError> sign(std::string_view digest) = 0;
};

/// What a document is signed with.
struct SigningKey {
  std::vector<Certificate> chain;  ///< the signer's first, then as many issuers as are known
  CertificateSummary summary;      ///< of the signer's
  std::shared_ptr<Signer> signer;

  KeyKind kind() const { return chain.front().key().kind; }
  DigestAlgorithm digest() const {
    return kind() == KeyKind::P384 ? DigestAlgorithm::Sha384 : DigestAlgorithm::Sha256;
  }
};

/// Fails for a kind of key that cannot sign documents.
Result<SigningKey, SignError> make_signing_key(Certificate certificate,
                                               std::vector<Certificate> possible_issuers,
                                               std::shared_ptr<Signer> signer);

/// The signer, its issuer among `others`, the issuer's issuer and so on.
std::vector<Certificate> order_chain(Certificate signer, std::vector<Certificate> others);

/// The form that CMS wants, from the two numbers one behind the other; nothing for a length that no
/// key makes.
std::optional<std::string> ecdsa_signature_der(std::string_view numbers);

}  // namespace certstore
