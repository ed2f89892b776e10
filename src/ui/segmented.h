#pragma once

#include <optional>
#include <vector>

#include "ui/tip.h"
#include "ui_component/handler.h"

namespace ui::components::segmented {

struct SegmentOption {
  SharedString label;
  SharedString icon = {};
  std::optional<Tip> tooltip = {};
};

/// A few choices, one of them taken. Arrow keys, Home and End choose too.
struct SegmentedControl {
  framework::ElementId id;
  std::vector<SegmentOption> options;
  size_t selected = 0;
  bool compact = false;
  bool full_width = false;
  bool wrap = false;
  bool stacked = false;    ///< one below the other, where the labels are too long for a line
  SharedString name = {};  ///< for screen readers
  ui_component::Handler<size_t, framework::Window&> on_change = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui::components::segmented
