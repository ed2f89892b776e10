/*
 * Builds a detached CMS signature as DER, from the inside out. The digest of the document's parts
 * goes into a set of attributes, the key signs the digest of that set, and the result is checked
 * against the signer's certificate before anything else uses it. A timestamp, if there is a
 * server, is taken over the finished signature. Errors from signing and from the server end the
 * work and go to the caller.
 */
#include "pdf_engine/signatures/cades.h"

#include "certstore/der.h"

namespace pdf_editor::sign {

using certstore::Certificate;
using certstore::DigestAlgorithm;
using certstore::KeyKind;
using certstore::SigningKey;
namespace der = certstore::der;
using der::Oid;

namespace {

constexpr Oid data_type("1.2.840.113549.1.7.1");
constexpr Oid signed_data_type("1.2.840.113549.1.7.2");

std::string attribute(const Oid& type, std::string_view value) {
  // An attribute holds a set of values, even where there is just one.
  return der::element(der::Sequence, {der::oid(type), der::element(der::Set, value)});
}

std::string signature_algorithm(KeyKind kind) {
  // The RSA identifier carries an explicit null as its parameters, the ones for elliptic curves
  // have none at all.
  if (kind == KeyKind::Rsa)
    return der::element(der::Sequence,
                        {der::oid(Oid("1.2.840.113549.1.1.11")), der::element(der::Null, "")});
  return der::element(der::Sequence, der::oid(kind == KeyKind::P256 ? Oid("1.2.840.10045.4.3.2")
                                                                    : Oid("1.2.840.10045.4.3.3")));
}

/// Binds the signature to this very certificate (RFC 5035).
std::string signing_certificate(const Certificate& signer) {
  const std::string serial = der::element(der::Integer, signer.serial());
  // The issuer's name is a choice among kinds of names, so its tag wraps the complete element and
  // does not replace the tag of it.
  const std::string issuer = der::element(der::Sequence, der::element(0xA4, signer.issuer()));
  // No hash algorithm is named, because SHA-256 is the default here and DER leaves defaults out.
  // Another digest would have to be named.
  const std::string id = der::element(
      der::Sequence, {der::element(der::OctetString, certstore::digest_parts(
                                                         DigestAlgorithm::Sha256, {signer.der()})),
                      der::element(der::Sequence, {issuer, serial})});
  return der::element(der::Sequence, der::element(der::Sequence, id));
}

}  // namespace

Result<std::string, SignError> build_container(const SigningKey& key, const certstore::Parts& parts,
                                               TimestampServer* server, const JobControl& job) {
  // The signer's own certificate must come first in the chain, which must not be empty.
  const Certificate& signer = key.chain.front();
  const DigestAlgorithm digest = key.digest();
  const std::string digest_id = der::element(der::Sequence, der::oid(certstore::oid_of(digest)));
  const std::string algorithm = signature_algorithm(key.kind());

  // These exact bytes are signed, with the tag of a set. The document counts only through its
  // digest in here.
  const std::string attributes = der::set_of(
      der::Set, {attribute(Oid("1.2.840.113549.1.9.3"), der::oid(data_type)),
                 attribute(Oid("1.2.840.113549.1.9.4"),
                           der::element(der::OctetString, certstore::digest_parts(digest, parts))),
                 attribute(Oid("1.2.840.113549.1.9.16.2.47"), signing_certificate(signer))});
  const std::string signature =
      TRY(key.signer->sign(certstore::digest_parts(digest, {attributes})));
  // Finds a key that does not belong to the certificate, or a faulty answer of the signer, before
  // a server is asked.
  const auto check = certstore::verify_signature(
      signer.key(), der::read_algorithm(*der::first_element(algorithm)).value(), digest,
      {attributes}, signature);
  if (check != certstore::SignatureCheck::Valid)
    return Err(SignError(SignError::Kind::SigningInternal));

  // Stays empty without a server and then adds no bytes to the signer's part.
  std::string stamps;
  if (server) {
    // The token covers the signature's value, so it can only be fetched now and stands outside the
    // signed attributes.
    const std::string token = TRY(timestamp_signature(signature, *server, job));
    stamps = der::element(der::Context1, attribute(Oid("1.2.840.113549.1.9.16.2.14"), token));
  }

  std::string inside = attributes;  // as an attribute of the signer, it has another tag
  // Only the tag byte differs, so length and content remain those that were signed.
  inside.front() = static_cast<char>(der::Context0);
  const std::string signer_info = der::element(
      der::Sequence,
      {der::der_integer("\1"),
       der::element(der::Sequence, {signer.issuer(), der::element(der::Integer, signer.serial())}),
       digest_id, inside, algorithm, der::element(der::OctetString, signature), stamps});
  std::vector<std::string> certificates;
  for (const Certificate& certificate : key.chain) certificates.emplace_back(certificate.der());
  // The content is given by its type alone, without data: whoever checks the signature must bring
  // the document's parts.
  const std::string signed_data =
      der::element(der::Sequence, {der::der_integer("\1"), der::element(der::Set, digest_id),
                                   der::element(der::Sequence, der::oid(data_type)),
                                   der::set_of(der::Context0, std::move(certificates)),
                                   der::element(der::Set, signer_info)});
  return der::element(der::Sequence,
                      {der::oid(signed_data_type), der::element(der::Context0, signed_data)});
}

}  // namespace pdf_editor::sign
