#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "framework/color.h"
#include "framework/geometry.h"

// Premultiplied B, G, R, A pixels in memory and the loops that mix colours into them.

namespace framework {

/// A rectangle of whole device pixels; right and bottom edges are outside.
struct PixelRect {
  int left = 0, top = 0, right = 0, bottom = 0;

  int width() const { return right - left; }
  int height() const { return bottom - top; }
  bool is_empty() const { return right <= left || bottom <= top; }
  PixelRect intersect(const PixelRect& o) const {
    return {std::max(left, o.left), std::max(top, o.top), std::min(right, o.right),
            std::min(bottom, o.bottom)};
  }
  bool operator==(const PixelRect&) const = default;

  static constexpr float farthest = 1e6f;  ///< what lies beyond is no picture
  static int clamp(float value) { return static_cast<int>(clamp_length(value)); }
  static float clamp_length(float value) {  // NaN too
    return value > -farthest ? std::min(value, farthest) : -farthest;
  }
  /// The pixels that the rectangle touches.
  static PixelRect around(const Bounds& b) {
    return {clamp(std::floor(b.left())), clamp(std::floor(b.top())), clamp(std::ceil(b.right())),
            clamp(std::ceil(b.bottom()))};
  }
  static PixelRect nearest(const Bounds& b) {
    return {clamp(std::round(b.left())), clamp(std::round(b.top())), clamp(std::round(b.right())),
            clamp(std::round(b.bottom()))};
  }
};

using Pixel = uint32_t;  ///< alpha in the upper eight bits, then red, green, blue

Pixel to_pixel(Hsla color, float opacity);

/// Each channel times `factor` / 255.
inline Pixel scale_pixel(Pixel pixel, uint32_t factor) {
  uint32_t low = (pixel & 0xff00ff) * factor;
  low = (low + ((low >> 8) & 0xff00ff) + 0x800080) >> 8 & 0xff00ff;
  uint32_t high = (pixel >> 8 & 0xff00ff) * factor;
  high = (high + ((high >> 8) & 0xff00ff) + 0x800080) & 0xff00ff00;
  return low | high;
}
inline Pixel blend_pixel(Pixel under, Pixel over) {
  return over + scale_pixel(under, 255 - (over >> 24));
}
inline Pixel multiply_pixel(Pixel under, Pixel over) {
  uint32_t alpha = over >> 24;
  auto channel = [&](int shift) {
    uint32_t factor = (over >> shift & 255) + 255 - alpha;
    uint32_t product = (under >> shift & 255) * std::min(factor, 255u) + 128;
    return ((product + (product >> 8)) >> 8) << shift;
  };
  return (under & 0xff000000) | channel(16) | channel(8) | channel(0);
}

/// How much of each pixel a shape covers.
struct Mask {
  int width = 0, height = 0;
  std::vector<uint8_t> coverage;

  Mask() = default;
  Mask(int width, int height)
      : width(width),
        height(height),
        coverage(static_cast<size_t>(width) * static_cast<size_t>(height)) {}
  const uint8_t* row(int y) const { return coverage.data() + static_cast<ptrdiff_t>(y) * width; }
  uint8_t* row(int y) { return coverage.data() + static_cast<ptrdiff_t>(y) * width; }
};

/// The pixels to draw into, and the part of them that may change.
struct Surface {
  uint8_t* bytes = nullptr;
  int width = 0, height = 0;
  ptrdiff_t stride = 0;  ///< in bytes
  PixelRect clip;

  Pixel* row(int y) const { return reinterpret_cast<Pixel*>(bytes + y * stride); }
};

// Rows of `count` pixels.
void fill_row(Pixel* row, int count, Pixel color);  ///< replaces
void blend_row(Pixel* row, int count, Pixel color);
void blend_masked_row(Pixel* row, const uint8_t* mask, int count, Pixel color);
void blend_pixels(Pixel* row, const Pixel* source, int count, uint32_t opacity);

void blend_mask(const Surface& surface, const Mask& mask, int x, int y, Pixel color);

}  // namespace framework
