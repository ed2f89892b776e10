#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "foundation/result.h"

namespace pdf_editor::picture {

/// Pixels as the engine draws them: blue, green, red, alpha, without gaps. Alpha is left out of
/// what is written.
struct Pixels {
  std::span<const uint8_t> bgra;
  uint32_t width, height;
};

/// The bytes of a PNG file, or the library's message.
Result<std::string, std::string> encode_png(const Pixels& picture);
/// The bytes of a JPEG file of quality 90 with full colour resolution.
Result<std::string, std::string> encode_jpeg(const Pixels& picture);

}  // namespace pdf_editor::picture
