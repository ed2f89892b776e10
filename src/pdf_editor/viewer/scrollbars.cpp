#include "pdf_editor/viewer/scrollbars.h"

#include <algorithm>

namespace pdf_editor::viewer {

using framework::Axis;
using framework::Bounds;
using framework::Point;

namespace {

constexpr float least_thumb = 32, thickness = 6, edge = 3, corner = 10, from_edge = 12;

}  // namespace

float Scrollbar::along(Point at) const {
  return axis == Axis::Vertical ? at.y : at.x;
}

bool Scrollbar::contains(Point at) const {
  const float across = axis == Axis::Vertical ? at.x : at.y;
  return across >= cross - 6 && along(at) >= start && along(at) <= start + length;
}

Bounds Scrollbar::thumb() const {
  const float across = cross + from_edge - edge - thickness;
  if (axis == Axis::Vertical) return {{across, thumb_start}, {thickness, thumb_length}};
  return {{thumb_start, across}, {thumb_length, thickness}};
}

float Scrollbar::scroll_for(Point at, float grabbed) const {
  const float travel = std::max(length - thumb_length, 1.0f);
  return std::clamp((along(at) - grabbed - start) / travel, 0.0f, 1.0f) * range;
}

std::vector<Scrollbar> scrollbars(framework::Size view, framework::Size content, Point scroll) {
  const float x = content.width - view.width, y = content.height - view.height;
  std::vector<Scrollbar> bars;
  auto add = [&](Axis axis, float room, float across, float whole, float at, float range,
                 bool has_other) {
    if (range <= 0.5f) return;
    Scrollbar bar{.axis = axis, .cross = across - from_edge, .range = range};
    bar.length = room - 2 * edge - (has_other ? corner : 0);
    if (bar.length < least_thumb) return;  // no room for a thumb that could be held
    bar.thumb_length = std::clamp(room * bar.length / whole, least_thumb, bar.length);
    bar.thumb_start = edge + (bar.length - bar.thumb_length) * at / range;
    bars.push_back(bar);
  };
  add(Axis::Vertical, view.height, view.width, content.height, scroll.y, y, x > 0.5f);
  add(Axis::Horizontal, view.width, view.height, content.width, scroll.x, x, y > 0.5f);
  return bars;
}

}  // namespace pdf_editor::viewer
