#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "certstore/certificate.h"

// The container (CMS SignedData) that signatures and time stamps come in. Only what a check needs
// is read, and one bad certificate does not cost the others.

namespace pdf_editor::sign {

using certstore::Certificate;
using certstore::Parts;
namespace der = certstore::der;

struct SignerInfo {
  // The signer's certificate has this issuer and number, or this identifier.
  std::string_view issuer, serial;
  std::string_view key_identifier;

  der::AlgorithmId digest_algorithm;
  std::string_view signed_attributes;  ///< with tag and length; empty when there are none
  der::AlgorithmId signature_algorithm;
  std::string_view signature;
  std::string_view unsigned_attributes;  ///< what is inside the set
};

struct SignedData {
  std::shared_ptr<const std::string> bytes;  ///< the views lead here
  std::vector<Certificate> certificates;
  std::vector<SignerInfo> signers;
  der::Oid content_type;
  std::optional<std::string_view> content;  ///< what was signed, when it is inside

  /// What follows the container is ignored: the place for it is never filled up.
  static std::optional<SignedData> read(std::string_view bytes);

  /// Among `certificates`, which may have got more since.
  std::optional<Certificate> certificate_of(const SignerInfo& signer) const;
};

/// The values of the first attribute of this type.
std::vector<der::DerElement> attribute_values(std::string_view attributes, const der::Oid& type);

enum class SignerVerdict : uint8_t {
  Valid,
  Altered,  ///< the message is not the one that was signed
  Broken,
  Unsupported,
};
/// Whether the signer signed `message`, and said that it is of the data's content type.
SignerVerdict check_signer(const SignedData& data, const SignerInfo& signer,
                           const Certificate& certificate, const Parts& message);

}  // namespace pdf_editor::sign
