/*
 * Turns outlines into straight edges and finds where a level line runs through ink. edges_of
 * closes every contour, and ink_at relies on that: its count of turns comes back to zero only for
 * closed ones.
 */
#include "pdf_engine/fonts/ink.h"

#include <algorithm>
#include <array>

namespace pdf_editor::pdf::fonts {

std::vector<Edge> edges_of(const LetterShape& shape, float scale) {
  using Kind = LetterShape::Step::Kind;
  using Point = LetterShape::Point;
  std::vector<Edge> edges;
  Point start, at;
  const auto go = [&](Point to) {
    edges.push_back({at, to});
    at = to;
  };
  for (const LetterShape::Step& step : shape.steps) {
    std::array<Point, 3> points = step.points;
    for (Point& point : points) point = {point.x * scale, point.y * scale};
    switch (step.kind) {
      case Kind::Move:
        // Closes the contour before, even if it had no Close step.
        go(start);
        start = at = points[0];
        break;
      case Kind::Line:
        go(points[0]);
        break;
      case Kind::Curve: {
        constexpr int parts = 6;
        // Kept because go moves the current point with each of the six lines.
        const Point first = at;
        for (int i = 1; i <= parts; ++i) {
          const float t = static_cast<float>(i) / parts, u = 1 - t;
          const auto mix = [&](float a, float b, float c, float d) {
            return u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d;
          };
          go({mix(first.x, points[0].x, points[1].x, points[2].x),
              mix(first.y, points[0].y, points[1].y, points[2].y)});
        }
        break;
      }
      case Kind::Close:
        go(start);
    }
  }
  go(start);
  return edges;
}

Ink ink_at(const std::vector<Edge>& edges, float y) {
  std::vector<std::pair<float, int>> crossings;
  // An end on the line counts as below it. So a corner shared by edges from 0 to 1 and 1 to 2 is
  // met once at y = 1, and level edges, which would divide by zero, never.
  for (const auto& [from, to] : edges)
    if ((from.y <= y) != (to.y <= y))
      crossings.emplace_back(from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y),
                             from.y <= y ? 1 : -1);
  std::ranges::sort(crossings);
  Ink ink;
  int turns = 0;
  float start = 0;
  for (const auto& [x, turn] : crossings) {
    // Ink lasts while turns is not zero: +1 +1 -1 -1 is one span, +1 -1 +1 -1 two with a gap.
    if (turns == 0) start = x;
    turns += turn;
    if (turns == 0) ink.emplace_back(start, x);
  }
  return ink;
}

}  // namespace pdf_editor::pdf::fonts
