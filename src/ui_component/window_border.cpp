/*
 * Wraps a window's content in a clipped background and lays a thin line over it as the last child,
 * which ignores the pointer so that presses are left to what lies below.
 */
#include "ui_component/window_border.h"

#include "ui_component/theme/theme.h"

namespace ui_component::window_border {

framework::Element WindowBorder::render(framework::Window& window) {
  const auto& theme = theme::Theme::global();
  // Decides both the rounding and the line: a maximized window gets radius 0 and returns early
  // without a line.
  bool has_edges = !window.is_maximized();
  auto backdrop = framework::div()
                      .id("window-backdrop")
                      .fill()
                      .relative()
                      .clip()
                      .background(theme.colors.background)
                      .radius(has_edges ? theme.window_radius : 0)
                      .child(content);
  if (!has_edges) return backdrop;
  // Over the content, so that it keeps the whole window to itself.
  return backdrop.child(framework::div()
                            .absolute()
                            .inset(0)
                            .border(1)
                            .border_color(theme.colors.window_border)
                            .radius(theme.window_radius)
                            .ignore_pointer());
}

}  // namespace ui_component::window_border
