/*
 * Maps digest algorithms between their enum values, object identifiers and OpenSSL
 * implementations, all through one table. digest_parts hashes a message in pieces with the
 * implementation found there, and read_pss_params uses the table to recognise the digest that a
 * PSS signature names.
 */
#include "certstore/digest.h"

#include <openssl/evp.h>

#include <algorithm>
#include <array>
#include <memory>

#include "foundation/fatal.h"

namespace certstore {

using der::DerElement;
using der::Oid;

namespace {

struct Row {
  Oid oid;
  const EVP_MD* (*library)();
};
// The rows must stay in the order of DigestAlgorithm: row() uses the enum value as an index, and
// digest_from_oid turns an index back into the enum.
constexpr std::array<Row, 4> rows = {{
    {Oid("1.3.14.3.2.26"), EVP_sha1},
    {Oid("2.16.840.1.101.3.4.2.1"), EVP_sha256},
    {Oid("2.16.840.1.101.3.4.2.2"), EVP_sha384},
    {Oid("2.16.840.1.101.3.4.2.3"), EVP_sha512},
}};
const Row& row(DigestAlgorithm algorithm) {
  return rows[static_cast<size_t>(algorithm)];
}

}  // namespace

std::optional<DigestAlgorithm> digest_from_oid(const Oid& oid) {
  const auto found = std::ranges::find(rows, oid, &Row::oid);
  if (found == rows.end()) return std::nullopt;
  return static_cast<DigestAlgorithm>(found - rows.begin());
}

const Oid& oid_of(DigestAlgorithm algorithm) {
  return row(algorithm).oid;
}

const EVP_MD* library_digest(DigestAlgorithm algorithm) {
  return row(algorithm).library();
}

std::string digest_parts(DigestAlgorithm algorithm, const Parts& parts) {
  const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> state(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  // Sized for the longest digest and cut to the real length at the end, 32 bytes for SHA-256.
  std::string digest(EVP_MAX_MD_SIZE, '\0');
  unsigned size = 0;
  bool works = EVP_DigestInit_ex(state.get(), library_digest(algorithm), nullptr);
  for (std::string_view part : parts)
    works = works && EVP_DigestUpdate(state.get(), part.data(), part.size());
  works =
      works && EVP_DigestFinal_ex(state.get(), reinterpret_cast<uint8_t*>(digest.data()), &size);
  foundation::expect(works, "the cryptography library lacks a digest");
  digest.resize(size);
  return digest;
}

std::optional<PssParameters> read_pss_params(const std::optional<DerElement>& parameters) {
  PssParameters result;
  // Absent parameters, or ones that are no sequence, mean the defaults: SHA-1 with a salt of 20
  // bytes.
  if (!parameters || parameters->tag != der::Sequence) return result;
  const auto fields = der::split_elements(parameters->content);
  if (!fields) return std::nullopt;
  for (const DerElement& field : *fields) {
    // Fields other than the digest and the salt length are passed over, and a field that is
    // missing keeps its default.
    if (field.tag != der::Context0 && field.tag != der::Context2) continue;
    const auto value = der::first_element(field.content);
    if (!value) return std::nullopt;
    if (field.tag == der::Context0) {
      const auto algorithm = der::read_algorithm(*value);
      const auto digest = algorithm ? digest_from_oid(algorithm->oid) : std::nullopt;
      if (!digest) return std::nullopt;
      result.digest = *digest;
    } else {
      constexpr int longest = 1024;  // longer than any key
      result.salt_length = 0;
      // Reads a big-endian number, so 01 00 gives 256. Capping it at each step keeps the
      // multiplication from overflowing however many octets there are.
      for (char octet : value->content)
        result.salt_length =
            std::min(result.salt_length * 256 + static_cast<uint8_t>(octet), longest);
    }
  }
  return result;
}

}  // namespace certstore
