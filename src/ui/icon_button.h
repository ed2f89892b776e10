#pragma once

#include <optional>

#include "framework/container.h"
#include "ui/tip.h"
#include "ui_component/handler.h"

namespace ui::widgets {

/// A square button that is only an icon: toolbars, panels, bars.
///   IconButton{.id = "print", .icon = "icons/printer.svg", .tip = Tip{tr("menu.print")},
///              .action = pdf::Print{}}
struct IconButton {
  framework::ElementId id;
  SharedString icon;
  std::optional<Tip> tip = {};  ///< its title is also the button's name for screen readers
  bool selected = false;        ///< a switch that is on
  bool is_toggle = false;       ///< told to screen readers as on or off
  bool disabled = false;
  bool is_round = false;
  float width = 28, height = 28;
  framework::FocusHandle focus = {};  ///< kept by id when there is none
  framework::AnyAction action = {};   ///< sent by a click when there is no `on_click`
  ui_component::Handler<const framework::ClickEvent&, framework::Window&> on_click = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui::widgets
