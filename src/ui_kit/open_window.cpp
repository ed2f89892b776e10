/*
 * Builds the content while the window is being opened and wraps it in the window's root, but hands
 * the caller the content itself.
 */
#include "ui_kit/open_window.h"

namespace ui_kit {

framework::Entity<framework::View> open_window(
    framework::WindowOptions options,
    std::function<framework::Entity<framework::View>(framework::Window&)> build) {
  framework::Entity<framework::View> content;
  auto window = app().open_window(std::move(options), [&](framework::Window& window) {
    content = build(window);
    return framework::make_entity<ui_base::root::Root>(content, window);
  });
  // The content may already be built when opening fails, so the window decides.
  return window ? content : framework::Entity<framework::View>();
}

}  // namespace ui_kit
