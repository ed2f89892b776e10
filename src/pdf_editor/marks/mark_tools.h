#pragma once

#include <array>
#include <optional>

#include "foundation/texts.h"
#include "pdf_engine/content/marks/mark.h"
#include "ui/color/rgb.h"

// What marks are made with: the tools of the mark bar, and the colours and widths chosen last.

namespace pdf_editor::marks {

using content::marks::MarkKind;
using ui::color::Rgb;

enum class MarkTool : uint8_t {
  Select,
  Highlight,
  Underline,
  StrikeOut,
  Text,
  Note,
  Signature,
  Picture,
  Draw,
  Rectangle,
  Ellipse,
  Line,
  Arrow,
  Stamp,
  Check,
};

/// Each kind of mark remembers the colour that it had last.
enum class ColorSlot : uint8_t { Highlight, Text, Note, Line };

struct ToolLook {
  foundation::TextKey name;
  SharedString icon;
  std::optional<foundation::TextKey> hint;  ///< what to do on the page
};
const ToolLook& look_of(MarkTool tool);
std::optional<ColorSlot> slot_of(MarkTool tool);
std::optional<ColorSlot> slot_of(MarkKind kind);

constexpr bool is_text_markup(MarkTool tool) {
  return tool >= MarkTool::Highlight && tool <= MarkTool::StrikeOut;
}
constexpr bool has_width(MarkTool tool) {
  return tool >= MarkTool::Draw && tool <= MarkTool::Arrow;
}

struct NamedColor {
  foundation::TextKey name;
  Rgb color;
};
inline constexpr std::array<NamedColor, 6> palette{
    NamedColor{"mark.yellow"_text, {0xff, 0xd6, 0x0a}},
    {"mark.green"_text, {0x34, 0xc7, 0x59}},
    {"mark.blue"_text, {0x0a, 0x84, 0xff}},
    {"mark.red"_text, {0xff, 0x3b, 0x30}},
    {"mark.purple"_text, {0xaf, 0x52, 0xde}},
    {"mark.black"_text, {0x1d, 0x1d, 0x1f}}};
/// "Red", or "#12AB0F" for one that has no name.
SharedString color_name(Rgb color);
/// Those chosen last that are not in the palette, three at most.
std::vector<Rgb> recent_own_colors();

struct NamedWidth {
  foundation::TextKey name;
  float width;
};
inline constexpr std::array<NamedWidth, 3> widths{
    NamedWidth{"mark.thin"_text, 1}, {"mark.medium"_text, 2}, {"mark.thick"_text, 4}};

/// A global, for all documents, while the program runs.
struct MarkStyle {
  size_t width = 1;  ///< in `widths`
  std::array<Rgb, 4> colors{palette[0].color, palette[5].color, palette[0].color, palette[3].color};
  float check_size = 12;
  content::marks::TextStyle text = {};

  Rgb color(ColorSlot slot) const { return colors[static_cast<size_t>(slot)]; }
  float line_width() const { return widths[width].width; }
  static const MarkStyle& current();
};

constexpr content::marks::Colour to_mark(Rgb it) {
  return {it.red, it.green, it.blue};
}
constexpr Rgb to_ui(content::marks::Colour it) {
  return {it.red, it.green, it.blue};
}

}  // namespace pdf_editor::marks
