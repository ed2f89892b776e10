/*
 * Colours, focus and press handling that the controls share; the colours are worked out from the
 * global theme at each call.
 */
#include "ui_component/control.h"

#include "framework/window.h"
#include "ui_component/theme/theme.h"

namespace ui_component {

using namespace framework;
using theme::Theme;

std::vector<BoxShadow> focus_ring() {
  const auto& colors = Theme::global().colors;
  // The upper shadow covers the inner 2 pixels with the background colour, so the ring shows only
  // from 2 to 4 pixels outside the control.
  return {{.spread = 2, .color = colors.background.color}, {.spread = 4, .color = colors.ring}};
}

Hsla control_line() {
  const auto& theme = Theme::global();
  return blend(theme.colors.background.color,
               theme.colors.foreground.with_alpha(theme.is_dark() ? 0.4f : 0.49f));
}

Hsla dimmed(Hsla color, float opacity) {
  // Mixes with the theme's background instead of returning a translucent colour, so what really
  // lies beneath does not show through.
  return blend(Theme::global().colors.background.color, color.faded(opacity));
}

Fill faded(Fill fill, float factor) {
  fill.color = fill.color.faded(factor);
  // Gradient stops carry their own colours and must fade along with the plain one.
  for (GradientStop& stop : fill.stops) stop.color = stop.color.faded(factor);
  return fill;
}

FocusHandle focus_of(const ElementId& id, Window& window) {
  return window.with_state<FocusHandle>(id, [](FocusHandle& handle) {
    // Created at the first request; later calls with the same id get the same handle.
    if (!handle) handle = FocusHandle::create();
    return handle;
  });
}

bool shows_focus(const FocusHandle& focus, const Window& window) {
  return window.last_input_was_keyboard() && focus.is_focused(window);
}

Container control(Container box, const FocusHandle& focus, bool disabled) {
  box.focusable().disabled(disabled);
  if (focus) box.track_focus(focus);
  if (disabled)
    box.on_press([](const PressEvent&, Window& window) {
      window.stop_propagation();
      window.prevent_default();
    });
  return box;
}

}  // namespace ui_component
