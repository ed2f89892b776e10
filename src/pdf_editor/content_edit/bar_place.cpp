#include "pdf_editor/content_edit/bar_place.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace pdf_editor::content_edit {

using namespace framework;

namespace {

/// The frame has handles at its sides.
constexpr Point frame_gap{18, 8};
constexpr float text_gap = 2;

Bounds with_handles(const Bounds& frame) {
  return frame.inset({-frame_gap.y, -frame_gap.x, -frame_gap.y, -frame_gap.x});
}

}  // namespace

bool is_clear(const Bounds& bar, const BarSurroundings& around) {
  return !bar.intersects(around.frame) &&
         std::ranges::none_of(around.texts, [&](const Bounds& it) { return bar.intersects(it); });
}

Point clear_place(const Bounds& beside, const BarSurroundings& around) {
  if (is_clear(beside, around)) return beside.origin;
  const auto& [frame, view, texts] = around;
  const Size size = beside.size;
  std::vector<Bounds> taken{with_handles(frame)};
  for (const Bounds& it : texts)
    if (it.intersects(view)) taken.push_back(it.expand(text_gap));

  // The best place touches something on its left or right, and above or below.
  std::vector<float> lefts{beside.left(), frame.right() - size.width, view.left(),
                           view.right() - size.width};
  for (const Bounds& it : taken) lefts.insert(lefts.end(), {it.right(), it.left() - size.width});
  std::optional<Point> best;
  float least = INFINITY;
  std::vector<std::pair<float, float>> rows;
  for (const float left : lefts) {
    if (left < view.left() || left + size.width > view.right()) continue;
    rows.clear();
    for (const Bounds& it : taken)
      if (it.left() < left + size.width && left < it.right())
        rows.emplace_back(it.top(), it.bottom());
    std::ranges::sort(rows);
    rows.emplace_back(view.bottom(), view.bottom());
    float free_from = view.top();
    for (const auto& [top, bottom] : rows) {
      const float last = std::min(top, view.bottom()) - size.height;
      if (last >= free_from) {
        const float y = std::clamp(beside.top(), free_from, last);
        const float away = std::abs(y - beside.top()) + std::abs(left - beside.left()) / 2;
        if (away < least) least = away, best = Point{left, y};
      }
      free_from = std::max(free_from, bottom);
    }
  }
  if (best) return {std::round(best->x), std::round(best->y)};
  const bool is_above = frame.top() - view.top() > view.bottom() - frame.bottom();
  const float y = is_above ? view.top() : view.bottom() - size.height;
  const Bounds far{{beside.left(), y}, size};
  return far.intersects(frame) ? beside.origin : far.origin;
}

}  // namespace pdf_editor::content_edit
