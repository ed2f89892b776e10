#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace framework {

/// Each component from 0 to 1.
struct Rgba {
  float r = 0, g = 0, b = 0, a = 1;
  bool operator==(const Rgba&) const = default;
};

/// Hue, saturation, lightness and alpha, each from 0 to 1.
struct Hsla {
  float h = 0, s = 0, l = 0, a = 0;

  Hsla with_alpha(float alpha) const { return {h, s, l, alpha}; }
  /// The same colour with its alpha multiplied.
  Hsla faded(float factor) const { return {h, s, l, a * factor}; }
  bool is_transparent() const { return a <= 0; }
  bool operator==(const Hsla&) const = default;
};

constexpr Hsla hsla(float h, float s, float l, float a) {
  return {h, s, l, a};
}
constexpr Hsla black(float alpha = 1) {
  return {0, 0, 0, alpha};
}
constexpr Hsla white(float alpha = 1) {
  return {0, 0, 1, alpha};
}
constexpr Hsla transparent() {
  return {};
}

Rgba to_rgba(Hsla color);
Hsla to_hsla(Rgba color);
/// `rgb(0xd70a0f)`
Hsla rgb(uint32_t hex);
/// `over` laid on an opaque `under`.
Hsla blend(Hsla under, Hsla over);
/// How bright an opaque colour looks, from 0 to 1: what contrast is measured by.
float luminance(Hsla color);

/// Reads "#rgb", "#rgba", "#rrggbb" and "#rrggbbaa".
std::optional<Hsla> parse_color(std::string_view text);
/// Writes "#rrggbbaa".
std::string color_text(Hsla color);

struct GradientStop {
  Hsla color;
  float position = 0;  ///< 0 at the start, 1 at the end
  bool operator==(const GradientStop&) const = default;
};

/// What fills an area: one colour, or a linear gradient of two stops.
struct Fill {
  Hsla color;
  std::array<GradientStop, 2> stops{};
  float angle = 0;  ///< in degrees: 0 runs upwards, 90 to the right
  bool is_gradient = false;

  Fill() = default;
  Fill(Hsla solid) : color(solid) {}
  static Fill linear(float angle, GradientStop from, GradientStop to) {
    Fill fill;
    fill.stops = {from, to};
    fill.angle = angle;
    fill.is_gradient = true;
    return fill;
  }
  bool is_transparent() const {
    return is_gradient ? stops[0].color.is_transparent() && stops[1].color.is_transparent()
                       : color.is_transparent();
  }
  bool operator==(const Fill&) const = default;
};

}  // namespace framework
