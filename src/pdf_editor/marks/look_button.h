#pragma once

#include "ui_component/menu/dropdown_menu.h"

namespace pdf_editor::marks {

/// The trigger of a menu of looks, still without a face.
framework::Container look_trigger(const ui_component::menu::DropdownMenu::Trigger& trigger,
                                  framework::ElementId id, SharedString name);

/// One that shows what is chosen now, with a small arrow.
std::function<framework::Element(const ui_component::menu::DropdownMenu::Trigger&)> look_button(
    framework::ElementId id, SharedString name, std::function<framework::Element()> face);

}  // namespace pdf_editor::marks
