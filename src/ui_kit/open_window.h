#pragma once

#include <functional>

#include "framework/global.h"
#include "framework/window.h"
#include "ui_base/root.h"

namespace ui_kit {

/// Opens a window of the kit and returns its content, or an empty handle if the system refuses.
/// `build(Window&)` makes the content, before the first frame.
framework::Entity<framework::View> open_window(
    framework::WindowOptions options,
    std::function<framework::Entity<framework::View>(framework::Window&)> build);

template <class V, class F>
framework::Entity<V> open_window(framework::WindowOptions options, F build) {
  return open_window(std::move(options),
                     std::function<framework::Entity<framework::View>(framework::Window&)>(
                         [build = std::move(build)](framework::Window& window) mutable {
                           return framework::Entity<framework::View>(
                               framework::detail::call_with(build, window));
                         }))
      .template as<V>();
}

template <class V>
struct OnlyWindow {
  framework::WindowHandle window;
  framework::WeakEntity<V> content;
};

/// The same for content that has one window at the most: if that is open, it comes to the front.
template <class V, class F>
framework::Entity<V> open_only_window(framework::WindowOptions options, F build) {
  if (const auto* open = framework::find_global<OnlyWindow<V>>();
      open && open->window.update([](framework::Window& it) { it.activate(); }))
    return open->content.upgrade();
  framework::WindowHandle opened;
  const auto content = open_window<V>(std::move(options), [&](framework::Window& window) {
    opened = framework::WindowHandle(window.id());
    return framework::detail::call_with(build, window);
  });
  if (content) framework::set_global(OnlyWindow<V>{opened, content.weak()});
  return content;
}

}  // namespace ui_kit
