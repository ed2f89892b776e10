#pragma once

#include <QPainterPath>
#include <memory>

#include "framework/drawing/pixels.h"
#include "framework/image.h"
#include "framework/path.h"

class QSvgRenderer;

namespace framework {

class PathShape {
 public:
  QPainterPath path;  ///< of the area to fill
  Bounds bounds;
  bool looks_like(const PathShape& other) const {
    return bounds == other.bounds && path == other.path;
  }
};

QPainterPath rounded_path(const Bounds& bounds, const Corners<float>& radii);

/// The coverage of an icon, rasterised for each size once.
class IconShape {
 public:
  explicit IconShape(std::unique_ptr<QSvgRenderer> svg);
  ~IconShape();
  /// Stretched into a mask of this size; the icon keeps its proportions.
  std::shared_ptr<const Mask> mask(int width, int height, float rotation) const;

 private:
  struct Sized {
    int width, height;
    float rotation;
    std::shared_ptr<const Mask> mask;
  };
  std::unique_ptr<QSvgRenderer> svg_;
  mutable std::vector<Sized> masks_;  ///< the last ones used, the newest at the end
};

}  // namespace framework
