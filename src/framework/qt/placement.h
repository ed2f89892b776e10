#pragma once

#include <QRect>

#include "framework/window_options.h"

namespace framework::qt {

QRect to_rect(const Bounds& bounds);
Bounds to_bounds(const QRect& rect);

/// Where a new window stands: as asked if that is on the displays of today, else moved and cut to
/// fit the nearest; without a place of its own in the middle of the primary display.
QRect place_window(const WindowOptions& options);

}  // namespace framework::qt
