/*
 * Computes SHA-256 through OpenSSL's low-level calls, writes and recognises hexadecimal text, and
 * offers a fast hash that is not cryptographic. A stream keeps OpenSSL's context as raw bytes of
 * its own: the constructor sets it up, then come the pieces, then one call of `finish`.
 */
#include "foundation/hash.h"

// SHA256() loads OpenSSL's configuration first, which takes a millisecond of every start.
#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/sha.h>

#include <cstring>

namespace foundation {

Sha256Stream::Sha256Stream() {
  static_assert(sizeof(SHA256_CTX) == sizeof state_);
  SHA256_Init(reinterpret_cast<SHA256_CTX*>(state_.data()));
}

void Sha256Stream::add(std::string_view bytes) {
  SHA256_Update(reinterpret_cast<SHA256_CTX*>(state_.data()), bytes.data(), bytes.size());
}

Sha256 Sha256Stream::finish() {
  Sha256 digest;
  // This uses up the context: another digest needs a new stream.
  SHA256_Final(digest.data(), reinterpret_cast<SHA256_CTX*>(state_.data()));
  return digest;
}

Sha256 sha256(std::string_view bytes) {
  Sha256Stream stream;
  stream.add(bytes);
  return stream.finish();
}

std::string to_hex(std::span<const uint8_t> bytes) {
  constexpr char digits[] = "0123456789abcdef";
  std::string text;
  text.reserve(bytes.size() * 2);
  for (uint8_t byte : bytes) {
    text += digits[byte >> 4];
    text += digits[byte & 15];
  }
  return text;
}

bool is_sha256_text(std::string_view text) {
  return text.size() == 2 * sizeof(Sha256) &&
         text.find_first_not_of("0123456789abcdef") == text.npos;
}

uint64_t quick_hash(std::string_view bytes, uint64_t seed) {
  // The length goes in because the rest is filled up with zeros: otherwise "a" and "a\0" would
  // give the same hash.
  uint64_t hash = seed ^ (bytes.size() * 0x9e3779b97f4a7c15ULL);
  while (bytes.size() >= 8) {
    uint64_t word;
    std::memcpy(&word, bytes.data(), 8);
    hash = mix_hash(hash, word);
    bytes.remove_prefix(8);
  }
  uint64_t rest = 0;
  if (!bytes.empty()) std::memcpy(&rest, bytes.data(), bytes.size());
  hash = mix_hash(hash, rest);
  return hash ^ (hash >> 32);
}

}  // namespace foundation
