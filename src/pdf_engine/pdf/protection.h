#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/pdf/security.h"

// How a file that is written anew is protected: with a new password, or as it was.

namespace pdf_editor::security {

struct ProtectionRequest {
  std::string user_password;                  ///< opens the document; may be empty
  std::optional<std::string> owner_password;  ///< opens it with every right
  // Without an owner password everything is allowed.
  bool allow_print = true;
  bool allow_copy = true;
  bool allow_change = true;
  bool allow_annotate = true;
};

/// A protection with AES-256 (revision 6), ready to be applied to every file written from now on.
struct ProtectionSettings {
  std::string dictionary_text;  ///< the /Encrypt dictionary
  Key256 key{};
  std::string password;      ///< that opens the result with every right
  int32_t permissions = -4;  ///< /P: the rights of everybody else
};

ProtectionSettings build_password_protection(const ProtectionRequest& request);

/// What /P says for the request.
int32_t permission_bits(const ProtectionRequest& request);

std::unique_ptr<ObjectEncryptor> new_protection(ProtectionSettings settings);

/// The protection that the document has, with the same key and passwords; null when it has none.
/// Fails when the reader was not opened with the password.
Result<std::unique_ptr<ObjectEncryptor>, pdf::ReadError> existing_protection(
    const pdf::Reader& reader);

/// What a save does about protection.
struct KeepProtection {};
struct RemoveProtection {};
using ProtectionChange = std::variant<KeepProtection, RemoveProtection, ProtectionSettings>;

/// The encryptor for a rewrite; null when the new file is not protected. `original` is the file as
/// the user opened it. Fails when its protection would be lost.
Result<std::unique_ptr<ObjectEncryptor>, pdf::ReadError> choose_security(
    const ProtectionChange& change, const pdf::Reader& original);

}  // namespace pdf_editor::security
