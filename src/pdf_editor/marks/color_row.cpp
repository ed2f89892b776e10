#include "pdf_editor/marks/color_row.h"

#include "framework/elements.h"
#include "ui/color/custom_color.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/control.h"

namespace pdf_editor::marks {

using namespace framework;

Container swatch(Rgb color, bool selected) {
  const auto& colors = ui::palette();
  return row()
      .no_shrink()
      .size(22)
      .center()
      .pill()
      .border(2)
      .border_color(selected ? colors.primary : transparent())
      .child(div()
                 .size(14)
                 .pill()
                 .background(color.fill())
                 .shadow({{.spread = 1, .color = colors.is_dark ? white(0.28f) : black(0.1f)}}));
}

Element ColorRow::render(Window&) const {
  auto all = row().no_shrink().gap(1).role(Role::Group).label(tr("mark.color"));
  auto add = [&](ElementId id, Rgb color) {
    auto spot = swatch(color, enabled && current == color)
                    .id(std::move(id))
                    .role(Role::RadioButton)
                    .label(color_name(color))
                    .selected(current == color);
    if (enabled)
      spot.focusable()
          .focused(style().shadow(ui_component::focus_ring()))
          .cursor(Cursor::PointingHand)
          .tooltip(ui::Tip{color_name(color)})
          .on_click([choose = on_choose, color] { choose(color); });
    else
      spot.opacity(0.35f).disabled();
    all.child(spot);
  };
  for (size_t i = 0; i < palette.size(); ++i)
    add({SharedString(fmt::format("{}-swatch", name)), i}, palette[i].color);
  const std::vector<Rgb> recent = recent_own_colors();
  for (size_t i = 0; i < recent.size(); ++i)
    add({SharedString(fmt::format("{}-recent", name)), i}, recent[i]);
  return all.child(
      ui::color::CustomColor{.id = SharedString(fmt::format("{}-custom-color", name)),
                             .first = current,
                             .enabled = enabled,
                             .open_request = opens_picker,
                             .on_change = [choose = on_choose](Rgb it) { choose(it); }});
}

void add_colors(ui_component::menu::PopupMenu& menu, std::optional<Rgb> current,
                const ChooseColor& choose, std::function<void(Window&)> any) {
  auto add = [&](Rgb color) {
    menu.item({.label = color_name(color),
               .on_choose = choose(color),
               .content = [color, is_now = current == color](Window&) -> Element {
                 return row().gap(8).child(swatch(color, is_now)).child(color_name(color));
               }});
  };
  for (const NamedColor& it : palette) add(it.color);
  for (Rgb it : recent_own_colors()) add(it);
  if (!any) return;
  menu.item(
      {.label = tr("color.custom"), .on_choose = std::move(any), .content = [](Window&) -> Element {
         return row().gap(8).child(ui::color::Trigger{.id = "any"}).child(tr("color.custom"));
       }});
}

}  // namespace pdf_editor::marks
