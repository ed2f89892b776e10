#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "framework/color.h"

namespace ui::color {

/// A colour that the user chooses: for marks, text, backgrounds.
struct Rgb {
  uint8_t red = 0, green = 0, blue = 0;
  framework::Hsla fill() const;  ///< to paint with
  bool operator==(const Rgb&) const = default;
};

/// Hue, saturation and brightness, from 0 to 1: as people look for a colour.
struct Hsb {
  float hue = 0, saturation = 0, brightness = 0;
  static Hsb of(Rgb color);
  Rgb rgb() const;
};

std::string format_rgb_hex(Rgb color);  ///< "#0A84FF"
/// Three or six digits, with or without "#".
std::optional<Rgb> parse_rgb_hex(std::string_view text);

/// The colours used last, the newest first. The application says where they are kept.
using RecentList = std::array<std::optional<Rgb>, 6>;
struct RecentColors {
  std::function<RecentList()> load;
  std::function<void(const RecentList&)> store;
};
void keep_recent_colors(RecentColors where);
std::vector<Rgb> recent_colors();
/// Puts `color` in front.
void remember_color(Rgb color);

}  // namespace ui::color
