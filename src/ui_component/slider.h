#pragma once

#include <functional>

#include "framework/geometry.h"
#include "ui_base/slider.h"
#include "ui_component/control.h"

namespace ui_component::slider {

using ui_base::slider::SliderEvent;
using ui_base::slider::SliderOptions;
using ui_base::slider::SliderState;
using ui_base::slider::SliderValue;

/// A bar with a knob, or with two for a range, as long as its parent lets it be.
///   Slider{.state = size_, .name = tr("marks.size")}
struct Slider {
  framework::Entity<SliderState> state;
  SharedString name = {};                              ///< for screen readers
  std::function<SharedString(float)> value_text = {};  ///< the same: "40 %"
  framework::Axis axis = framework::Axis::Horizontal;
  bool disabled = false;
  bool fill_to_end = false;  ///< fills the bar behind the knob instead of before it

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui_component::slider
