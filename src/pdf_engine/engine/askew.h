#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "pdf_engine/engine/requests.h"

// Text that runs neither across nor up or down, as a watermark does.

namespace pdf_editor::engine {

/// One box around it would cover half the page. Several, all alike, tell nothing about its letters.
/// `from` and `to` are the ends of its middle line, `height` is that of its letters.
template <class Point>
std::vector<Rect> boxes_along(const Point& from, const Point& to, double height) {
  constexpr double most = 1000;
  const double x = to.x - from.x, y = to.y - from.y, length = std::hypot(x, y);
  if (!(length > 0 && height > 0)) return {};
  const double count = std::clamp(std::ceil(2 * length / height), 1., most);
  const double width = std::abs(x) / count + std::abs(y) / length * height;
  const double high = std::abs(y) / count + std::abs(x) / length * height;
  std::vector<Rect> boxes;
  for (double i = 0.5; i < count; ++i)
    boxes.push_back({static_cast<float>(from.x + x * i / count - width / 2),
                     static_cast<float>(from.y + y * i / count - high / 2),
                     static_cast<float>(width), static_cast<float>(high)});
  return boxes;
}
/// Places on a bent line, `step` apart, and its end: its corners would tell where letters begin.
template <class Point>
std::vector<Point> even_steps(const std::vector<Point>& line, double step) {
  constexpr double most = 1000;
  double all = 0;
  for (size_t i = 1; i < line.size(); ++i)
    all += std::hypot(line[i].x - line[i - 1].x, line[i].y - line[i - 1].y);
  if (!(all > 0 && std::isfinite(all))) return {};
  step = std::max(step, all / most);
  std::vector<Point> steps{line.front()};
  double left = step;  // to the next one
  for (size_t i = 1; i < line.size(); ++i) {
    const Point from = line[i - 1], to = line[i];
    const double length = std::hypot(to.x - from.x, to.y - from.y);
    for (; left < length; left += step) {
      Point& at = steps.emplace_back(from);
      at.x += static_cast<decltype(at.x)>((to.x - from.x) * left / length);
      at.y += static_cast<decltype(at.y)>((to.y - from.y) * left / length);
    }
    left -= length;
  }
  steps.push_back(line.back());
  return steps;
}
/// Whether a line that leads that far is such a text, and not just a little uneven.
inline bool is_askew(double x, double y) {
  return std::min(std::abs(x), std::abs(y)) > std::max(std::abs(x), std::abs(y)) / 5;
}

}  // namespace pdf_editor::engine
