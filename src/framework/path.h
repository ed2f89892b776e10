#pragma once

#include <memory>

#include "framework/geometry.h"

namespace framework {

class PathShape;

/// Builds the outline of a shape; coordinates count from where it is painted.
class PathBuilder {
 public:
  static PathBuilder fill();
  struct Stroke {
    float width = 1;
    float miter_limit = 4;
    bool round = false;  ///< round joins and ends
    float dash = 0, gap = 0;
  };
  static PathBuilder stroke(Stroke stroke);
  ~PathBuilder();
  PathBuilder(PathBuilder&&) noexcept;

  PathBuilder& move_to(Point to);
  PathBuilder& line_to(Point to);
  PathBuilder& quad_to(Point control, Point to);
  PathBuilder& cubic_to(Point control1, Point control2, Point to);
  PathBuilder& close();
  PathBuilder& add_rect(const Bounds& bounds, float radius = 0);
  PathBuilder& add_ellipse(const Bounds& bounds);

  /// None if the path is empty or its numbers are not finite.
  std::shared_ptr<const PathShape> build() &&;

 private:
  struct Data;
  explicit PathBuilder(std::unique_ptr<Data> data);
  std::unique_ptr<Data> data_;
};

}  // namespace framework
