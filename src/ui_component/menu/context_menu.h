#pragma once

#include <memory>

#include "framework/container.h"
#include "ui_component/menu/popup_menu.h"

namespace ui_component::menu {

/// Gives `area` a menu for right clicks, long touches and the menu key. Areas may lie inside one
/// another: one whose menu has nothing to show leaves it to the area around it.
///   with_context_menu(row().id(...).child(...), [](PopupMenu& menu, Window&) { menu.item(...); })
/// The menu key opens it at the area's lower left corner, or where `by_key` says.
framework::Container with_context_menu(framework::Container area, FillMenu fill,
                                       std::function<framework::Point()> by_key = {});

/// Menus for the rows of a list that has the focus in their place: the menu key opens that of the
/// selected row.
///   row:   menus_.row(row().id(...).child(...), is_selected, fill)
///   list:  menus_.list(column().track_focus(focus_), fill)
class RowMenus {
 public:
  framework::Container row(framework::Container row, bool is_selected, FillMenu fill) const;
  framework::Container list(framework::Container list, FillMenu fill) const;

 private:
  std::shared_ptr<framework::Bounds> selected_ = std::make_shared<framework::Bounds>();
};

/// Opens a menu at a point of the window. False if there is nothing to show.
bool open_context_menu(framework::Point at, const FillMenu& fill, framework::Window& window);

}  // namespace ui_component::menu
