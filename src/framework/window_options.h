#pragma once

#include <functional>
#include <optional>

#include "foundation/shared_string.h"
#include "framework/geometry.h"

namespace framework {

enum class Appearance { Light, Dark };

struct WindowOptions {
  SharedString title;
  /// Where it stood last time. Without it, `size` is centred on the primary display and cut to it.
  std::optional<Bounds> bounds;
  Size size = {1180, 820};
  Size minimum_size = {300, 200};
  bool maximized = false;
  bool shown = true;
  bool focused = true;
  bool movable = true;
  bool resizable = true;
  bool minimizable = true;
};

}  // namespace framework
