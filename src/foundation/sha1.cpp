/*
 * Computes SHA-1 piece by piece with OpenSSL, whose context lives in the stream's own bytes:
 * construct, add as often as needed, then finish once.
 */
#include "foundation/sha1.h"

#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/sha.h>

namespace foundation {

Sha1Stream::Sha1Stream() {
  // The casts below need room for exactly this context.
  static_assert(sizeof(SHA_CTX) == sizeof state_);
  SHA1_Init(reinterpret_cast<SHA_CTX*>(state_.data()));
}

void Sha1Stream::add(std::string_view bytes) {
  SHA1_Update(reinterpret_cast<SHA_CTX*>(state_.data()), bytes.data(), bytes.size());
}

std::array<uint8_t, 20> Sha1Stream::finish() {
  std::array<uint8_t, 20> digest;
  SHA1_Final(digest.data(), reinterpret_cast<SHA_CTX*>(state_.data()));
  return digest;
}

}  // namespace foundation
