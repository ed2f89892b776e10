/*
 * Reads uncompressed bitmaps into rows of BGRA pixels from top to bottom. bmp_size checks the
 * signature and dimensions, and decode_bmp builds on it before it looks at depth, packing, masks
 * and palette. All fields go through number, which answers 0 beyond the end of the file, so a cut
 * header fails the later checks instead of reading foreign memory.
 */
#include "pdf_engine/picture/bmp.h"

#include <bit>
#include <cstdlib>

namespace pdf_editor::picture {
namespace {

// Little-endian: the loop starts at the last byte, so 36 04 becomes 0x0436.
uint32_t number(std::string_view file, size_t at, size_t length) {
  uint32_t value = 0;
  if (at + length > file.size()) return 0;
  for (size_t i = length; i-- > 0;) value = value << 8 | static_cast<uint8_t>(file[at + i]);
  return value;
}

/// The part of a pixel that a mask picks, from 0 to 255.
uint8_t channel(uint32_t pixel, uint32_t mask) {
  // A mask of 0 has no lowest bit to shift to, and the division below would be by zero.
  if (mask == 0) return 0;
  // With mask 0x7c00, pixel 0x4000 gives 16 of at most 31, and 16 * 255 / 31 is 131. The product
  // needs 64 bits because a mask may cover all 32.
  const uint32_t value = (pixel & mask) >> std::countr_zero(mask);
  const uint64_t most = mask >> std::countr_zero(mask);
  return static_cast<uint8_t>(uint64_t{value} * 255 / most);
}

}  // namespace

std::optional<BmpSize> bmp_size(std::string_view file) {
  if (!file.starts_with("BM") || number(file, 14, 4) < 40) return std::nullopt;
  const auto width = static_cast<int32_t>(number(file, 18, 4));
  const auto height = static_cast<int32_t>(number(file, 22, 4));
  constexpr int32_t longest = 1 << 20;
  // A negative height is allowed, as it marks rows stored from the top. The limit on both sides
  // also keeps std::abs away from the one value it cannot negate.
  if (width <= 0 || width > longest || height == 0 || height < -longest || height > longest)
    return std::nullopt;
  return BmpSize{static_cast<uint32_t>(width), static_cast<uint32_t>(std::abs(height))};
}

Result<DecodedPicture, std::string> decode_bmp(std::string_view file) {
  const auto size = bmp_size(file);
  const uint32_t depth = number(file, 28, 2), packing = number(file, 30, 4);
  constexpr uint32_t plain = 0, with_masks = 3, with_alpha_mask = 6;
  const bool has_masks = packing == with_masks || packing == with_alpha_mask;
  const bool is_known = depth == 1 || depth == 4 || depth == 8 || depth == 24 ||
                        ((depth == 16 || depth == 32) && (has_masks || packing == plain));
  if (!size || !is_known || (!has_masks && packing != plain))
    return Err(std::string("this kind of bitmap cannot be read"));
  // Rows are padded to whole groups of 4 bytes: 5 pixels of 24 bits are 15 bytes and take 16.
  const uint64_t row_bytes = (uint64_t{size->width} * depth + 31) / 32 * 4;
  const uint64_t start = number(file, 10, 4);
  if (start + row_bytes * size->height > file.size())
    return Err(std::string("the picture is damaged"));

  const uint32_t header = number(file, 14, 4);
  const size_t palette = 14 + size_t{header};
  // Masks for files that bring none: five bits per colour at depth 16, otherwise eight. An alpha
  // mask of 0 means that each pixel is opaque.
  uint32_t red = depth == 16 ? 0x7c00 : 0xff0000, green = depth == 16 ? 0x3e0 : 0xff00;
  uint32_t blue = depth == 16 ? 0x1f : 0xff, alpha = 0;
  if (has_masks) {
    // 54 is 14 bytes of file header plus 40 of the basic picture header; the masks lie there
    // whether or not the header is longer.
    red = number(file, 54, 4), green = number(file, 58, 4), blue = number(file, 62, 4);
    if (header >= 56 || packing == with_alpha_mask) alpha = number(file, 66, 4);
  }

  DecodedPicture picture{{}, size->width, size->height};
  picture.bgra.reserve(size_t{4} * size->width * size->height);
  const bool from_below = static_cast<int32_t>(number(file, 22, 4)) > 0;
  for (uint32_t y = 0; y < size->height; ++y) {
    // With height 3 and rows stored from below, y = 0 reads stored row 2.
    const size_t row = start + row_bytes * (from_below ? size->height - 1 - y : y);
    for (uint32_t x = 0; x < size->width; ++x) {
      if (depth <= 8) {
        // The leftmost pixel sits in the highest bits. At depth 4, x = 3 gives bit 12, so byte 1
        // with a shift of 0: its lower half.
        const uint32_t bit = x * depth;
        const uint32_t index =
            number(file, row + bit / 8, 1) >> (8 - depth - bit % 8) & ((1u << depth) - 1);
        // A palette entry is blue, green, red and an unused byte, so the shifts 0, 8, 16 already
        // give the order of the output.
        const uint32_t colour = number(file, palette + size_t{4} * index, 4);
        for (const int shift : {0, 8, 16})
          picture.bgra.push_back(static_cast<uint8_t>(colour >> shift));
        picture.bgra.push_back(255);
      } else {
        const uint32_t pixel = number(file, row + size_t{x} * depth / 8, depth / 8);
        for (const uint32_t mask : {blue, green, red}) picture.bgra.push_back(channel(pixel, mask));
        picture.bgra.push_back(alpha ? channel(pixel, alpha) : 255);
      }
    }
  }
  return picture;
}

}  // namespace pdf_editor::picture
