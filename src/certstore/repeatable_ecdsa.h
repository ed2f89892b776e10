#pragma once

#include <optional>
#include <string>
#include <string_view>

typedef struct evp_pkey_st EVP_PKEY;

namespace certstore {

/// An ECDSA signature whose secret number follows from key and digest (RFC 6979), as a P-256 key
/// makes it of a SHA-256 digest and a P-384 key of a SHA-384 digest. Nothing for any other.
std::optional<std::string> sign_repeatably(EVP_PKEY* key, std::string_view digest);

}  // namespace certstore
