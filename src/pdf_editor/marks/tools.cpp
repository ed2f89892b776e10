#include "pdf_editor/marks/tools.h"

#include "pdf_editor/marks/mark_layer.h"

// The mark tools as menus and panels list them; the bar above the pages has them as well.

namespace pdf_editor::marks {

namespace {

template <MarkTool tool>
void run(const tool::ToolContext& context) {
  if (auto layer = layer_of(context))
    layer.update([&](MarkLayer& it) { it.start(tool, context.window); });
}

template <MarkTool tool>
tool::ToolType type(foundation::TextKey name, foundation::TextKey hint, const char* icon) {
  return {.title = name,
          .description = hint,
          .icon = SharedString(std::string_view(icon)),
          .needs = engine::Right::Comment,
          .run = run<tool>};
}

}  // namespace

#define KELVO_MARK_TOOL(constant, Kind, name, hint, icon) \
  extern const tool::ToolType constant;                   \
  const tool::ToolType constant = type<MarkTool::Kind>(name, hint, "icons/" icon ".svg");
KELVO_MARK_TOOL(highlight, Highlight, "mark.highlight"_text, "mark.highlight_hint"_text,
                "highlighter")
KELVO_MARK_TOOL(underline, Underline, "mark.underline"_text, "mark.underline_hint"_text,
                "underline")
KELVO_MARK_TOOL(strike_out, StrikeOut, "mark.strikeout"_text, "mark.strikeout_hint"_text,
                "strikethrough")
KELVO_MARK_TOOL(text, Text, "mark.text"_text, "mark.text_hint"_text, "type")
KELVO_MARK_TOOL(note, Note, "mark.note"_text, "mark.note_hint"_text, "sticky-note")
KELVO_MARK_TOOL(write_signature, Signature, "mark.signature"_text, "mark.signature_hint"_text,
                "signature")
KELVO_MARK_TOOL(insert_picture, Picture, "mark.insert_picture"_text, "mark.picture_hint"_text,
                "image-plus")
KELVO_MARK_TOOL(draw, Draw, "mark.draw"_text, "mark.draw_hint"_text, "pencil")
KELVO_MARK_TOOL(rectangle, Rectangle, "mark.rectangle"_text, "mark.rectangle_hint"_text, "square")
KELVO_MARK_TOOL(ellipse, Ellipse, "mark.ellipse"_text, "mark.ellipse_hint"_text, "circle")
KELVO_MARK_TOOL(line, Line, "mark.line"_text, "mark.line_hint"_text, "slash")
KELVO_MARK_TOOL(arrow, Arrow, "mark.arrow"_text, "mark.arrow_hint"_text, "move-up-right")
KELVO_MARK_TOOL(stamp, Stamp, "mark.stamp"_text, "mark.stamp_hint"_text, "stamp")
KELVO_MARK_TOOL(check, Check, "mark.check"_text, "mark.check_hint"_text, "square-check-big")
#undef KELVO_MARK_TOOL

namespace {

template <content::marks::Check::Style style>
tool::ToolType sign(foundation::TextKey name, const char* icon) {
  tool::ToolType it = type<MarkTool::Check>(name, "mark.check_hint"_text, icon);
  it.run = [](const tool::ToolContext& context) {
    if (auto layer = layer_of(context)) layer.update([](MarkLayer& it) { it.start_check(style); });
  };
  return it;
}

}  // namespace

using content::marks::Check;
const tool::ToolType tick = sign<Check::Style::Tick>("mark.tick"_text, "icons/check.svg");
const tool::ToolType cross = sign<Check::Style::Cross>("mark.cross"_text, "icons/x.svg");
const tool::ToolType dot = sign<Check::Style::Dot>("mark.dot"_text, "icons/dot-fill.svg");

}  // namespace pdf_editor::marks
