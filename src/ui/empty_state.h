#pragma once

#include "ui_component/button.h"

namespace ui::components::empty {

/// What a panel or list shows when it holds nothing, with the obvious next step as a button.
struct EmptyState {
  framework::ElementId id;
  SharedString icon;
  SharedString title;
  SharedString description;
  SharedString action_label = {};
  ui_component::Handler<framework::Window&> action = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui::components::empty
