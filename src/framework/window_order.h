#pragma once

#include "framework/window.h"

namespace framework {

class PlatformWindow;

/// Keeps a window in front of another one, with which it is minimised. Belongs into the `build` of
/// `open_window`: window managers look once, when a window appears.
void keep_above(Window& window, WindowHandle other);

/// What the window of a platform that can do so is, too.
class OrderedWindow {
 public:
  virtual ~OrderedWindow() = default;
  virtual void stay_above(PlatformWindow& other) = 0;
};

}  // namespace framework
