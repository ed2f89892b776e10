#pragma once

#include <optional>

#include "framework/element.h"
#include "ui_component/handler.h"

namespace shell {

/// A page in the list beside the content: of the start screen and of the settings.
struct NavigationEntry {
  framework::ElementId id;
  SharedString icon;
  SharedString label;
  bool selected = false;
  bool icon_only = false;     ///< where there is little room
  bool opens_window = false;  ///< a command rather than a page
  ui_component::Handler<framework::Window&> on_choose = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace shell
