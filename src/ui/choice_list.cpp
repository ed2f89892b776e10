/*
 * Draws a drop-down list as a button that shows the chosen text and a menu with one item per
 * option. The list keeps no state of its own: the owner passes the selected index in and hears of
 * a new one through on_choose, so the button changes only when the owner renders again.
 */
#include "ui/choice_list.h"

#include "framework/elements.h"
#include "ui/palette.h"
#include "ui_component/control.h"
#include "ui_component/menu/dropdown_menu.h"
#include "ui_component/theme/theme.h"

namespace ui::widgets {

using namespace framework;
using ui_component::menu::DropdownMenu;
using ui_component::menu::PopupMenu;

Element ChoiceList::render(Window&) const {
  // Both lambdas copy the whole ChoiceList, so they may run after this value is gone.
  auto trigger = [*this](const DropdownMenu::Trigger& it) -> Element {
    const Palette& colors = palette();
    const auto& theme = ui_component::theme::Theme::global();
    // A selected index must lie within options, as it is not checked here. With none the button is
    // empty but keeps its width.
    SharedString shown = selected ? options[*selected] : SharedString();
    Hsla raised = colors.control_raised;
    auto button = row()
                      .id(id)
                      .no_shrink()
                      .height(28)
                      .min_width(width)
                      .padding_left(9)
                      .padding_right(7)
                      .gap(7)
                      .radius(6)
                      .border(1)
                      .border_color(colors.control_line)
                      .background(raised)
                      .role(Role::Button)
                      .label(name)
                      .value_text(shown)
                      .disabled(disabled);
    // A disabled button gets neither focus nor a click handler, so nothing here opens the menu.
    if (disabled)
      button.text_color(colors.text_disabled);
    else
      button.hover(style().background(blend(raised, theme.hover())))
          .pressed(style().background(blend(raised, theme.pressed())))
          .focusable()
          .focused(style().shadow(ui_component::focus_ring()))
          .expanded(it.is_open)
          .on_click(it.on_click);
    return button.child(div().flex().basis(automatic()).no_wrap().child(shown))
        .child(svg("icons/chevron-down.svg").size(14).no_shrink().text_color(colors.text_muted));
  };
  auto fill = [*this](PopupMenu& menu, Window&) {
    menu.min_width(width).choices();
    // An empty selected equals no index, so then no item is checked.
    for (size_t i = 0; i < options.size(); ++i)
      menu.item({.label = options[i],
                 .on_choose = [change = on_choose, i](Window& window) { change(i, window); },
                 .checked = i == selected});
  };
  return DropdownMenu{.id = id.child("list"),
                      .trigger = trigger,
                      .menu = fill,
                      .placement = {.align = ui_base::popup::OverlayAlign::End, .gap = 4}};
}

}  // namespace ui::widgets
