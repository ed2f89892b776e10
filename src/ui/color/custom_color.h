#pragma once

#include "ui/color/color_picker.h"

namespace ui::color {

/// A round swatch; one without a colour has all of them. It reacts to nothing by itself.
struct Trigger {
  framework::ElementId id;
  std::optional<Rgb> color = {};
  bool selected = false;
  bool enabled = true;

  framework::Element render(framework::Window& window) const;
};

/// The last swatch of a row of colours: it opens the picker, for any colour.
///   CustomColor{.id = "any", .color = own_, .on_change = listener([this](Rgb it) { use(it); })}
struct CustomColor {
  framework::ElementId id;
  std::optional<Rgb> color = {};
  std::optional<Rgb> first = {};  ///< what the picker shows first; else `color`
  bool enabled = true;
  bool selected = false;
  /// Opens it now, if it is closed.
  bool open_request = false;
  OnColor on_change = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui::color
