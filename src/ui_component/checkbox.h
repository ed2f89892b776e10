#pragma once

#include <functional>
#include <vector>

#include "ui_component/control.h"
#include "ui_component/handler.h"

namespace ui_component::checkbox {

enum class CheckboxState : uint8_t { Unchecked, Checked, Indeterminate };

/// A box to tick, with what it means beside it. A click on a box in between ticks it.
///   Checkbox{.id = "cover", .state = checked(skips_cover_), .label = tr("numbers.skip_cover"),
///            .on_change = listener([this](bool on) { skip_cover(on); })}
struct Checkbox {
  framework::ElementId id;
  CheckboxState state = CheckboxState::Unchecked;
  SharedString label = {};
  std::vector<framework::Element> children = {};  ///< below the label
  SharedString name = {};                         ///< for screen readers, without a label
  ControlSize size = ControlSize::Medium;
  bool disabled = false;
  std::function<framework::Element(framework::Window&)> tooltip = {};
  Handler<bool, framework::Window&> on_change = {};

  framework::Element render(framework::Window& window) const;
};

inline CheckboxState checked(bool value) {
  return value ? CheckboxState::Checked : CheckboxState::Unchecked;
}

}  // namespace ui_component::checkbox
