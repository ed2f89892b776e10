#pragma once

#include "ui_base/popover.h"

namespace ui_component::popover {

/// The look of everything that floats: `surface(column()...)`.
framework::Container surface(framework::Container content);

/// A popover on the kit's surface, see ui_base/popover.h:
///   Popover{.id = "colour", .trigger = ..., .content = [](auto&, Window&) { return colours(); }}
struct Popover {
  using Trigger = ui_base::popover::Trigger;
  using State = ui_base::popover::PopoverState;

  framework::ElementId id;
  std::function<framework::Element(const Trigger&)> trigger;
  std::function<framework::Element(State&, framework::Window&)> content;
  ui_base::popup::Placement placement = {.gap = 4};
  float padding = 12;
  SharedString label = {};        ///< for screen readers
  std::optional<bool> open = {};  ///< the owner decides, in every frame
  std::function<void(bool open, framework::Window&)> on_open_change = {};

  framework::Element render(framework::Window& window);
};

}  // namespace ui_component::popover
