#include "shell/navigation.h"

#include "framework/elements.h"
#include "framework/window.h"
#include "ui/fit_label.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/control.h"
#include "ui_component/theme/theme.h"

namespace shell {

using namespace framework;

Element NavigationEntry::render(Window&) const {
  const ui::Palette& colors = ui::palette();
  const auto& theme = ui_component::theme::Theme::global();
  auto entry =
      row()
          .id(id)
          .no_shrink()
          .height(32)
          .padding_x(10)
          .gap(10)
          .radius(6)
          .font_weight(500)
          .focusable()
          .focused(style().shadow(ui_component::focus_ring()))
          .role(opens_window ? Role::Button : Role::Tab)
          .label(label)
          .on_click([choose = on_choose](const ClickEvent&, Window& window) { choose(window); });
  if (selected)
    entry.background(colors.selected_row);
  else
    entry.hover(style().background(theme.hover())).pressed(style().background(theme.pressed()));
  if (!opens_window) entry.selected(selected);
  entry.child(svg(icon).size(16).no_shrink().text_color(selected ? colors.primary_text
                                                                 : colors.text_secondary));
  if (icon_only) return entry.padding_x(8).tooltip(ui::Tip{label});
  entry.child(ui::fit::FitLabel{.id = "name", .text = label, .style = style().flex()});
  if (!count) return entry;
  return entry.child(row()
                         .center()
                         .no_shrink()
                         .height(20)
                         .min_width(20)
                         .padding_x(6)
                         .pill()
                         .background(theme.hover())
                         .text(11, 14)
                         .text_color(colors.text_secondary)
                         .child(std::to_string(*count)));
}

}  // namespace shell
