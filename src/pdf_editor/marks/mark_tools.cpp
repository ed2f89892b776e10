#include "pdf_editor/marks/mark_tools.h"

#include <algorithm>

#include "framework/global.h"

namespace pdf_editor::marks {

const ToolLook& look_of(MarkTool tool) {
  static const ToolLook looks[] = {
      {"mark.select"_text, "icons/mouse-pointer-2.svg", {}},
      {"mark.highlight_tool"_text, "icons/highlighter.svg", "mark.highlight_hint"_text},
      {"mark.underline_tool"_text, "icons/underline.svg", "mark.underline_hint"_text},
      {"mark.strikeout_tool"_text, "icons/strikethrough.svg", "mark.strikeout_hint"_text},
      {"mark.text"_text, "icons/type.svg", "mark.text_hint"_text},
      {"mark.note"_text, "icons/sticky-note.svg", "mark.note_hint"_text},
      {"mark.signature"_text, "icons/signature.svg", "mark.signature_hint"_text},
      {"mark.insert_picture"_text, "icons/image-plus.svg", "mark.picture_hint"_text},
      {"mark.draw"_text, "icons/pencil.svg", "mark.draw_hint"_text},
      {"mark.rectangle"_text, "icons/square.svg", "mark.rectangle_hint"_text},
      {"mark.ellipse"_text, "icons/circle.svg", "mark.ellipse_hint"_text},
      {"mark.line"_text, "icons/slash.svg", "mark.line_hint"_text},
      {"mark.arrow"_text, "icons/move-up-right.svg", "mark.arrow_hint"_text},
      {"mark.stamp"_text, "icons/stamp.svg", "mark.stamp_hint"_text},
      {"mark.check_tool"_text, "icons/square-check-big.svg", "mark.check_hint"_text},
  };
  return looks[static_cast<size_t>(tool)];
}

std::optional<ColorSlot> slot_of(MarkTool tool) {
  switch (tool) {
    case MarkTool::Select:
    case MarkTool::Signature:
    case MarkTool::Picture:
      return std::nullopt;
    case MarkTool::Highlight:
      return ColorSlot::Highlight;
    case MarkTool::Text:
    case MarkTool::Check:
      return ColorSlot::Text;
    case MarkTool::Note:
      return ColorSlot::Note;
    default:
      return ColorSlot::Line;
  }
}

std::optional<ColorSlot> slot_of(MarkKind kind) {
  switch (kind) {
    case MarkKind::Highlight:
      return ColorSlot::Highlight;
    case MarkKind::TextBox:
    case MarkKind::Check:
      return ColorSlot::Text;
    case MarkKind::Note:
      return ColorSlot::Note;
    case MarkKind::Picture:
    case MarkKind::Signature:
    case MarkKind::Other:
      return std::nullopt;
    default:
      return ColorSlot::Line;
  }
}

SharedString color_name(Rgb color) {
  auto known = std::ranges::find(palette, color, &NamedColor::color);
  return known == palette.end() ? SharedString(ui::color::format_rgb_hex(color)) : tr(known->name);
}

std::vector<Rgb> recent_own_colors() {
  std::vector<Rgb> own = ui::color::recent_colors();
  std::erase_if(own, [](Rgb it) {
    return std::ranges::find(palette, it, &NamedColor::color) != palette.end();
  });
  if (own.size() > 3) own.resize(3);
  return own;
}

const MarkStyle& MarkStyle::current() {
  return framework::global_or_make<MarkStyle>();
}

}  // namespace pdf_editor::marks
