/*
 * Builds the constant descriptions through which a mark is started. Templates over MarkTool turn
 * the look of each tool into a ToolType, so the tool travels in the instantiation and the
 * callbacks need no captures. A callback looks for the layer of its context when it is called and
 * does nothing without one.
 */
#include "pdf_editor/marks/tools.h"

#include "pdf_editor/marks/mark_layer.h"

// The mark tools as menus and panels list them; the bar above the pages has them as well.

namespace pdf_editor::marks {

namespace {

// The parameter hides no namespace here: before "::" the lookup considers only namespaces and
// types, so tool::ToolContext still finds the namespace.
template <MarkTool tool>
void run(const tool::ToolContext& context) {
  if (auto layer = layer_of(context))
    layer.update([&](MarkLayer& it) { it.start(tool, context.window); });
}

template <MarkTool tool>
void fill_menu(ui_component::menu::PopupMenu& menu, const tool::ToolContext& context) {
  if (auto layer = layer_of(context))
    layer.update([&](MarkLayer& it) { it.fill_choices(tool, menu); });
}

template <MarkTool tool>
tool::ToolType type() {
  const ToolLook& look = look_of(tool);
  tool::ToolType it{.title = look.name,
                    .description = look.hint,
                    .icon = look.icon,
                    .needs = engine::Right::Comment,
                    .run = run<tool>};
  if constexpr (tool == MarkTool::Check || tool == MarkTool::Stamp || tool == MarkTool::Signature)
    it.fill_menu = fill_menu<tool>;
  // Asked anew at each call, so a signature saved after start-up counts, too.
  if constexpr (tool == MarkTool::Signature)
    it.has_menu = [] { return signature::load_saved_signature().has_value(); };
  return it;
}

}  // namespace

// A const at namespace scope would be visible in this file only; the extern declaration before it
// gives it external linkage, also where no header declares it.
#define KELVO_MARK_TOOL(constant, Kind) \
  extern const tool::ToolType constant; \
  const tool::ToolType constant = type<MarkTool::Kind>();
KELVO_MARK_TOOL(highlight, Highlight)
KELVO_MARK_TOOL(underline, Underline)
KELVO_MARK_TOOL(strike_out, StrikeOut)
KELVO_MARK_TOOL(text, Text)
KELVO_MARK_TOOL(note, Note)
KELVO_MARK_TOOL(write_signature, Signature)
KELVO_MARK_TOOL(insert_picture, Picture)
KELVO_MARK_TOOL(draw, Draw)
KELVO_MARK_TOOL(rectangle, Rectangle)
KELVO_MARK_TOOL(ellipse, Ellipse)
KELVO_MARK_TOOL(line, Line)
KELVO_MARK_TOOL(arrow, Arrow)
KELVO_MARK_TOOL(stamp, Stamp)
KELVO_MARK_TOOL(check, Check)
#undef KELVO_MARK_TOOL

namespace {

template <content::marks::Check::Style style>
tool::ToolType sign(foundation::TextKey name, const char* icon) {
  // Starts as a copy of the Check tool, so description, right and menu stay the same.
  tool::ToolType it = type<MarkTool::Check>();
  it.title = name;
  it.icon = SharedString(std::string_view(icon));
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
