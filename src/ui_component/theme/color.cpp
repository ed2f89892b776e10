/*
 * Reads colours and two-stop linear gradients from text. parse_fill tries try_parse_color first,
 * which takes hex digits or looks a name up with palette_color, and then parse_gradient. That one
 * splits its arguments at the outer commas and gives them to parse_direction and parse_stop, which
 * comes back to try_parse_color for its colour. Failures travel up as messages in Result.
 */
#include "ui_component/theme/color.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "foundation/lower_case.h"
#include "foundation/read_number.h"
#include "foundation/trim.h"

namespace ui_component::theme {

using foundation::trimmed;
using framework::Fill;
using framework::GradientStop;
using framework::Hsla;

namespace {

// The default colours of Tailwind CSS 3 (MIT licence).
constexpr std::array<uint32_t, 11> kSteps = {50, 100, 200, 300, 400, 500, 600, 700, 800, 900, 950};
// `colors` runs parallel to kSteps: the place of a step there is the place of its colour here.
struct Family {
  std::string_view name;
  std::array<uint32_t, 11> colors;
};
constexpr Family kFamilies[] = {
    {"neutral",
     {0xfafafa, 0xf5f5f5, 0xe5e5e5, 0xd4d4d4, 0xa3a3a3, 0x737373, 0x525252, 0x404040, 0x262626,
      0x171717, 0x0a0a0a}},
    {"gray",
     {0xf9fafb, 0xf3f4f6, 0xe5e7eb, 0xd1d5db, 0x9ca3af, 0x6b7280, 0x4b5563, 0x374151, 0x1f2937,
      0x111827, 0x030712}},
    {"red",
     {0xfef2f2, 0xfee2e2, 0xfecaca, 0xfca5a5, 0xf87171, 0xef4444, 0xdc2626, 0xb91c1c, 0x991b1b,
      0x7f1d1d, 0x450a0a}},
    {"orange",
     {0xfff7ed, 0xffedd5, 0xfed7aa, 0xfdba74, 0xfb923c, 0xf97316, 0xea580c, 0xc2410c, 0x9a3412,
      0x7c2d12, 0x431407}},
    {"amber",
     {0xfffbeb, 0xfef3c7, 0xfde68a, 0xfcd34d, 0xfbbf24, 0xf59e0b, 0xd97706, 0xb45309, 0x92400e,
      0x78350f, 0x451a03}},
    {"yellow",
     {0xfefce8, 0xfef9c3, 0xfef08a, 0xfde047, 0xfacc15, 0xeab308, 0xca8a04, 0xa16207, 0x854d0e,
      0x713f12, 0x422006}},
    {"lime",
     {0xf7fee7, 0xecfccb, 0xd9f99d, 0xbef264, 0xa3e635, 0x84cc16, 0x65a30d, 0x4d7c0f, 0x3f6212,
      0x365314, 0x1a2e05}},
    {"green",
     {0xf0fdf4, 0xdcfce7, 0xbbf7d0, 0x86efac, 0x4ade80, 0x22c55e, 0x16a34a, 0x15803d, 0x166534,
      0x14532d, 0x052e16}},
    {"emerald",
     {0xecfdf5, 0xd1fae5, 0xa7f3d0, 0x6ee7b7, 0x34d399, 0x10b981, 0x059669, 0x047857, 0x065f46,
      0x064e3b, 0x022c22}},
    {"teal",
     {0xf0fdfa, 0xccfbf1, 0x99f6e4, 0x5eead4, 0x2dd4bf, 0x14b8a6, 0x0d9488, 0x0f766e, 0x115e59,
      0x134e4a, 0x042f2e}},
    {"cyan",
     {0xecfeff, 0xcffafe, 0xa5f3fc, 0x67e8f9, 0x22d3ee, 0x06b6d4, 0x0891b2, 0x0e7490, 0x155e75,
      0x164e63, 0x083344}},
    {"sky",
     {0xf0f9ff, 0xe0f2fe, 0xbae6fd, 0x7dd3fc, 0x38bdf8, 0x0ea5e9, 0x0284c7, 0x0369a1, 0x075985,
      0x0c4a6e, 0x082f49}},
    {"blue",
     {0xeff6ff, 0xdbeafe, 0xbfdbfe, 0x93c5fd, 0x60a5fa, 0x3b82f6, 0x2563eb, 0x1d4ed8, 0x1e40af,
      0x1e3a8a, 0x172554}},
    {"indigo",
     {0xeef2ff, 0xe0e7ff, 0xc7d2fe, 0xa5b4fc, 0x818cf8, 0x6366f1, 0x4f46e5, 0x4338ca, 0x3730a3,
      0x312e81, 0x1e1b4b}},
    {"violet",
     {0xf5f3ff, 0xede9fe, 0xddd6fe, 0xc4b5fd, 0xa78bfa, 0x8b5cf6, 0x7c3aed, 0x6d28d9, 0x5b21b6,
      0x4c1d95, 0x2e1065}},
    {"purple",
     {0xfaf5ff, 0xf3e8ff, 0xe9d5ff, 0xd8b4fe, 0xc084fc, 0xa855f7, 0x9333ea, 0x7e22ce, 0x6b21a8,
      0x581c87, 0x3b0764}},
    {"fuchsia",
     {0xfdf4ff, 0xfae8ff, 0xf5d0fe, 0xf0abfc, 0xe879f9, 0xd946ef, 0xc026d3, 0xa21caf, 0x86198f,
      0x701a75, 0x4a044e}},
    {"pink",
     {0xfdf2f8, 0xfce7f3, 0xfbcfe8, 0xf9a8d4, 0xf472b6, 0xec4899, 0xdb2777, 0xbe185d, 0x9d174d,
      0x831843, 0x500724}},
    {"rose",
     {0xfff1f2, 0xffe4e6, 0xfecdd3, 0xfda4af, 0xfb7185, 0xf43f5e, 0xe11d48, 0xbe123c, 0x9f1239,
      0x881337, 0x4c0519}},
};

// Splits at blanks; trimming after each word swallows runs of them, so no empty word is found. The
// results are views into `text`, which must outlive them.
std::vector<std::string_view> words(std::string_view text) {
  std::vector<std::string_view> found;
  for (text = trimmed(text); !text.empty();) {
    size_t end = std::min(text.find_first_of(" \t\r\n\f\v"), text.size());
    found.push_back(text.substr(0, end));
    text = trimmed(text.substr(end));
  }
  return found;
}

// Takes a leading plus, and refuses infinities and NaN for floating types, which would otherwise
// pass through the sums and clamps below.
template <class T>
std::optional<T> number(std::string_view text) {
  const auto value = foundation::read_number<T>(foundation::without_plus(text));
  if constexpr (std::is_floating_point_v<T>)
    if (value && !std::isfinite(*value)) return {};
  return value;
}
Result<float, std::string> read_number(std::string_view text) {
  if (auto value = number<float>(text)) return *value;
  return Err(fmt::format("not a number: '{}'", text));
}

/// In whole tenths of degrees and per cent, as the palette is published.
Hsla in_tenths(Hsla color) {
  // Rounds to one decimal: a saturation of 0.12345 becomes 12.345, then 12.3, and is returned as
  // 0.123. The opacity is set to 1 whatever came in.
  auto tenths = [](float part, float whole) { return std::floor(part * whole * 10 + 0.5f) / 10; };
  return {tenths(color.h, 360) / 360, tenths(color.s, 100) / 100, tenths(color.l, 100) / 100, 1};
}

/// `text` is in lower case: "135deg", "to top right".
Result<float, std::string> parse_direction(std::string_view text) {
  if (text.ends_with("deg")) {
    // fmod keeps the sign, hence the next line: "450deg" gives 90, and "-90deg" gives -90 and then
    // 270.
    float angle = std::fmod(TRY(read_number(trimmed(text.substr(0, text.size() - 3)))), 360.f);
    return angle < 0 ? angle + 360 : angle;
  }
  if (!text.starts_with("to "))
    return Err(fmt::format("Unsupported linear-gradient angle: {}", text));

  std::string_view sides = text.substr(3);
  int x = 0, y = 0;
  bool is_wrong = false;
  // Fails when the axis already points the other way, as in "top bottom"; the order of the words
  // is free, and a repeated one does no harm.
  auto go = [&](int& axis, int way) { is_wrong |= axis == -way, axis = way; };
  for (std::string_view word : words(sides)) {
    if (word == "top")
      go(y, -1);
    else if (word == "bottom")
      go(y, 1);
    else if (word == "left")
      go(x, -1);
    else if (word == "right")
      go(x, 1);
    else
      is_wrong = true;
  }
  if (is_wrong || (x == 0 && y == 0))
    return Err(fmt::format("Unsupported linear-gradient direction: {}", sides));
  // Rows go from top to bottom, columns from left to right. "to top right" has y = -1 and x = 1,
  // so it reads row 0, column 2: 45. The middle 0 is never read, as the check above refuses it.
  constexpr float angles[3][3] = {{315, 0, 45}, {270, 0, 90}, {225, 180, 135}};
  return angles[y + 1][x + 1];
}

Result<GradientStop, std::string> parse_stop(std::string_view text, float position) {
  auto parts = words(text);
  if (!parts.empty() && parts.back().ends_with('%')) {
    std::string_view percent = parts.back();
    // Replaces the caller's default place: "red-500 40%" stands at 0.4. The percentage must be the
    // last word.
    position = TRY(read_number(percent.substr(0, percent.size() - 1))) / 100;
    parts.pop_back();
  }
  if (parts.empty()) return Err(std::string("Expected color in linear-gradient color stop"));
  Hsla color = TRY(try_parse_color(fmt::format("{}", fmt::join(parts, " "))));
  return GradientStop{color, std::clamp(position, 0.f, 1.f)};
}

Result<Fill, std::string> parse_gradient(std::string_view text) {
  constexpr std::string_view start = "linear-gradient(";
  text = trimmed(text);
  // Only the test is made in lower case; `text` keeps its spelling, and palette_color lowers the
  // names itself.
  if (!foundation::lower_case(text).starts_with(start) || !text.ends_with(')'))
    return Err(std::string("Unsupported background value"));

  text = text.substr(start.size(), text.size() - start.size() - 1);
  std::vector<std::string_view> parts;
  size_t part = 0;
  int depth = 0;
  // Runs one past the last character so that the final part is pushed too. Commas inside brackets
  // do not split.
  for (size_t i = 0; i <= text.size(); ++i) {
    if (i == text.size() || (text[i] == ',' && depth == 0)) {
      parts.push_back(trimmed(text.substr(part, i - part)));
      part = i + 1;
    } else if (text[i] == '(') {
      ++depth;
    } else if (text[i] == ')') {
      depth = std::max(depth - 1, 0);
    }
  }
  if (parts.size() != 2 && parts.size() != 3)
    return Err(
        std::string("Expected linear-gradient with two color stops, e.g. "
                    "linear-gradient(135deg, #000, #fff)"));
  // Without a direction the gradient runs at 180 degrees, the same as "to bottom".
  float angle = parts.size() == 3 ? TRY(parse_direction(foundation::lower_case(parts[0]))) : 180;
  // Stops are counted from the back, so a direction in front does not shift them.
  GradientStop from = TRY(parse_stop(parts[parts.size() - 2], 0));
  GradientStop to = TRY(parse_stop(parts.back(), 1));
  Fill fill = Fill::linear(angle, from, to);
  // Code that reads only `color` from a fill, as the switch does for its knob, gets the first
  // stop.
  fill.color = from.color;
  return fill;
}

}  // namespace

// Black and white have no steps, so `step` is ignored for them. An unknown family gives nothing.
std::optional<Hsla> palette_color(std::string_view family, uint32_t step) {
  std::string name = foundation::lower_case(family);
  if (name == "black") return framework::black();
  if (name == "white") return framework::white();
  auto found = std::ranges::find(kFamilies, name, &Family::name);
  if (found == std::end(kFamilies)) return {};
  auto place = std::ranges::find(kSteps, step);
  // A step that is not in the list counts as 500: 123 gives the same colour as 500.
  if (place == kSteps.end()) place = std::ranges::find(kSteps, 500u);
  return in_tenths(framework::rgb(found->colors[static_cast<size_t>(place - kSteps.begin())]));
}

Result<Hsla, std::string> try_parse_color(std::string_view text) {
  if (text.empty()) return Err(std::string("Empty color name"));
  if (text.starts_with('#')) {
    if (auto color = framework::parse_color(trimmed(text))) return *color;
    return Err(fmt::format(
        "invalid RGBA hex color: '{}'. Expected #rgb, #rgba, #rrggbb, or #rrggbbaa", text));
  }

  // In "neutral-200/60" the slash is at 11 and the dash at 7, so the name is "neutral" and the
  // step is the three characters from 8. Capping the dash at the slash keeps a minus sign in the
  // opacity from being taken for it.
  size_t slash = std::min(text.find('/'), text.size());
  size_t dash = std::min(text.find('-'), slash);
  std::string_view name = text.substr(0, dash);
  if (name.empty()) return Err(std::string("Empty color name"));
  auto step = dash < slash ? number<uint32_t>(text.substr(dash + 1, slash - dash - 1)) : 500;
  // A missing or unreadable step also means 500, so "red" is "red-500".
  auto color = palette_color(name, step.value_or(500));
  if (!color) return Err(std::string("Invalid color name"));

  if (slash < text.size())
    if (auto opacity = number<float>(text.substr(slash + 1))) {
      // Opacity is in per cent: 60 fades to 0.6, more than 100 is an error, and less than 0 counts
      // as 0.
      if (*opacity > 100) return Err(std::string("Invalid color opacity"));
      return color->faded(std::max(*opacity / 100, 0.f));
    }
  return *color;
}

Result<Fill, std::string> parse_fill(std::string_view text) {
  // The message of this first try is dropped; a text that is neither kind reports what
  // parse_gradient says.
  if (auto color = try_parse_color(text)) return Fill(*color);
  return parse_gradient(text);
}

}  // namespace ui_component::theme
