#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/result.h"
#include "pdf_engine/pdf/object.h"
#include "pdf_engine/pdf/read_error.h"

// The standard security handler: password protection, revisions 2 to 6.

namespace pdf_editor::pdf::reader {
class Reader;
}

namespace pdf_editor::security {

using pdf::Reference;

enum class CryptMethod : uint8_t {
  Identity = 0,  ///< bytes are stored as they are
  Rc4 = 1,       ///< with a key for each object
  AesV2 = 2,     ///< AES-128 in CBC mode, with a key for each object
  AesV3 = 3,     ///< AES-256 in CBC mode, with the file key
};

/// What is needed to read and write strings and streams of one document. For a document without
/// protection the key is empty and both methods are Identity.
struct SecurityHandler {
  std::string key;  ///< 5 to 16 bytes, or 32 for AesV3
  CryptMethod string_method = CryptMethod::Identity;
  CryptMethod stream_method = CryptMethod::Identity;

  int64_t revision = 0;      ///< /R; 0 without protection
  int32_t permissions = -4;  ///< /P
  bool encrypt_metadata = true;
  bool opened_as_owner = false;

  bool is_encrypted() const { return !key.empty(); }
};

/// Checks `password` (UTF-8) against the document's /Encrypt dictionary, as owner and as user
/// password; up to revision 4 also in Latin-1. A wrong password gives ReadError::Kind::Password.
Result<SecurityHandler, pdf::ReadError> read_encrypt_dictionary(const pdf::reader::Reader& reader,
                                                                std::string_view password);

// Writing: the bytes go into the object `id`.

/// The encrypted bytes; AES puts a fresh initialisation vector in front.
std::string encrypt_bytes(const SecurityHandler& handler, CryptMethod method, Reference id,
                          std::string_view plain);
/// Encrypts with the method for strings and writes the result as "<...>".
std::string encrypt_string(const SecurityHandler& handler, Reference id, std::string_view plain);
/// Encrypts with the method for streams; the result is the stream's data.
std::string encrypt_stream(const SecurityHandler& handler, Reference id, std::string_view plain);

/// "<" + two upper-case hexadecimal digits for each byte + ">".
std::string hex_string(std::string_view bytes);

/// Encrypts what a rewrite of a whole file writes. One implementation keeps a document's present
/// protection, one gives it a new password.
class ObjectEncryptor {
 public:
  virtual ~ObjectEncryptor() = default;
  /// The encrypted string as a hexadecimal string.
  virtual std::string encrypt_string(Reference id, std::string_view plain) = 0;
  virtual std::string encrypt_stream(Reference id, std::string_view plain) = 0;
  /// The text of the /Encrypt dictionary.
  virtual std::string encrypt_dictionary() const = 0;
  /// The text of the /ID array when it has to be a particular one.
  virtual std::optional<std::string> file_id() const { return std::nullopt; }
  /// True when the file must declare PDF 1.7 with extension level 8 (AES-256).
  virtual bool needs_extension() const { return false; }
  /// False when the stream with the document's metadata stays readable.
  virtual bool encrypts_metadata() const { return true; }
};

// Reading.

/// The plain bytes. Damaged AES data gives what can be decrypted of it.
std::string decrypt_bytes(const SecurityHandler& handler, CryptMethod method, Reference id,
                          std::string_view encrypted);

/// Decrypts every string inside `value`, except the value of a signature, which is never encrypted.
void decrypt_strings(const SecurityHandler& handler, Reference id, pdf::Object& value);

/// True when the dictionary is a signature or a time stamp: its /Contents is never encrypted.
bool is_signature_dictionary(const pdf::Dictionary& dictionary);

// The algorithms behind it.

using Key256 = std::array<uint8_t, 32>;
inline std::string_view view_of(const Key256& key) {
  return {reinterpret_cast<const char*>(key.data()), key.size()};
}

std::string object_key(std::string_view file_key, Reference id, bool aes);
std::string rc4(std::string_view key, std::string_view data);
/// AES in CBC mode with PKCS#7 padding; the key's length (16 or 32 bytes) chooses the cipher. The
/// result begins with the initialisation vector.
std::string aes_cbc_encrypt(std::string_view key, std::string_view initialisation_vector,
                            std::string_view plain);

/// The reverse; damaged data gives what can be decrypted of it.
std::string aes_cbc_decrypt(std::string_view key, std::string_view encrypted);
std::string md5(std::string_view bytes);

/// The hash of revision 6 (`revision` 6 and above) or 5. `extra` is the first 48 bytes of /U when
/// the owner password is meant, otherwise empty.
Key256 password_hash(int64_t revision, std::string_view password, std::string_view salt,
                     std::string_view extra);
/// The file key inside the first 32 bytes of /OE or /UE, and back.
Key256 unwrap_file_key(const Key256& key, std::string_view wrapped);
std::string wrap_file_key(const Key256& key, const Key256& file_key);
/// One block with AES-256, as /Perms is written.
std::string encrypt_permissions(const Key256& file_key, std::string_view sixteen_bytes);

}  // namespace pdf_editor::security
