#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "certstore/digest.h"

typedef struct evp_pkey_st EVP_PKEY;

namespace certstore {

enum class KeyKind : uint8_t { Unsupported, Rsa, P256, P384 };

/// A key as certificates hold it (SubjectPublicKeyInfo). Unsupported ones have no handle.
struct PublicKey {
  KeyKind kind = KeyKind::Unsupported;
  int bits = 0;  ///< of an RSA key, rounded up to whole bytes
  std::shared_ptr<EVP_PKEY> handle;

  static PublicKey read(std::string_view key_info);
};

enum class SignatureCheck : uint8_t {
  Invalid,
  Unsupported,  ///< nobody can tell: an algorithm, or a kind of key, that we lack
  Valid,
};

/// `otherwise` is the digest where the algorithm names only the kind of key.
SignatureCheck verify_signature(const PublicKey& key, const der::AlgorithmId& algorithm,
                                DigestAlgorithm otherwise, const Parts& message,
                                std::string_view signature);

}  // namespace certstore
