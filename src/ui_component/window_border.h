#pragma once

#include "framework/window.h"

namespace ui_component::window_border {

/// The frame around a window's whole content: its background, and a line at the edges that are not
/// those of the screen. The framework resizes the window where the line is pressed.
struct WindowBorder {
  framework::Element content;
  framework::Element render(framework::Window& window);
};

}  // namespace ui_component::window_border
