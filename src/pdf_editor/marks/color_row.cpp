#include "pdf_editor/marks/color_row.h"

#include "framework/elements.h"
#include "ui/color/custom_color.h"
#include "ui/color/swatch.h"

namespace pdf_editor::marks {

using namespace framework;

Element ColorRow::render(Window&) const {
  auto all = row().no_shrink().gap(1).role(Role::Group).label(tr("mark.color"));
  auto add = [&](ElementId id, Rgb color) {
    if (enabled)
      all.child(ui::color::color_choice(std::move(id), color, color_name(color), current == color)
                    .on_click([choose = on_choose, color] { choose(color); }));
    else
      all.child(swatch(color, false)
                    .id(std::move(id))
                    .role(Role::RadioButton)
                    .label(color_name(color))
                    .opacity(0.35f)
                    .disabled());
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
