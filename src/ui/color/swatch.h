#pragma once

#include "framework/container.h"
#include "ui/color/rgb.h"

namespace ui::color {

/// The thin line that sets a colour apart from what it lies on.
framework::BoxShadow color_edge();

/// A round spot of colour. A ring tells that it is the chosen one.
framework::Container swatch(Rgb color, bool is_chosen);

/// One of several to choose from, for a row with a gap of 2:
///   color_choice({"mark-color", i}, color, name, color == current).on_click(...)
framework::Container color_choice(framework::ElementId id, Rgb color, SharedString name,
                                  bool is_chosen);

}  // namespace ui::color
