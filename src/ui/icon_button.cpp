/*
 * Draws a button that is just an icon and, unless it is disabled, answers a click with its own
 * handler or else by dispatching its action.
 */
#include "ui/icon_button.h"

#include "framework/elements.h"
#include "framework/window.h"
#include "ui/palette.h"
#include "ui_component/control.h"
#include "ui_component/theme/theme.h"

namespace ui::widgets {

using namespace framework;

Element IconButton::render(Window&) const {
  const auto& theme = ui_component::theme::Theme::global();
  Hsla color = selected ? theme.colors.foreground : palette().text_secondary;
  auto box = ui_component::control(row().id(id), focus, disabled)
                 .no_shrink()
                 .size(width, height)
                 .center()
                 .radius(is_round ? height / 2 : 6)
                 .text_color(disabled ? color.faded(0.45f) : color)
                 .role(Role::Button)
                 .child(svg(icon).size(16));
  if (selected) box.background(theme.pressed());
  // A selected button counts as a switch even without `is_toggle`; one with neither gets no on or
  // off state at all.
  if (selected || is_toggle) box.toggled(selected ? Toggled::On : Toggled::Off);
  if (tip) {
    Tip card = *tip;
    // An action set in the tip itself wins. The change is made to a copy, as `render` must leave
    // the button as it is.
    if (!card.action) card.action = action;
    box.label(card.title).tooltip(std::move(card));
  }
  box.focused(style().shadow(ui_component::focus_ring()));
  // The handlers for hover, press and click are added below, so a disabled button has none of them
  // from here.
  if (disabled) return box;
  return box.hover(style().background(selected ? theme.pressed() : theme.hover()))
      .pressed(style().background(theme.pressed()))
      // The command acts on what has the focus, so a press must leave it there.
      .on_press([](const PressEvent&, Window& window) { window.prevent_default(); })
      .on_click([on_click = on_click, action = action, is_switch = selected || is_toggle](
                    const ClickEvent& event, Window& window) {
        // Who double-clicks everything means it once.
        if (is_switch && event.click_count > 1) return;
        // `on_click` replaces the action: with both set, the action still serves the tip but is
        // not dispatched.
        if (on_click)
          on_click(event, window);
        else if (action)
          window.dispatch(action);
      });
}

}  // namespace ui::widgets
