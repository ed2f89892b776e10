/*
 * Builds the button that opens a dropdown menu: look_trigger() makes the shell with focus ring,
 * role, tooltip and click, and look_button() returns a function that adds the face, the arrow and
 * the fill of the open state.
 */
#include "pdf_editor/marks/look_button.h"

#include "framework/elements.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/control.h"

namespace pdf_editor::marks {

using namespace framework;
using ui_component::menu::DropdownMenu;

Container look_trigger(const DropdownMenu::Trigger& trigger, ElementId id, SharedString name) {
  return row()
      .id(std::move(id))
      .no_shrink()
      .radius(6)
      .focusable()
      .focused(style().shadow(ui_component::focus_ring()))
      .role(Role::Button)
      .label(name)
      .expanded(trigger.is_open)
      .tooltip(ui::Tip{name})
      .on_click(trigger.on_click);
}

std::function<Element(const DropdownMenu::Trigger&)> look_button(ElementId id, SharedString name,
                                                                 std::function<Element()> face) {
  // Captures by copy, since the returned function outlives this call; face() runs anew on each
  // call.
  return [=](const DropdownMenu::Trigger& it) -> Element {
    auto button =
        look_trigger(it, id, name)
            .height(28)
            .padding_x(6)
            .gap(3)
            .hover(style().background(ui::palette().control_hover_background))
            .child(face())
            .child(svg("icons/chevron-down.svg").size(12).text_color(ui::palette().text_muted));
    // The hover colour alone would go once the pointer moves into the open menu.
    if (it.is_open) button.background(ui::palette().control_background);
    return button;
  };
}

}  // namespace pdf_editor::marks
