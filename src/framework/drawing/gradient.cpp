/*
 * Paints a gradient of two stops through the mask of a box. The constructor mixes 256
 * premultiplied colours ahead; blend() then finds each covered pixel's place on the line and looks
 * its colour up.
 */
#include "framework/drawing/gradient.h"

#include <cmath>
#include <numbers>

namespace framework {

Gradient::Gradient(const Fill& fill, const Bounds& box, float opacity) {
  // The line runs through the middle and is so long that the corners have the outermost colours.
  float radians = fill.angle * std::numbers::pi_v<float> / 180;
  Point direction{std::sin(radians), -std::cos(radians)};
  float length = std::abs(box.size.width * direction.x) + std::abs(box.size.height * direction.y);
  Point first = box.center() - direction * (length / 2);
  float from = fill.stops[0].position, to = fill.stops[1].position;
  // Stops that meet or come in reverse order are set just apart, which gives a hard edge.
  if (!(to - from > 1e-4f)) to = from + 1e-4f;
  start = first + direction * (length * from);
  end = first + direction * (length * to);

  Rgba a = to_rgba(fill.stops[0].color), b = to_rgba(fill.stops[1].color);
  for (size_t i = 0; i < colors.size(); ++i) {
    float t = static_cast<float>(i) / 255;
    // Mixed with their alpha, or a fade to "transparent" would turn grey on its way.
    auto mix = [&](float x, float y) {
      return static_cast<uint32_t>(std::lround((x * a.a * (1 - t) + y * b.a * t) * opacity * 255));
    };
    colors[i] = mix(1, 1) << 24 | mix(a.r, b.r) << 16 | mix(a.g, b.g) << 8 | mix(a.b, b.b);
  }
}

void Gradient::blend(const Surface& surface, const PlacedBox& box) const {
  if (!box.box) return;
  PixelRect area = surface.clip.intersect(box.area);
  Point line = end - start;
  float square = line.x * line.x + line.y * line.y;
  if (!(square > 0)) square = 1;
  Point step{line.x / square, line.y / square};
  for (int y = area.top; y < area.bottom; ++y) {
    Pixel* pixels = surface.row(y);
    const uint8_t* coverage = box.box->mask.row(box.row(y));
    float row = (static_cast<float>(y) + 0.5f - start.y) * step.y;
    for (int x = area.left; x < area.right; ++x) {
      uint8_t covered = coverage[box.column(x)];
      if (covered == 0) continue;
      Pixel color = at((static_cast<float>(x) + 0.5f - start.x) * step.x + row);
      pixels[x] = blend_pixel(pixels[x], covered == 255 ? color : scale_pixel(color, covered));
    }
  }
}

}  // namespace framework
