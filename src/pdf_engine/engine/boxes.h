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

/// Moved to lie on the page, at its top left corner if it is too large.
template <class Size>
Rect kept_on_page(Rect box, const Size& page) {
  box.x = std::max(std::min(box.x, page.width - box.width), 0.f);
  box.y = std::max(std::min(box.y, page.height - box.height), 0.f);
  return box;
}

/// Where a place of the page, as it was shown before, lies now that it may have been turned or
/// cropped.
inline Rect moved_with_page(const Rect& area, const PageEntry& before, const PageEntry& now) {
  struct Point {
    float x, y;
  };
  const auto opened = [&](Point at) -> Point {
    switch (before.turns) {
      case 1:
        at = {at.y, before.width - at.x};
        break;
      case 2:
        at = {before.width - at.x, before.height - at.y};
        break;
      case 3:
        at = {before.height - at.y, at.x};
        break;
    }
    return {at.x + before.left, at.y + before.top};
  };
  const auto shown = [&](Point at) -> Point {
    at = {at.x - now.left, at.y - now.top};
    switch (now.turns) {
      case 1:
        return {now.width - at.y, at.x};
      case 2:
        return {now.width - at.x, now.height - at.y};
      case 3:
        return {at.y, now.height - at.x};
      default:
        return at;
    }
  };
  return box_between(shown(opened({area.x, area.y})),
                     shown(opened({area.x + area.width, area.y + area.height})));
}

}  // namespace pdf_editor::engine
