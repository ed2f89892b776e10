#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace pdf_editor::pdf::fonts {

/// A Type 1 font without what none of its letters uses: programs that letters share, of which some
/// fonts have thousands, and the code with which printers draw flat curves. `clear` and `secret`
/// are its first two parts, as /FontFile has them. Answers the new second part; nothing for a font
/// that is written in an unusual way, or when there is nothing to leave out.
std::optional<std::string> trim_type1(std::string_view clear, std::string_view secret);

}  // namespace pdf_editor::pdf::fonts
