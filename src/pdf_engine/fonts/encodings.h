#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// What the bytes of a text stand for in the encodings that the format itself describes.

namespace pdf_editor::pdf::fonts {

/// The character of each byte; 0: none.
using Encoding = std::array<char32_t, 256>;

const Encoding& standard_encoding();
const Encoding& symbol_encoding();
const Encoding& dingbats_encoding();

/// How far the standard fonts Symbol and ZapfDingbats go on for each byte, in thousandths of their
/// size.
using Widths = std::array<int16_t, 256>;
const Widths& symbol_widths();
const Widths& dingbats_widths();

/// "WinAnsiEncoding", "MacRomanEncoding", "StandardEncoding"; null for any other name.
const Encoding* find_encoding(std::string_view name);

}  // namespace pdf_editor::pdf::fonts
