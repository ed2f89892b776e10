#pragma once

#include <vector>

#include "foundation/time.h"
#include "framework/element.h"

namespace ui_base::toast {

/// A pile of cards that grows upwards, or downwards from an upper edge. Collapsed, the newest one
/// lies in front and older ones peek out above it; expanded, all stand below one another. They
/// travel from one place to the other.
struct ToastStack {
  struct Toast {
    framework::ElementId id;  ///< who it is, from frame to frame
    framework::Element content;
  };
  framework::ElementId id;
  std::vector<Toast> toasts;  ///< the oldest first
  float width = 400;
  bool is_expanded = false;
  size_t most_visible = 3;  ///< collapsed
  float peek = 14;          ///< how far each older one looks out
  float gap = 8;            ///< between cards, expanded
  float narrower = 0.05f;   ///< each older one, as a part of the width
  Duration spring = 400ms;
  bool grows_down = false;

  framework::Element render(framework::Window& window);
};

}  // namespace ui_base::toast
