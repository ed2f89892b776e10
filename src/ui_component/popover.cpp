/*
 * Gives floating content its common look. `surface` styles whatever container it is handed, and
 * `Popover::render` wraps its content in one and leaves trigger, placement and opening to the
 * popover of ui_base.
 */
#include "ui_component/popover.h"

#include "ui_component/theme/theme.h"

namespace ui_component::popover {

using namespace framework;

Container surface(Container content) {
  const auto& theme = theme::Theme::global();
  return content.radius(theme.menu_radius())
      .background(theme.colors.popover_background)
      .text_color(theme.colors.popover_foreground)
      .shadow(theme.popover_shadow());
}

Element Popover::render(Window&) {
  // Holds copies instead of `this`, as it may be called after this struct is gone. `content` is
  // moved out, so a Popover renders only once.
  auto panel = [fill = std::move(content), padding = padding, label = label](
                   State& state, Window& window) -> Element {
    return surface(div().padding(padding).child(fill(state, window)))
        .role(Role::Dialog)
        .label(label);
  };
  return ui_base::popover::Popover{.id = id,
                                   .trigger = std::move(trigger),
                                   .content = panel,
                                   .placement = placement,
                                   .open = open,
                                   .on_open_change = std::move(on_open_change)};
}

}  // namespace ui_component::popover
