#pragma once

#include <algorithm>
#include <cmath>

#include "pdf_engine/engine/requests.h"

// Boxes on pages, and places in them: each part of the program has its own points.

namespace pdf_editor::engine {

/// From one corner to the opposite one.
template <class Point>
Rect box_between(const Point& a, const Point& b) {
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(a.x - b.x), std::abs(a.y - b.y)};
}

/// Whether the place lies in the box, or no further from it than `reach`.
template <class Point>
bool holds(const Rect& box, const Point& at, float reach = 0) {
  return at.x >= box.x - reach && at.x <= box.x + box.width + reach && at.y >= box.y - reach &&
         at.y <= box.y + box.height + reach;
}

/// The smallest box around both.
inline Rect united(const Rect& a, const Rect& b) {
  const float x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.x + a.width, b.x + b.width) - x,
          std::max(a.y + a.height, b.y + b.height) - y};
}

}  // namespace pdf_editor::engine
