#pragma once

#include <vector>

#include "framework/drawing/pixels.h"

namespace framework {

/// A few rectangles around everything added. They never overlap, so threads may paint them at once.
class DamageRects {
 public:
  void add(PixelRect rect);
  const std::vector<PixelRect>& all() const { return rects_; }

 private:
  std::vector<PixelRect> rects_;
};

}  // namespace framework
