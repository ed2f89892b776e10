#pragma once

#include "framework/window.h"

namespace ui_component::window_border {

/// The frame around a window's whole content. The program draws its own: a line, round corners and
/// bands at the edges that resize the window.
struct WindowBorder {
  framework::Element content;
  float edge_half_width = 4;  ///< half the thickness of the resize bands
  framework::Element render(framework::Window& window);
};

}  // namespace ui_component::window_border
