/*
 * Holds the hashes and ciphers that encrypted PDF files need. object_key derives a key for one
 * object from the file key, while password_hash turns a password into a 256-bit key of the kind
 * that wrap_file_key and unwrap_file_key take. AES work ends in aes_in_place, which knows whole
 * blocks only, so aes_cbc_encrypt and aes_cbc_decrypt add and remove the padding themselves. RC4
 * is computed here, the rest by OpenSSL.
 */
#include <openssl/evp.h>

#include <algorithm>
#include <memory>
#include <numeric>
#include <span>

#include "foundation/fatal.h"
#include "pdf_engine/pdf/security.h"

// The algorithms of ISO 32000 for the standard security handler.

namespace pdf_editor::security {
namespace {

const uint8_t* bytes_of(std::string_view text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}

std::string digest(const EVP_MD* algorithm, std::string_view bytes) {
  std::string result(EVP_MAX_MD_SIZE, '\0');
  unsigned length = 0;
  const int done = EVP_Digest(bytes.data(), bytes.size(), reinterpret_cast<uint8_t*>(result.data()),
                              &length, algorithm, nullptr);
  expect(done == 1, "the cryptography library refuses to hash");
  result.resize(length);
  return result;
}

enum class Direction { Decrypt, Encrypt };
enum class Chaining { Cbc, None };

/// Works in place, since streams may fill much of the memory. Whole blocks only, no padding. The
/// key's length chooses the cipher.
void aes_in_place(Direction direction, Chaining chaining, std::string_view key, std::string_view iv,
                  std::span<char> data) {
  expect(key.size() == 16 || key.size() == 32, "an AES key has 16 or 32 bytes");
  expect(data.size() % 16 == 0, "AES takes whole blocks");
  // Without chaining it is the 256-bit cipher whatever the key's length, so the key must have 32
  // bytes there.
  const EVP_CIPHER* cipher = chaining == Chaining::None ? EVP_aes_256_ecb()
                             : key.size() == 16         ? EVP_aes_128_cbc()
                                                        : EVP_aes_256_cbc();
  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                          EVP_CIPHER_CTX_free);
  const int ready = EVP_CipherInit_ex(context.get(), cipher, nullptr, bytes_of(key), bytes_of(iv),
                                      direction == Direction::Encrypt);
  expect(ready == 1, "the cryptography library refuses AES");
  // With padding on, OpenSSL would hold back the last block when decrypting and wait for a final
  // call.
  EVP_CIPHER_CTX_set_padding(context.get(), 0);
  // A multiple of 16, so no step splits a block; the context carries the chaining from one step to
  // the next.
  constexpr size_t step = 1 << 30;  // the library counts in int
  for (size_t start = 0; start < data.size(); start += step) {
    int written = 0;
    const auto length = static_cast<int>(std::min(step, data.size() - start));
    auto* place = reinterpret_cast<uint8_t*>(data.data() + start);
    EVP_CipherUpdate(context.get(), place, &written, place, length);
  }
}

std::string aes(Direction direction, Chaining chaining, std::string_view key, std::string_view iv,
                std::string_view input) {
  std::string output(input);
  aes_in_place(direction, chaining, key, iv, output);
  return output;
}

const std::string& no_vector() {
  static const std::string zeros(16, '\0');
  return zeros;
}

Key256 first_32(std::string_view bytes) {
  expect(bytes.size() >= 32, "a 256-bit key has 32 bytes");
  Key256 key;
  std::copy_n(bytes_of(bytes), key.size(), key.begin());
  return key;
}

}  // namespace

std::string md5(std::string_view bytes) {
  return digest(EVP_md5(), bytes);
}

// Decrypting is the same call as encrypting, since the key stream is combined with the data by
// XOR.
std::string rc4(std::string_view key, std::string_view data) {
  expect(!key.empty(), "RC4 needs a key");
  std::array<uint8_t, 256> state;
  std::iota(state.begin(), state.end(), 0);
  for (size_t i = 0, j = 0; i < 256; ++i) {
    j = (j + state[i] + static_cast<uint8_t>(key[i % key.size()])) & 255;
    std::swap(state[i], state[j]);
  }
  std::string result(data);
  // As uint8_t both counters wrap from 255 to 0, which keeps them inside the table.
  uint8_t i = 0;
  uint8_t j = 0;
  for (char& byte : result) {
    j += state[++i];
    std::swap(state[i], state[j]);
    byte = static_cast<char>(byte ^ state[static_cast<uint8_t>(state[i] + state[j])]);
  }
  return result;
}

