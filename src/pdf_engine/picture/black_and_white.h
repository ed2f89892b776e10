#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Pages that were scanned or faxed in black and white: rows of whole bytes, a bit for each pixel.

namespace pdf_editor::picture {

struct BitSize {
  uint32_t width, height;
  size_t row_bytes() const { return (size_t{width} + 7) / 8; }
  size_t bytes() const { return row_bytes() * height; }
};

/// Data of fax group 4, with black as 1. Nothing when any of it is damaged.
std::optional<std::string> decode_fax(std::string_view data, BitSize size);

/// Data for the filter /JBIG2Decode, whose pixels are those of `rows` again. Needs all rows.
std::string encode_jbig2(std::string_view rows, BitSize size);

}  // namespace pdf_editor::picture
