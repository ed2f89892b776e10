#pragma once

#include <memory>

#include "framework/window.h"

namespace framework {

/// Keys and presses in a window wait while one lives, and come in their order afterwards. Who types
/// right after a click means what the click opens, however long that takes.
class HeldInput {
 public:
  HeldInput() = default;
  explicit HeldInput(Window& window);
  /// Nothing has opened: the keys that wait, up to the next press, are for nobody.
  void drop_keys() const;

 private:
  std::shared_ptr<const WindowId> hold_;
};

/// Something came up that nobody knew of who pressed what waits. Nothing is held any longer.
void drop_held_input(Window& window);

}  // namespace framework