std::string object_key(std::string_view file_key, Reference id, bool aes) {
  std::string input(file_key);
  // The three low bytes of the number, lowest first: 300 gives 2C 01 00.
  for (const uint32_t part : {id.number, id.number >> 8, id.number >> 16})
    input += static_cast<char>(part);
  input += static_cast<char>(id.generation);
  input += static_cast<char>(id.generation >> 8);
  if (aes) input += "sAlT";
  // A file key of 5 bytes gives 10; one of 16 stays at 16, the length of an MD5 digest.
  return md5(input).substr(0, std::min<size_t>(file_key.size() + 5, 16));
}

std::string aes_cbc_encrypt(std::string_view key, std::string_view initialisation_vector,
                            std::string_view plain) {
  expect(initialisation_vector.size() == 16, "an initialisation vector has 16 bytes");
  // Always 1 to 16 bytes, each holding the count: 20 bytes get 12 of value 12, and 32 bytes get a
  // whole block of 16, so that decryption can tell padding from data.
  const size_t padding = 16 - plain.size() % 16;
  std::string result;
  result.reserve(16 + plain.size() + padding);
  result.append(initialisation_vector).append(plain).append(padding, static_cast<char>(padding));
  aes_in_place(Direction::Encrypt, Chaining::Cbc, key, initialisation_vector,
               std::span(result).subspan(16));
  return result;
}

std::string aes_cbc_decrypt(std::string_view key, std::string_view encrypted) {
  // The vector and one block are the least; with less there would be no last byte to read the
  // padding from.
  if (encrypted.size() < 32) return {};
  const std::string_view vector = encrypted.substr(0, 16);
  encrypted.remove_prefix(16);
  // Of 50 bytes, 16 are the vector and 34 remain; the last 2 fill no block and are dropped.
  encrypted.remove_suffix(encrypted.size() % 16);
  std::string plain = aes(Direction::Decrypt, Chaining::Cbc, key, vector, encrypted);
  const auto padding = static_cast<uint8_t>(plain.back());
  // A count outside 1 to 16 is no padding, and the text is left whole.
  if (padding >= 1 && padding <= 16) plain.resize(plain.size() - padding);
  return plain;
}

Key256 password_hash(int64_t revision, std::string_view password, std::string_view salt,
                     std::string_view extra) {
  std::string input(password);
  input += salt;
  input += extra;
  std::string key = digest(EVP_sha256(), input);
  // Before revision 6 a single SHA-256 is the whole hash.
  if (revision < 6) return first_32(key);

  for (int round = 1;; ++round) {
    std::string block(password);
    block += key;
    block += extra;
    std::string repeated;
    repeated.reserve(block.size() * 64);
    for (int i = 0; i < 64; ++i) repeated += block;
    const std::string_view keys = key;
    const std::string encrypted =
        aes(Direction::Encrypt, Chaining::Cbc, keys.substr(0, 16), keys.substr(16, 16), repeated);
    // Adding the bytes is enough to get the remainder by 3 of the 128-bit number they form, since
    // each power of 256 leaves 1.
    int sum = 0;
    for (int i = 0; i < 16; ++i) sum += static_cast<uint8_t>(encrypted[i]);
    key = digest(sum % 3 == 0   ? EVP_sha256()
                 : sum % 3 == 1 ? EVP_sha384()
                                : EVP_sha512(),
                 encrypted);
    // A last byte of 40 goes on at round 64 and ends the loop from round 72 on. SHA-384 and
    // SHA-512 results are cut to 32 bytes.
    if (round >= 64 && static_cast<uint8_t>(encrypted.back()) <= round - 32) return first_32(key);
  }
}

Key256 unwrap_file_key(const Key256& key, std::string_view wrapped) {
  return first_32(
      aes(Direction::Decrypt, Chaining::Cbc, view_of(key), no_vector(), wrapped.substr(0, 32)));
}

std::string wrap_file_key(const Key256& key, const Key256& file_key) {
  return aes(Direction::Encrypt, Chaining::Cbc, view_of(key), no_vector(), view_of(file_key));
}

std::string encrypt_permissions(const Key256& file_key, std::string_view sixteen_bytes) {
  // One block, so there is nothing to chain, and ECB ignores the vector.
  return aes(Direction::Encrypt, Chaining::None, view_of(file_key), no_vector(), sixteen_bytes);
}

}  // namespace pdf_editor::security
