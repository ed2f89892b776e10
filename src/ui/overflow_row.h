#pragma once

#include <vector>

#include "framework/element.h"
#include "ui_base/global_state.h"

namespace ui::components::overflow {

using ui_base::global_state::MenuItem;

struct OverflowItem {
  framework::Element element;
  /// What stands for it in the More menu. Without any, the item is never hidden.
  std::vector<MenuItem> entries = {};
};

/// Items side by side. Those that find no room go into a menu behind a "More" button, and come back
/// as soon as there is room again.
struct OverflowRow {
  framework::ElementId id;
  std::vector<OverflowItem> items;
  float gap = 4;
  float reserved = 0;  ///< of its room, kept free
  bool start_aligned = false;
  /// Always behind the button, below the entries of hidden items.
  std::vector<MenuItem> more = {};

  framework::Element render(framework::Window& window);
};

/// Which items do not fit into `room`, counted from the last (`from_end`) or the first on.
std::vector<bool> hidden_items(const std::vector<float>& widths, const std::vector<bool>& may_hide,
                               float gap, float room, bool from_end, bool has_button);

}  // namespace ui::components::overflow
