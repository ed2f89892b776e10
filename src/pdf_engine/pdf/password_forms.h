#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace pdf_editor::security {

/// Of a password only 127 bytes count. A character that would be cut in two is left out.
std::string_view cut_password(std::string_view password);

/// What a file's password may be when this one is typed: other programs cut in the middle of a
/// character, or nowhere.
std::vector<std::string> password_forms(std::string_view password);

}  // namespace pdf_editor::security
