/*
 * Reads the statement inside a time stamp token and judges it on two separate points: whether it
 * is about the given message, and whether the authority's signature holds. Structural errors give
 * no result at all, while a failed check gives a token that is not verified().
 */
#include "pdf_engine/signatures/timestamp_token.h"

namespace pdf_editor::sign {

using der::DerElement;
using der::Oid;

// The fields are taken by position: the message hash is at 2 and the time at 4, which is why fewer
// than five are refused.
std::optional<TimestampToken> read_timestamp_token(const SignedData& token, const Parts& message) {
  if (token.content_type != Oid("1.2.840.113549.1.9.16.1.4") || !token.content ||
      token.signers.empty())
    return std::nullopt;
  const auto info = der::first_element(*token.content);
  const auto fields = info ? der::split_elements(info->content) : std::nullopt;
  if (!fields || fields->size() < 5) return std::nullopt;
  const auto imprint = der::split_elements((*fields)[2].content);
  if (!imprint || imprint->size() < 2 || (*imprint)[1].tag != der::OctetString) return std::nullopt;
  const auto algorithm = der::read_algorithm(imprint->front());
  const auto digest = algorithm ? certstore::digest_from_oid(algorithm->oid) : std::nullopt;
  const auto time = der::parse_asn1_time((*fields)[4]);
  if (!digest || !time) return std::nullopt;

  TimestampToken result{.time = *time};
  // Starts behind the time, because the serial number at 3 is an integer too and would be taken
  // for the nonce.
  for (size_t i = 5; i < fields->size() && result.nonce.empty(); ++i)
    if ((*fields)[i].tag == der::Integer)
      result.nonce = der::strip_leading_zeros((*fields)[i].content);
  // Hashed with the algorithm the token names, which need not be SHA-256.
  result.matches = certstore::digest_parts(*digest, message) == (*imprint)[1].content;

  const SignerInfo& signer = token.signers.front();
  if (const auto certificate = token.certificate_of(signer)) {
    result.authority = certstore::CertificateSummary::of(*certificate).subject_name;
    result.signature_holds =
        !signer.signed_attributes.empty() &&
        check_signer(token, signer, *certificate, {*token.content}) == SignerVerdict::Valid;
  }
  return result;
}

}  // namespace pdf_editor::sign
