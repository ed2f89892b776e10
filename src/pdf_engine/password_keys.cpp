/*
 * Derives and checks the keys of password-protected PDF files. Up to revision 4, the result of
 * pad_password goes into file_key_r4, and user_password_matches tells whether the key fits the
 * user entry. From revision 5 on, password_hash makes a 256-bit key from the password, and the
 * file key is stored wrapped with such a key. AES runs through BlockCipher and hashes through
 * digest, both on OpenSSL.
 */
#include "pdf_engine/password_keys.h"

#include <openssl/evp.h>

#include <algorithm>
#include <memory>

#include "foundation/fatal.h"
#include "pdf_engine/reader.h"

namespace pdf_editor::security {

namespace {

// The length is given because the bytes contain zeros, where a view made from the pointer alone
// would end.
constexpr std::string_view padding(
    "\x28\xBF\x4E\x5E\x4E\x75\x8A\x41\x64\x00\x4E\x56\xFF\xFA\x01\x08"
    "\x2E\x2E\x00\xB6\xD0\x68\x3E\x80\x2F\x0C\xA9\xFE\x64\x53\x69\x7A",
    32);

const unsigned char* as_bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

std::string digest(const EVP_MD* algorithm, std::string_view bytes) {
  std::string result(EVP_MD_get_size(algorithm), '\0');
  expect(EVP_Digest(bytes.data(), bytes.size(), reinterpret_cast<unsigned char*>(result.data()),
                    nullptr, algorithm, nullptr) == 1,
         "the cryptography library computes digests");
  return result;
}

/// One cipher without padding, so that the result is as long as the input.
class BlockCipher {
 public:
  enum class Direction { Decrypt = 0, Encrypt = 1 };

  std::string run(const EVP_CIPHER* cipher, Direction direction, std::string_view key,
                  std::string_view initialisation_vector, std::string_view input) {
    std::string result(input.size(), '\0');
    int written = 0;
    // Each run sets cipher, key and vector anew, so hash_r6 can use one context for all rounds.
    // OpenSSL holds back an incomplete last block, so written equals the input size just for whole
    // blocks.
    expect(EVP_CipherInit_ex(context_.get(), cipher, nullptr, as_bytes(key),
                             as_bytes(initialisation_vector), static_cast<int>(direction)) == 1 &&
               EVP_CIPHER_CTX_set_padding(context_.get(), 0) == 1 &&
               EVP_CipherUpdate(context_.get(), reinterpret_cast<unsigned char*>(result.data()),
                                &written, as_bytes(input), static_cast<int>(input.size())) == 1 &&
               written == static_cast<int>(input.size()),
           "the cryptography library encrypts whole blocks");
    return result;
  }

