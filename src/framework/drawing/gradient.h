#pragma once

#include <array>

#include "framework/drawing/box_masks.h"
#include "framework/drawing/pixels.h"

namespace framework {

/// A linear gradient laid over a box of device pixels.
struct Gradient {
  Gradient(const Fill& fill, const Bounds& box, float opacity);

  Point start, end;  ///< where the line of the two stops begins and ends
  std::array<Pixel, 256> colors;

  Pixel at(float position) const {
    return colors[static_cast<size_t>((position > 0 ? std::min(position, 1.f) : 0) * 255 + 0.5f)];
  }
  void blend(const Surface& surface, const PlacedBox& box) const;
};

}  // namespace framework
