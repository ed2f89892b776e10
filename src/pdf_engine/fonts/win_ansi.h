#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// WinAnsiEncoding: what text in one of the standard fonts can be made of.

namespace pdf_editor::content {

/// The byte of a character; nothing when there is none.
std::optional<uint8_t> winansi_code(char32_t character);

/// True when every character of the text has a byte. Lines may be broken.
bool fits_win_ansi(std::string_view text);
/// The same for a single line.
bool fits_win_ansi_line(std::string_view text);

}  // namespace pdf_editor::content