 private:
  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context_{EVP_CIPHER_CTX_new(),
                                                                           &EVP_CIPHER_CTX_free};
};

constexpr std::string_view zero_vector("\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 16);

std::string_view view(const Key256& key) {
  return {reinterpret_cast<const char*>(key.data()), key.size()};
}

// Takes the first 32 bytes of a longer digest; a shorter input is filled up with zeros.
Key256 to_key(std::string_view bytes) {
  Key256 key{};
  std::copy_n(bytes.begin(), std::min(bytes.size(), key.size()), key.begin());
  return key;
}

/// ISO 32000-2, algorithm 2.B.
Key256 hash_r6(std::string_view password, std::string_view salt, std::string_view extra) {
  std::string key = digest(EVP_sha256(), std::string(password).append(salt).append(extra));
  BlockCipher cipher;
  std::string input;
  for (int round = 1;; ++round) {
    const std::string once = std::string(password).append(key).append(extra);
    input.clear();
    // Sixty-four copies make whole blocks of 16 bytes whatever the length of the password.
    for (int i = 0; i < 64; ++i) input += once;
    const std::string encrypted = cipher.run(EVP_aes_128_cbc(), BlockCipher::Direction::Encrypt,
                                             key.substr(0, 16), key.substr(16, 16), input);
    // The sum stands for the first 16 bytes read as one big number: 256 leaves 1 when divided by
    // 3, so both have the same remainder.
    int sum = 0;
    for (int i = 0; i < 16; ++i) sum += static_cast<uint8_t>(encrypted[i]);
    const EVP_MD* const next[] = {EVP_sha256(), EVP_sha384(), EVP_sha512()};
    key = digest(next[sum % 3], encrypted);
    // Round 64 ends the loop if the last byte is at most 32, round 65 if it is at most 33. By
    // round 287 the bound is 255, which every byte meets.
    if (round >= 64 && static_cast<uint8_t>(encrypted.back()) <= round - 32) return to_key(key);
  }
}

}  // namespace

// "abc" gives its 3 bytes and the first 29 of the padding; an empty password gives the padding
// alone.
std::string pad_password(std::string_view password) {
  return std::string(password.substr(0, 32)).append(padding).substr(0, 32);
}

std::string file_key_r4(const LegacyKeyInput& input) {
  std::string bytes(input.padded_password);
  bytes += input.owner_entry.substr(0, 32);
  // Lowest byte first: -4 is 0xFFFFFFFC and adds FC FF FF FF.
  for (int shift = 0; shift < 32; shift += 8)
    bytes += static_cast<char>(static_cast<uint32_t>(input.permissions) >> shift);
  bytes += input.file_id;
  if (input.revision >= 4 && !input.encrypt_metadata) bytes.append(4, '\xFF');

  // MD5 yields 16 bytes, so the key cannot be longer.
  const size_t length = std::min<size_t>(input.key_length, 16);
  std::string key = digest(EVP_md5(), bytes);
  if (input.revision >= 3)
    for (int i = 0; i < 50; ++i) key = digest(EVP_md5(), key.substr(0, length));
  return key.substr(0, length);
}

bool user_password_matches(std::string_view file_key, std::string_view user_entry,
                           std::string_view file_id, int64_t revision) {
  // Revision 2 encrypts the padding itself, and all 32 bytes must agree.
  if (revision == 2) return rc4(file_key, padding) == user_entry.substr(0, 32);
  std::string check = digest(EVP_md5(), std::string(padding).append(file_id));
  for (int round = 0; round < 20; ++round) {
    std::string key(file_key);
    // Round 0 uses the key as it is; in round 3 a key byte 0x5A becomes 0x59.
    for (char& byte : key) byte = static_cast<char>(byte ^ round);
    check = rc4(key, check);
  }
  // The check is an MD5 digest of 16 bytes, so the rest of the entry says nothing about the
  // password.
  return check == user_entry.substr(0, 16);
}

std::optional<CryptMethod> crypt_filter_method(const pdf::Dictionary& encrypt,
                                               const pdf::reader::Reader& reader,
                                               std::string_view key) {
  const pdf::Object* filter = encrypt.get(key);
  // A filter that is not named, or is named Identity, leaves the data as it is, without a look at
  // /CF.
  if (!filter || !filter->name() || filter->is_name("Identity")) return CryptMethod::Identity;
  const pdf::Object filters = reader.resolve(encrypt, "CF");
  if (!filters.dictionary()) return std::nullopt;
  const pdf::Object chosen = reader.resolve(*filters.dictionary(), *filter->name());
  if (!chosen.dictionary()) return std::nullopt;
  const pdf::Object* method = chosen.dictionary()->get("CFM");
  if (!method) return std::nullopt;
  if (method->is_name("V2")) return CryptMethod::Rc4;
  if (method->is_name("AESV2")) return CryptMethod::AesV2;
  if (method->is_name("None")) return CryptMethod::Identity;
  return std::nullopt;
}

Key256 password_hash(int64_t revision, std::string_view password, std::string_view salt,
                     std::string_view extra) {
  if (revision >= 6) return hash_r6(password, salt, extra);
  return to_key(digest(EVP_sha256(), std::string(password).append(salt).append(extra)));
}

Key256 unwrap_file_key(const Key256& key, std::string_view wrapped) {
  expect(wrapped.size() >= 32, "a wrapped file key has 32 bytes");
  return to_key(BlockCipher().run(EVP_aes_256_cbc(), BlockCipher::Direction::Decrypt, view(key),
                                  zero_vector, wrapped.substr(0, 32)));
}

// The reverse of unwrap_file_key under the same key. The file key fills two whole blocks, so the
// result has 32 bytes.
std::string wrap_file_key(const Key256& key, const Key256& file_key) {
  return BlockCipher().run(EVP_aes_256_cbc(), BlockCipher::Direction::Encrypt, view(key),
                           zero_vector, view(file_key));
}

std::string encrypt_permissions(const Key256& file_key, std::string_view sixteen_bytes) {
  expect(sixteen_bytes.size() == 16, "the permissions fill one block");
  // ECB uses no vector; zero_vector only fills the parameter.
  return BlockCipher().run(EVP_aes_256_ecb(), BlockCipher::Direction::Encrypt, view(file_key),
                           zero_vector, sixteen_bytes);
}

}  // namespace pdf_editor::security
