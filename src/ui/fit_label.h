#pragma once

#include <optional>

#include "framework/element.h"
#include "framework/style.h"

namespace ui::fit {

/// One line of text that shortens itself to its room; then the whole text is its tooltip. Below
/// `collapse_below` it disappears, so that a button shrinks to its icon.
struct FitLabel {
  framework::ElementId id;
  SharedString text;
  std::optional<float> collapse_below = {};
  framework::StyleBuilder style = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui::fit
