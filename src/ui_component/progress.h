#pragma once

#include <optional>

#include "ui_component/control.h"

namespace ui_component::progress {

/// A bar that fills up. Without a value it shows only that work goes on.
struct Progress {
  framework::ElementId id;
  std::optional<float> value = {};  ///< in per cent
  SharedString name = {};           ///< for screen readers
  ControlSize size = ControlSize::Medium;
  std::optional<framework::Hsla> color = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui_component::progress
