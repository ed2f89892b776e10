#pragma once

#include "pdf_engine/engine/page_lookup.h"

namespace pdf_editor::exports {

struct Point {
  float x, y;
};

inline Point shown(const engine::PageTransform& t, double x, double y) {
  return {static_cast<float>(t.a * x + t.c * y + t.e), static_cast<float>(t.b * x + t.d * y + t.f)};
}

/// Points of a page as it is shown, when it is turned until text of one direction is upright.
struct Frame {
  int turn = 0;  ///< of the text, clockwise
  float width = 0, height = 0;

  Point operator()(Point p) const {
    switch (turn) {
      case 1:
        return {p.y, width - p.x};
      case 2:
        return {width - p.x, height - p.y};
      case 3:
        return {height - p.y, p.x};
      default:
        return p;
    }
  }
};

}  // namespace pdf_editor::exports
