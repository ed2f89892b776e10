#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace platform {

enum class MailOutcome {
  Handled,        ///< the e-mail program has it, or is still at it
  NoMailProgram,  ///< none is set up, or only a browser, which cannot attach files
  Failed,
};

/// Opens a new message in the user's e-mail program, with this file attached and its name as the
/// subject. Blocks for some seconds.
MailOutcome attach_to_new_mail(const std::filesystem::path& file);

/// For addresses: everything but letters, digits, "-", ".", "_", "~" and "/" becomes "%2C".
std::string escape_for_address(std::string_view text);

}  // namespace platform
