/*
 * Maps a progress between 0 and 1 to an eased one, through whichever curve the object's variant
 * holds. The factories prepare the curve once, and `apply` picks the matching branch on each call;
 * an empty variant is the linear case. Points and functions sit behind shared pointers to const,
 * so copies of an easing share them.
 */
#include "ui_base/motion/easing.h"

#include <algorithm>
#include <cmath>

namespace ui_base::motion {

// Multiplies the Bézier form out into powers of s, with the end points fixed at 0 and 1, so each
// axis's coefficients add up to 1. For `ease`, x gets c = 0.75, b = -0.75, a = 1, and y gets 0.3,
// 2.4, -1.7.
Easing::Bezier Easing::bezier(float x1, float y1, float x2, float y2, bool clamps) {
  float cx = 3 * x1, bx = 3 * (x2 - x1) - cx;
  float cy = 3 * y1, by = 3 * (y2 - y1) - cy;
  return {1 - cx - bx, bx, cx, 1 - cy - by, by, cy, clamps};
}

Easing Easing::ease() {
  return Easing(bezier(0.25f, 0.1f, 0.25f, 1, true));
}
Easing Easing::ease_in() {
  return Easing(bezier(0.42f, 0, 1, 1, true));
}
Easing Easing::ease_out() {
  return Easing(bezier(0, 0, 0.58f, 1, true));
}
Easing Easing::ease_in_out() {
  return Easing(bezier(0.42f, 0, 0.58f, 1, true));
}
Easing Easing::cubic_bezier(float x1, float y1, float x2, float y2) {
  return Easing(bezier(x1, y1, x2, y2, false));
}
Easing Easing::steps(uint32_t count, StepPosition position) {
  return Easing(Steps{count, position});
}
Easing Easing::piecewise_linear(std::vector<framework::Point> points) {
  return Easing(std::make_shared<const std::vector<framework::Point>>(std::move(points)));
}
// Copies of the easing call the same function object, so any state it keeps is shared between
// them. Its result is returned unclamped.
Easing Easing::custom(std::function<float(float)> f) {
  return Easing(std::make_shared<const std::function<float(float)>>(std::move(f)));
}

/// The curve's parameter where it reaches `x`: Newton's method, and halving where it is too flat.
float Easing::solve(const Bezier& curve, float x) {
  constexpr float close = 1e-6f;
  auto at = [&](float s) { return ((curve.ax * s + curve.bx) * s + curve.cx) * s; };
  auto slope = [&](float s) { return (3 * curve.ax * s + 2 * curve.bx) * s + curve.cx; };

  float s = x;
  // For `ease` at x = 0.5 the first guess gives 0.3125 with a slope of 0.75, so s moves to 0.75.
  for (int step = 0; step < 8; ++step) {
    float off = at(s) - x;
    if (std::abs(off) < close) return s;
    float rise = slope(s);
    if (std::abs(rise) < close) break;
    s = std::clamp(s - off / rise, 0.f, 1.f);
  }
  // Halving starts afresh from the full range. It relies on x rising with s, which holds while x1
  // and x2 lie within 0 and 1.
  float low = 0, high = 1;
  s = x;
  for (int step = 0; step < 32 && std::abs(at(s) - x) >= close; ++step) {
    (at(s) < x ? low : high) = s;
    s = (low + high) / 2;
  }
  return s;
}

float Easing::apply(float progress) const {
  float t = std::clamp(progress, 0.f, 1.f);
  if (const auto* curve = std::get_if<Bezier>(&curve_)) {
    float s = solve(*curve, t);
    float y = ((curve->ay * s + curve->by) * s + curve->cy) * s;
    return curve->clamps ? std::clamp(y, 0.f, 1.f) : y;
  }
  if (const auto* steps = std::get_if<Steps>(&curve_)) {
    using enum StepPosition;
    auto count = static_cast<float>(steps->count);
    // With a count of 4 and t = 0.5, JumpEnd gives 2/4, JumpStart 3/4, JumpNone 2/3 and JumpBoth
    // 3/5.
    float levels = steps->position == JumpNone   ? count - 1
                   : steps->position == JumpBoth ? count + 1
                                                 : count;
    // JumpNone with a single step leaves no level to divide by, so progress stays linear.
    if (levels <= 0) return t;
    float first = steps->position == JumpStart || steps->position == JumpBoth ? 1 : 0;
    // At t = 1 JumpStart would reach level 5 of 4; the clamp holds it at the top.
    return std::clamp(std::floor(t * count) + first, 0.f, levels) / levels;
  }
  if (const auto* shared = std::get_if<Points>(&curve_)) {
    const auto& points = **shared;
    auto next = std::upper_bound(points.begin(), points.end(), t,
                                 [](float x, framework::Point point) { return x < point.x; });
    // Has to come before `next` is read, since in an empty list it points at nothing.
    if (points.empty()) return t;
    if (next == points.begin()) return next->y;
    if (next == points.end()) return points.back().y;
    // Here a.x <= t < b.x, so the divisor is above zero even where two points share an x.
    framework::Point a = *(next - 1), b = *next;
    return a.y + (t - a.x) / (b.x - a.x) * (b.y - a.y);
  }
  if (const auto* function = std::get_if<Function>(&curve_)) return (**function)(t);
  return t;
}

}  // namespace ui_base::motion
