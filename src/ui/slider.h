#pragma once

#include <optional>

#include "framework/window.h"
#include "ui/tip.h"
#include "ui_component/handler.h"

namespace ui::components::slider {

enum class TrackStyle : uint8_t { BlueToYellow, GreenToMagenta, Plain };

/// A slider with its name, its value as a field to type into, and a way back to the usual value:
///   Slider{.id = "hue", .label = tr("color.hue"), .unit = "°", .value = 360 * hue_, .max = 360,
///          .on_change = listener([this](double it) { set_hue(it / 360); })}
/// It keeps no value; the owner shows the new one in its next render.
struct Slider {
  framework::ElementId id;
  SharedString label;
  SharedString unit = {};
  std::optional<Tip> tip = {};
  double value = 0;
  double min = 0, max = 100;
  double default_value = 0;
  double step = 1;  ///< 0: any value
  unsigned decimals = 0;
  /// A mark stands at the default value, and the rail is filled from there; else from its start.
  bool marks_default = true;
  TrackStyle track_style = TrackStyle::Plain;
  ui_component::Handler<double, framework::Window&> on_change = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui::components::slider
