#pragma once

#include "pdf_engine/picture/decode.h"

namespace pdf_editor::picture {

struct BmpSize {
  uint32_t width = 0, height = 0;
};
std::optional<BmpSize> bmp_size(std::string_view file);

/// Files without compression, which are nearly all.
Result<DecodedPicture, std::string> decode_bmp(std::string_view file);

}  // namespace pdf_editor::picture
