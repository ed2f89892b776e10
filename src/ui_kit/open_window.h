#pragma once

#include <functional>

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

}  // namespace ui_kit
