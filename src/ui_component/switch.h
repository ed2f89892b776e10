#pragma once

#include <functional>

#include "ui_component/control.h"
#include "ui_component/handler.h"

namespace ui_component::switches {

/// On or off, at once:
///   Switch{.id = "menus", .checked = shows_menus_, .label = tr("settings.menus"),
///          .on_change = listener([this](bool on) { show_menus(on); })}
struct Switch {
  framework::ElementId id;
  bool checked = false;
  SharedString label = {};
  bool label_first = false;
  SharedString name = {};  ///< for screen readers, where the label stands elsewhere
  ControlSize size = ControlSize::Medium;
  bool disabled = false;
  std::optional<framework::Hsla> color = {};  ///< when on, instead of the theme's
  std::function<framework::Element(framework::Window&)> tooltip = {};
  Handler<bool, framework::Window&> on_change = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui_component::switches
