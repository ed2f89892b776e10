#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <variant>
#include <vector>

#include "framework/geometry.h"

namespace ui_base::motion {

/// Where a staircase of `Easing::steps` jumps.
enum class StepPosition : uint8_t {
  JumpStart,  ///< the first jump happens at 0
  JumpEnd,    ///< the last jump happens at 1
  JumpNone,   ///< no jump at either end
  JumpBoth,   ///< jumps at both ends
};

/// Maps linear progress to eased progress, both from 0 to 1. Cheap to copy; also a plain function:
/// `Animation{.easing = Easing::ease()}`.
class Easing {
 public:
  Easing() = default;  ///< linear
  static Easing linear() { return {}; }
  static Easing ease();
  static Easing ease_in();
  static Easing ease_out();
  static Easing ease_in_out();
  /// A curve from (0, 0) to (1, 1) with these control points. It may overshoot.
  static Easing cubic_bezier(float x1, float y1, float x2, float y2);
  static Easing steps(uint32_t count, StepPosition position);
  /// Straight lines between points, which are sorted by x.
  static Easing piecewise_linear(std::vector<framework::Point> points);
  static Easing custom(std::function<float(float)> f);

  float apply(float progress) const;
  float operator()(float progress) const { return apply(progress); }

 private:
  struct Bezier {
    float ax, bx, cx, ay, by, cy;  ///< coefficients of s³, s² and s
    bool clamps;                   ///< the result stays within 0 and 1
  };
  struct Steps {
    uint32_t count;
    StepPosition position;
  };
  using Points = std::shared_ptr<const std::vector<framework::Point>>;
  using Function = std::shared_ptr<const std::function<float(float)>>;
  using Curve = std::variant<std::monostate, Bezier, Steps, Points, Function>;

  static Bezier bezier(float x1, float y1, float x2, float y2, bool clamps);
  static float solve(const Bezier& curve, float x);
  explicit Easing(Curve curve) : curve_(std::move(curve)) {}

  Curve curve_;
};

}  // namespace ui_base::motion
