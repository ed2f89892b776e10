#include "ui_component/menu/dropdown_menu.h"

#include "ui_component/root.h"

namespace ui_component::menu {

using namespace framework;
using ui_base::popover::Popover;
using ui_base::popover::PopoverState;

/// Messages must not cover its entries: they come when they like. A dialog closes it.
constexpr int above_messages = root::WindowState::kAboveContent + 1;

Element DropdownMenu::render(Window&) {
  auto content = [fill = menu, key = id.child("menu")](PopoverState& popover,
                                                       Window& window) -> Element {
    // Kept for as long as it is shown: the next opening fills another one.
    return window.with_state<Entity<PopupMenu>>(key, [&](Entity<PopupMenu>& menu) {
      if (!menu) {
        menu = PopupMenu::make(fill, popover.restore_focus(), window, popover.focus());
        if (window.last_input_was_keyboard()) menu.update([](PopupMenu& it) { it.select_start(); });
        popover.follow(menu);
      }
      return Element(menu);
    });
  };
  return Popover{.id = id,
                 .trigger = std::move(trigger),
                 .content = content,
                 .placement = placement,
                 .priority = above_messages,
                 .close_on_outside_press = false,
                 .content_tracks_focus = true,
                 .open = open,
                 .on_open_change = std::move(on_open_change),
                 .style = std::move(style)};
}

}  // namespace ui_component::menu
