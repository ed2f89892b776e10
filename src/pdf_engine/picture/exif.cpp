/*
 * Looks through the first directory of an Exif block, in either byte order, for the orientation,
 * and gives 1 when it is missing or not from 1 to 8.
 */
#include "pdf_engine/picture/decoders.h"

namespace pdf_editor::picture {

uint8_t exif_orientation(std::string_view exif) {
  constexpr uint32_t kOrientation = 0x112;
  bool is_little = exif.starts_with("II");
  if (!is_little && !exif.starts_with("MM")) return 1;
  auto number = [&](size_t at, int bytes) {
    return is_little ? little(exif, at, bytes) : big(exif, at, bytes);
  };
  size_t directory = number(4, 4), count = number(directory, 2);
  for (size_t i = 0; i < count; ++i) {
    size_t entry = directory + 2 + 12 * i;
    if (entry + 12 > exif.size()) break;
    if (number(entry, 2) != kOrientation) continue;
    // A 16-bit value fills the first two bytes of its field; reading four would spoil it in
    // big-endian files.
    uint32_t value = number(entry + 8, 2);
    return value >= 1 && value <= 8 ? static_cast<uint8_t>(value) : 1;
  }
  return 1;
}

}  // namespace pdf_editor::picture
