#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "pdf_engine/security.h"

// The password algorithms of the standard security handler up to revision 4, and the choice of a
// cipher. Those of revisions 5 and 6 (password_hash and its neighbours) are declared in security.h.

namespace pdf_editor::security {

/// The first 32 bytes of the password, filled up with the standard padding string.
std::string pad_password(std::string_view password);

struct LegacyKeyInput {
  std::string_view padded_password;  ///< 32 bytes
  std::string_view owner_entry;      ///< /O; its first 32 bytes count
  int32_t permissions = 0;           ///< /P
  std::string_view file_id;          ///< the first element of the trailer's /ID
  int64_t revision = 2;
  bool encrypt_metadata = true;
  size_t key_length = 5;  ///< in bytes, 5 to 16
};

/// The file key that the password would give; user_password_matches tells whether it is the one.
std::string file_key_r4(const LegacyKeyInput& input);

bool user_password_matches(std::string_view file_key, std::string_view user_entry,
                           std::string_view file_id, int64_t revision);

/// The cipher that the /Encrypt dictionary names for `key`, "StrF" or "StmF". Nothing when it is
/// one that revision 4 does not know.
std::optional<CryptMethod> crypt_filter_method(const pdf::Dictionary& encrypt,
                                               const pdf::reader::Reader& reader,
                                               std::string_view key);

}  // namespace pdf_editor::security
