#include "pdf_editor/marks/look_button.h"

#include "framework/elements.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/control.h"

namespace pdf_editor::marks {

using namespace framework;
using ui_component::menu::DropdownMenu;

std::function<Element(const DropdownMenu::Trigger&)> look_button(ElementId id, SharedString name,
                                                                 std::function<Element()> face) {
  return [=](const DropdownMenu::Trigger& it) -> Element {
    auto button =
        row()
            .id(id)
            .no_shrink()
            .height(28)
            .padding_x(6)
            .gap(3)
            .radius(6)
            .focusable()
            .focused(style().shadow(ui_component::focus_ring()))
            .role(Role::Button)
            .label(name)
            .expanded(it.is_open)
            .tooltip(ui::Tip{name})
            .hover(style().background(ui::palette().control_hover_background))
            .child(face())
            .child(svg("icons/chevron-down.svg").size(12).text_color(ui::palette().text_muted))
            .on_click(it.on_click);
    if (it.is_open) button.background(ui::palette().control_background);
    return button;
  };
}

}  // namespace pdf_editor::marks
