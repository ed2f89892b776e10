/*
 * Mixes premultiplied colours into rows of pixels: the new colour is added to what its alpha
 * leaves of the old one. blend_mask() cuts a mask to the clip and hands its rows to
 * blend_masked_row().
 */
#include "framework/drawing/pixels.h"

namespace framework {

// Opaque red at opacity 0.5 becomes 0x80800000: the channels are multiplied by the alpha, and
// 127.5 rounds up.
Pixel to_pixel(Hsla color, float opacity) {
  Rgba c = to_rgba(color);
  float alpha = std::clamp(c.a * opacity, 0.f, 1.f);
  auto byte = [](float value) { return static_cast<uint32_t>(std::lround(value * 255)); };
  return byte(alpha) << 24 | byte(c.r * alpha) << 16 | byte(c.g * alpha) << 8 | byte(c.b * alpha);
}

void fill_row(Pixel* row, int count, Pixel color) {
  std::fill_n(row, count, color);
}

void blend_row(Pixel* row, int count, Pixel color) {
  uint32_t rest = 255 - (color >> 24);
  if (rest == 0) return fill_row(row, count, color);
  // The sum cannot run over into the next channel as long as no channel of `color` exceeds its
  // alpha.
  for (int i = 0; i < count; ++i) row[i] = color + scale_pixel(row[i], rest);
}

void blend_masked_row(Pixel* row, const uint8_t* mask, int count, Pixel color) {
  for (int i = 0; i < count; ++i) {
    if (mask[i] == 0) continue;
    row[i] = blend_pixel(row[i], mask[i] == 255 ? color : scale_pixel(color, mask[i]));
  }
}

void blend_pixels(Pixel* row, const Pixel* source, int count, uint32_t opacity) {
  if (opacity == 255)
    for (int i = 0; i < count; ++i) row[i] = blend_pixel(row[i], source[i]);
  else
    for (int i = 0; i < count; ++i) row[i] = blend_pixel(row[i], scale_pixel(source[i], opacity));
}

void blend_mask(const Surface& surface, const Mask& mask, int x, int y, Pixel color) {
  PixelRect area = surface.clip.intersect({x, y, x + mask.width, y + mask.height});
  if (area.is_empty()) return;
  // With the mask at x = -3 and the clip from 0, each row starts at the mask's column 3.
  for (int row = area.top; row < area.bottom; ++row)
    blend_masked_row(surface.row(row) + area.left, mask.row(row - y) + (area.left - x),
                     area.width(), color);
}

}  // namespace framework
