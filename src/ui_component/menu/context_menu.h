#pragma once

#include "framework/container.h"
#include "ui_component/menu/popup_menu.h"

namespace ui_component::menu {

/// Gives `area` a menu for right clicks, long touches and the menu key. Areas may lie inside one
/// another: one whose menu has nothing to show leaves it to the area around it.
///   with_context_menu(row().id(...).child(...), [](PopupMenu& menu, Window&) { menu.item(...); })
framework::Container with_context_menu(framework::Container area, FillMenu fill);

/// Opens a menu at a point of the window. False if there is nothing to show.
bool open_context_menu(framework::Point at, const FillMenu& fill, framework::Window& window);

}  // namespace ui_component::menu
