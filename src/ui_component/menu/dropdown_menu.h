#pragma once

#include "ui_base/popover.h"
#include "ui_component/menu/popup_menu.h"

namespace ui_component::menu {

/// A trigger with a menu below it, which is filled anew each time that it opens:
///   DropdownMenu{.id = "more",
///                .trigger = [](const Trigger& it) {
///                  return IconButton{.id = "more", .selected = it.is_open, .on_click =
///                  it.on_click};
///                },
///                .menu = [](PopupMenu& menu, Window&) { menu.item(...); }}
struct DropdownMenu {
  using Trigger = ui_base::popover::Trigger;

  framework::ElementId id;
  std::function<framework::Element(const Trigger&)> trigger;
  FillMenu menu;
  ui_base::popup::Placement placement = {.gap = 4};
  std::optional<bool> open = {};  ///< the owner decides, in every frame
  std::function<void(bool open, framework::Window&)> on_open_change = {};
  framework::Style style = {};  ///< of the box around the trigger

  framework::Element render(framework::Window& window);
};

}  // namespace ui_component::menu
