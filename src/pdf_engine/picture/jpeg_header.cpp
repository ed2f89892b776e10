#include "pdf_engine/picture/jpeg_header.h"

namespace pdf_editor::picture {

std::optional<JpegHeader> read_jpeg_header(std::string_view jpeg) {
  if (!jpeg.starts_with("\xff\xd8")) return std::nullopt;
  auto byte = [&](size_t at) { return static_cast<uint32_t>(static_cast<uint8_t>(jpeg[at])); };
  bool adobe = false;
  for (size_t at = 2; at + 4 <= jpeg.size();) {
    if (byte(at) != 0xff) return std::nullopt;
    uint32_t marker = byte(at + 1);
    if (marker == 0xff) {  // filling
      ++at;
      continue;
    }
    size_t length = byte(at + 2) << 8 | byte(at + 3);
    if (length < 2 || at + 2 + length > jpeg.size()) return std::nullopt;
    if (marker == 0xee && jpeg.substr(at + 4, 5) == "Adobe") adobe = true;
    bool is_frame =
        marker >= 0xc0 && marker <= 0xcf && marker != 0xc4 && marker != 0xc8 && marker != 0xcc;
    if (is_frame && length >= 8) {
      JpegHeader header{byte(at + 7) << 8 | byte(at + 8), byte(at + 5) << 8 | byte(at + 6),
                        byte(at + 9), false};
      header.inverted = adobe && header.components == 4;
      bool usable = header.width && header.height &&
                    (header.components == 1 || header.components == 3 || header.components == 4);
      return usable ? std::optional(header) : std::nullopt;
    }
    at += 2 + length;
  }
  return std::nullopt;
}

}  // namespace pdf_editor::picture
