/*
 * Converts colours between bytes, Hsb and hex text, and keeps a short list of those used last.
 * That list lives behind two functions in a global; until keep_recent_colors() has set them,
 * recent_colors() is empty and remember_color() does nothing.
 */
#include "ui/color/rgb.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/read_number.h"
#include "foundation/trim.h"
#include "framework/global.h"

namespace ui::color {

framework::Hsla Rgb::fill() const {
  return framework::rgb(uint32_t{red} << 16 | uint32_t{green} << 8 | blue);
}

Hsb Hsb::of(Rgb color) {
  float r = color.red / 255.f, g = color.green / 255.f, b = color.blue / 255.f;
  float most = std::max({r, g, b}), range = most - std::min({r, g, b});
  // The strongest channel picks a third of the circle, and the other two say how far to go from
  // its middle. Adding 6 before fmod keeps the red case from being negative: for (255, 0, 128) it
  // is -0.5 + 6 = 5.5, a hue of about 0.92. Greys have no range and get hue 0.
  float sector = 0;
  if (range > 0) {
    if (most == r)
      sector = std::fmod((g - b) / range + 6, 6.f);
    else if (most == g)
      sector = (b - r) / range + 2;
    else
      sector = (r - g) / range + 4;
  }
  // Black would divide by 0, so its saturation is 0.
  return {sector / 6, most > 0 ? range / most : 0, most};
}

Rgb Hsb::rgb() const {
  // Only the fraction of the hue counts, so 1 is red like 0. For {0.25, 1, 1} the sector is 1.5
  // and part 0.5, which picks {part, full, 0} and gives (128, 255, 0).
  float sector = (hue - std::floor(hue)) * 6;
  float full = saturation * brightness, least = brightness - full;
  float part = full * (1 - std::abs(std::fmod(sector, 2.f) - 1));
  float channels[6][3] = {{full, part, 0}, {part, full, 0}, {0, full, part},
                          {0, part, full}, {part, 0, full}, {full, 0, part}};
  auto& [r, g, b] = channels[std::clamp(static_cast<int>(sector), 0, 5)];
  auto byte = [&](float channel) {
    return static_cast<uint8_t>(std::clamp(std::round((channel + least) * 255), 0.f, 255.f));
  };
  return {byte(r), byte(g), byte(b)};
}

std::string format_rgb_hex(Rgb color) {
  return fmt::format("#{:02X}{:02X}{:02X}", color.red, color.green, color.blue);
}

std::optional<Rgb> parse_rgb_hex(std::string_view text) {
  text = foundation::trimmed(text);
  // If there is nothing but "#", the whole text goes and the length check below refuses it.
  text.remove_prefix(std::min(text.find_first_not_of('#'), text.size()));
  std::string digits(text);
  // Each digit is doubled: "0A8" becomes "00AA88".
  if (text.size() == 3) digits = {text[0], text[0], text[1], text[1], text[2], text[2]};
  const auto value = foundation::read_number<uint32_t>(digits, 16);
  if (digits.size() != 6 || !value) return std::nullopt;
  return Rgb{static_cast<uint8_t>(*value >> 16), static_cast<uint8_t>(*value >> 8),
             static_cast<uint8_t>(*value)};
}

// --- Colours used last ---------------------------------------------------------------------------

void keep_recent_colors(RecentColors where) {
  framework::set_global(std::move(where));
}

std::vector<Rgb> recent_colors() {
  std::vector<Rgb> colors;
  if (const auto* kept = framework::find_global<RecentColors>())
    for (auto& color : kept->load())
      if (color) colors.push_back(*color);
  return colors;
}

void remember_color(Rgb color) {
  const auto* kept = framework::find_global<RecentColors>();
  if (!kept) return;
  // The new colour takes the first place and is skipped among the older ones, so it is not listed
  // twice. With six others kept, the last one drops out.
  RecentList list{color};
  size_t count = 1;
  for (Rgb older : recent_colors())
    if (older != color && count < list.size()) list[count++] = older;
  kept->store(list);
}

}  // namespace ui::color
