#pragma once

#include "framework/container.h"
#include "ui_component/menu/popup_menu.h"

namespace ui_component::menu {

/// Gives `area` a menu for right clicks, long touches and the menu key. Areas may lie inside one
/// another: one whose menu has nothing to show leaves it to the area around it.
///   with_context_menu(row().id(...).child(...), [](PopupMenu& menu, Window&) { menu.item(...); })
/// The menu key opens it at the area's lower left corner, or where `by_key` says.
framework::Container with_context_menu(framework::Container area, FillMenu fill,
                                       std::function<framework::Point()> by_key = {});

/// Opens a menu at a point of the window. False if there is nothing to show.
bool open_context_menu(framework::Point at, const FillMenu& fill, framework::Window& window);

}  // namespace ui_component::menu
