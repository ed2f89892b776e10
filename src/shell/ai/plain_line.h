#pragma once

#include <string>
#include <string_view>

namespace shell::ai {

/// A text of somebody else's as a line that hides nothing: white space is one blank, and what would
/// turn the writing round shows as "�".
std::string plain_line(std::string_view text);

/// It has no place of its own on a screen: control characters, line breaks, direction marks.
bool is_unseen(std::string_view character);

}  // namespace shell::ai
