#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "certstore/der.h"

typedef struct evp_md_st EVP_MD;

namespace certstore {

/// One message that lies in several pieces, such as a file around the place of its signature.
using Parts = std::vector<std::string_view>;

enum class DigestAlgorithm : uint8_t { Sha1, Sha256, Sha384, Sha512 };

std::optional<DigestAlgorithm> digest_from_oid(const der::Oid& oid);
const der::Oid& oid_of(DigestAlgorithm algorithm);
const EVP_MD* library_digest(DigestAlgorithm algorithm);

/// The pieces are hashed where they lie.
std::string digest_parts(DigestAlgorithm algorithm, const Parts& parts);

struct PssParameters {
  DigestAlgorithm digest = DigestAlgorithm::Sha1;
  int salt_length = 20;
};
/// Those of an RSASSA-PSS algorithm; nothing when they name a digest that we lack.
std::optional<PssParameters> read_pss_params(const std::optional<der::DerElement>& parameters);

}  // namespace certstore
