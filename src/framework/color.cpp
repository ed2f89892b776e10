#include "framework/color.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/hex_digit.h"

namespace framework {

namespace {
float unit(float value) {  // NaN becomes 0
  return value > 0 ? std::min(value, 1.f) : 0;
}
}  // namespace

Rgba to_rgba(Hsla color) {
  float h = std::isfinite(color.h) ? color.h - std::floor(color.h) : 0;
  float s = unit(color.s), l = unit(color.l);
  float chroma = s * std::min(l, 1 - l);
  auto channel = [&](float n) {
    float k = std::fmod(n + h * 12, 12.f);
    return l - chroma * std::max(-1.f, std::min({k - 3, 9 - k, 1.f}));
  };
  return {channel(0), channel(8), channel(4), unit(color.a)};
}

Hsla to_hsla(Rgba color) {
  float high = std::max({color.r, color.g, color.b}), low = std::min({color.r, color.g, color.b});
  float l = (high + low) / 2, range = high - low;
  if (range <= 0) return {0, 0, l, color.a};
  float s = range / (1 - std::abs(2 * l - 1));
  float h = high == color.r   ? (color.g - color.b) / range
            : high == color.g ? (color.b - color.r) / range + 2
                              : (color.r - color.g) / range + 4;
  return {(h < 0 ? h + 6 : h) / 6, std::min(s, 1.f), l, color.a};
}

Hsla rgb(uint32_t hex) {
  auto channel = [&](int shift) { return static_cast<float>(hex >> shift & 255) / 255; };
  return to_hsla({channel(16), channel(8), channel(0), 1});
}

Hsla blend(Hsla under, Hsla over) {
  if (over.a >= 1) return over;
  if (over.a <= 0) return under;
  Rgba below = to_rgba(under), above = to_rgba(over);
  auto mix = [&](float a, float b) { return a + (b - a) * above.a; };
  return to_hsla({mix(below.r, above.r), mix(below.g, above.g), mix(below.b, above.b), below.a});
}

float luminance(Hsla color) {
  Rgba c = to_rgba(color);
  auto linear = [](float v) {
    return v <= 0.04045f ? v / 12.92f : std::pow((v + 0.055f) / 1.055f, 2.4f);
  };
  return 0.2126f * linear(c.r) + 0.7152f * linear(c.g) + 0.0722f * linear(c.b);
}

std::optional<Hsla> parse_color(std::string_view text) {
  if (!text.starts_with('#')) return std::nullopt;
  text.remove_prefix(1);
  bool is_short = text.size() == 3 || text.size() == 4;
  if (!is_short && text.size() != 6 && text.size() != 8) return std::nullopt;
  std::array<int, 8> digits{};
  for (size_t i = 0; i < text.size(); ++i) {
    digits[i] = foundation::hex_digit(text[i]);
    if (digits[i] < 0) return std::nullopt;
  }
  auto channel = [&](size_t i) {
    if (i * (is_short ? 1 : 2) >= text.size()) return 1.f;
    int value = is_short ? digits[i] * 17 : digits[i * 2] * 16 + digits[i * 2 + 1];
    return static_cast<float>(value) / 255;
  };
  return to_hsla({channel(0), channel(1), channel(2), channel(3)});
}

std::string color_text(Hsla color) {
  Rgba c = to_rgba(color);
  auto byte = [](float value) { return std::lround(value * 255); };
  return fmt::format("#{:02x}{:02x}{:02x}{:02x}", byte(c.r), byte(c.g), byte(c.b), byte(c.a));
}

}  // namespace framework
