/*
 * Takes a CMS container apart into views on one shared buffer, and checks a signer in it against a
 * message. `SignedData::read` fills the structure, `certificate_of` finds the certificate that
 * belongs to a signer, and `check_signer` needs both. A `SignerInfo` does not own its bytes, so
 * the `SignedData` it came from, or a copy of that, has to outlive it.
 */
#include "pdf_engine/signatures/cms.h"

#include <algorithm>

namespace pdf_editor::sign {

using certstore::DigestAlgorithm;
using der::DerElement;
using der::Oid;

namespace {

/// Takes the elements of a sequence one after another.
struct Cursor {
  std::string_view rest;

  std::optional<DerElement> take() { return der::take_element(rest); }
  /// Only when the next element has this tag.
  std::optional<DerElement> take(uint8_t tag) {
    // Another tag leaves `rest` where it is. Optional fields depend on that: when one is absent,
    // the next call looks at the same element again.
    return !rest.empty() && static_cast<uint8_t>(rest.front()) == tag ? take() : std::nullopt;
  }
};

// The fields have to be taken in this order, since the cursor only moves forward. A signer without
// an identity, either algorithm or the signature value gives nothing.
std::optional<SignerInfo> read_signer(const DerElement& element) {
  SignerInfo signer;
  Cursor fields{element.content};
  fields.take(der::Integer);  // the version

  // Either issuer and number or a key identifier names the certificate. In the second form
  // `issuer` stays empty, and `certificate_of` tells the two apart by that.
  if (const auto name_and_number = fields.take(der::Sequence)) {
    Cursor parts{name_and_number->content};
    const auto issuer = parts.take(der::Sequence), serial = parts.take(der::Integer);
    if (!issuer || !serial) return std::nullopt;
    signer.issuer = issuer->whole;
    signer.serial = serial->content;
  } else if (const auto identifier = fields.take(der::Primitive0)) {
    signer.key_identifier = identifier->content;
  } else {
    return std::nullopt;
  }

  const auto digest = fields.take(der::Sequence);
  if (const auto attributes = fields.take(der::Context0))
    signer.signed_attributes = attributes->whole;
  const auto algorithm = fields.take(der::Sequence);
  const auto signature = fields.take(der::OctetString);
  const auto digest_algorithm = digest ? der::read_algorithm(*digest) : std::nullopt;
  const auto signature_algorithm = algorithm ? der::read_algorithm(*algorithm) : std::nullopt;
  if (!digest_algorithm || !signature_algorithm || !signature) return std::nullopt;
  signer.digest_algorithm = *digest_algorithm;
  signer.signature_algorithm = *signature_algorithm;
  signer.signature = signature->content;
  if (const auto attributes = fields.take(der::Context1))
    signer.unsigned_attributes = attributes->content;
  return signer;
}

}  // namespace

std::optional<SignedData> SignedData::read(std::string_view bytes) {
  SignedData data;
  // A sequence tag (0x30) with the length byte 0x80 has no length up front but an end mark. Such a
  // container is rewritten first, because the views need elements of known length.
  constexpr std::string_view indefinite = "\x30\x80";
  auto definite = bytes.starts_with(indefinite) ? der::to_der(bytes) : std::string(bytes);
  if (!definite) return std::nullopt;
  // The bytes move to their final place before any view is taken. Copies of the structure share
  // this buffer, so their views stay good.
  data.bytes = std::make_shared<const std::string>(std::move(*definite));

  const auto container = der::first_element(*data.bytes);
  if (!container || container->tag != der::Sequence) return std::nullopt;
  Cursor parts{container->content};
  const auto type = parts.take(der::ObjectIdentifier);
  const auto wrapped = parts.take(der::Context0);
  // The number is that of signedData; other kinds of CMS content are refused.
  if (!type || der::read_oid(*type) != Oid("1.2.840.113549.1.7.2") || !wrapped) return std::nullopt;
  const auto signed_data = der::first_element(wrapped->content);
  if (!signed_data) return std::nullopt;

  Cursor fields{signed_data->content};
  fields.take();  // the version
  const auto digests = fields.take(der::Set);
  const auto content_info = fields.take(der::Sequence);
  if (!digests || !content_info) return std::nullopt;
  Cursor content{content_info->content};
  const auto content_type = content.take(der::ObjectIdentifier);
  const auto content_oid = content_type ? der::read_oid(*content_type) : std::nullopt;
  if (!content_oid) return std::nullopt;
  data.content_type = *content_oid;
  if (const auto inside = content.take(der::Context0))
    if (const auto octets = der::first_element(inside->content);
        octets && octets->tag == der::OctetString)
      data.content = octets->content;

  if (const auto certificates = fields.take(der::Context0))
    for (Cursor list{certificates->content}; const auto element = list.take();)
      if (auto certificate = Certificate::read(element->whole))
        data.certificates.push_back(std::move(*certificate));
  fields.take(der::Context1);  // lists of withdrawn certificates
  const auto signers = fields.take(der::Set);
  const auto infos = signers ? der::split_elements(signers->content) : std::nullopt;
  if (!infos) return std::nullopt;
  // Unlike a bad certificate, a bad signer fails the whole container.
  for (const DerElement& info : *infos) {
    const auto signer = read_signer(info);
    if (!signer) return std::nullopt;
    data.signers.push_back(*signer);
  }
  return data;
}

std::optional<Certificate> SignedData::certificate_of(const SignerInfo& signer) const {
  // Leading zeros do not count in the serial number: 00 8F and 8F are the same.
  const auto found = std::ranges::find_if(certificates, [&](const Certificate& certificate) {
    if (signer.issuer.empty()) return certificate.key_identifier() == signer.key_identifier;
    return certificate.issuer() == signer.issuer &&
           der::strip_leading_zeros(certificate.serial()) ==
               der::strip_leading_zeros(signer.serial);
  });
  return found == certificates.end() ? std::nullopt : std::optional(*found);
}

// The result is empty both when the attribute is missing and when its values cannot be split, so
// callers need to test for emptiness only.
std::vector<DerElement> attribute_values(std::string_view attributes, const Oid& type) {
  for (Cursor list{attributes}; const auto attribute = list.take();) {
    Cursor parts{attribute->content};
    const auto name = parts.take(der::ObjectIdentifier);
    const auto values = parts.take(der::Set);
    if (name && values && der::read_oid(*name) == type)
      return der::split_elements(values->content).value_or(std::vector<DerElement>());
  }
  return {};
}

// With signed attributes there are two links: the attributes hold the digest of the message, and
// the signature covers the attributes. Without them the signature covers the message itself.
SignerVerdict check_signer(const SignedData& data, const SignerInfo& signer,
                           const Certificate& certificate, const Parts& message) {
  using enum SignerVerdict;
  const auto digest = certstore::digest_from_oid(signer.digest_algorithm.oid);
  if (!digest) return Unsupported;

  Parts signed_message = message;
  std::string attributes(signer.signed_attributes);
  if (!attributes.empty()) {
    const std::string_view inside = der::first_element(signer.signed_attributes)->content;
    // This is the messageDigest attribute; the one ending in 9.3 below is contentType.
    const auto digests = attribute_values(inside, Oid("1.2.840.113549.1.9.4"));
    if (digests.empty() || digests.front().tag != der::OctetString) return Broken;
    // Tested before the signature, so a changed message is reported as Altered even if the
    // signature over the attributes would hold.
    if (digests.front().content != certstore::digest_parts(*digest, message)) return Altered;
    const auto types = attribute_values(inside, Oid("1.2.840.113549.1.9.3"));
    if (types.empty() || der::read_oid(types.front()) != data.content_type) return Broken;
    // Only the tag byte changes, in a copy: the container stores the attributes as [0] (0xA0), but
    // they were signed as a SET (0x31). The length bytes stay as they are.
    attributes.front() = der::Set;  // as it was signed (RFC 5652, 5.4)
    signed_message = {attributes};
  }
  switch (certstore::verify_signature(certificate.key(), signer.signature_algorithm, *digest,
                                      signed_message, signer.signature)) {
    case certstore::SignatureCheck::Valid:
      return Valid;
    case certstore::SignatureCheck::Invalid:
      return Broken;
    case certstore::SignatureCheck::Unsupported:
      return Unsupported;
  }
  return Broken;
}

}  // namespace pdf_editor::sign
