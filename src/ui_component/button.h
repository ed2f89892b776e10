#pragma once

#include <functional>

#include "framework/container.h"
#include "framework/window.h"
#include "ui_component/control.h"
#include "ui_component/handler.h"

namespace ui_component::button {

enum class Variant : uint8_t { Primary, Secondary, Ghost, Danger };
enum class Size : uint8_t { Small, Medium, Large };

/// A push button:
///   Button{.id = "save", .label = tr("menu.save"), .variant = Variant::Primary,
///          .on_click = listener([this] { save(); })}
/// Without a label, `name` tells screen readers what it does.
struct Button {
  framework::ElementId id;
  SharedString label;
  SharedString icon = {};          ///< an asset, before the label
  framework::Element suffix = {};  ///< after the label: the keys that do the same
  Variant variant = Variant::Secondary;
  Size size = Size::Medium;
  bool disabled = false;
  bool full_width = false;
  SharedString name = {};
  std::function<framework::Element(framework::Window&)> tooltip = {};
  framework::FocusHandle focus = {};  ///< kept by id when there is none
  Handler<const framework::ClickEvent&, framework::Window&> on_click = {};

  framework::Element render(framework::Window& window) const;
};

using ui_component::focus_ring;

}  // namespace ui_component::button
