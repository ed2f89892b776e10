#pragma once

#include <optional>
#include <vector>

#include "framework/element.h"
#include "framework/window.h"
#include "ui_component/handler.h"

namespace shell::settings {

/// One setting: its name, a line about it where one is needed, and its control. Without a name the
/// control has the row for itself.
struct Row {
  SharedString label;
  SharedString help = {};
  framework::Element control;
  std::optional<SharedString> card = {};  ///< begins a card of its own, under this heading if any
  bool is_heading = false;                ///< the name stands for the rows below it
};

Row switch_row(framework::ElementId id, SharedString label, SharedString help, bool on,
               ui_component::Handler<bool, framework::Window&> on_change);
Row button_row(framework::ElementId id, SharedString label, SharedString help, SharedString button,
               ui_component::Handler<framework::Window&> on_click);

/// A page that the application adds to the window.
struct Page {
  SharedString key;
  SharedString icon;
  SharedString title;
  SharedString about = {};  ///< a paragraph under the title
};

}  // namespace shell::settings
