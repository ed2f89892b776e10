#include "pdf_engine/redaction/cut_outline.h"

#include <algorithm>

#include "pdf_engine/pdf/write.h"

namespace pdf_editor::redact {

using content::Place;
using content::walk::PathPart;

namespace {

void add(pdf::Rect& box, Place at) {
  box = {std::min(box.left, at.x), std::min(box.bottom, at.y), std::max(box.right, at.x),
         std::max(box.top, at.y)};
}

/// A corner, and the way to the next one.
struct Corner {
  Place at;
  bool is_curve = false;
  Place control[2] = {};
};

struct Ring {
  std::vector<Corner> corners;
  bool is_closed = false;
};

/// Parts behind an "h" go on from where the outline began.
std::vector<Ring> rings_of(const std::vector<PathPart>& parts) {
  std::vector<Ring> rings;
  auto begin = [&](Place at) { rings.push_back({{{at}}}); };
  for (const PathPart& part : parts) {
    if (part.operation == 'h') {
      if (!rings.empty()) rings.back().is_closed = true;
      continue;
    }
    if (part.operation == 'm' || rings.empty())
      begin(part.points[0]);
    else if (rings.back().is_closed)
      begin(rings.back().corners.front().at);
    if (part.operation == 'm') continue;
    std::vector<Corner>& corners = rings.back().corners;
    const bool is_curve = part.operation == 'c';
    if (is_curve) {
      corners.back().is_curve = true;
      std::copy_n(part.points.begin(), 2, corners.back().control);
    }
    corners.push_back({part.points[is_curve ? 2 : 0]});
  }
  return rings;
}

bool is_inside(const Area& area, Place at) {
  const auto [x, y] = area.to_own(at);
  return x > area.box.left && x < area.box.right && y > area.box.bottom && y < area.box.top;
}

/// Where the way from a place outside to one inside meets the area's edge.
Place crossing(const Area& area, Place outside, Place inside) {
  const Place from = area.to_own(outside), way = area.to_own(inside) - from;
  double at = 0;
  auto meet = [&](double start, double by, double low, double high) {
    if (start < low && by > 0) at = std::max(at, (low - start) / by);
    if (start > high && by < 0) at = std::max(at, (high - start) / by);
  };
  meet(from.x, way.x, area.box.left, area.box.right);
  meet(from.y, way.y, area.box.bottom, area.box.top);
  return outside + (inside - outside) * std::min(at, 1.0);
}

/// Curves that pass through the area, as short straight lines.
std::vector<Corner> without_bends(const std::vector<Corner>& corners, const Area& area) {
  constexpr int steps = 24;
  std::vector<Corner> result;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Corner& from = corners[i];
    if (!from.is_curve || i + 1 == corners.size()) {
      result.push_back(from);
      continue;
    }
    const Place to = corners[i + 1].at;
    std::vector<Corner> points{{from.at}};
    bool is_touched = is_inside(area, from.at) || is_inside(area, to);
    for (int step = 1; step < steps; ++step) {
      const double t = double{1} * step / steps, u = 1 - t;
      const Place at = from.at * (u * u * u) + from.control[0] * (3 * u * u * t) +
                       from.control[1] * (3 * u * t * t) + to * (t * t * t);
      is_touched |= is_inside(area, at);
      points.push_back({at});
    }
    if (is_touched)
      result.insert(result.end(), points.begin(), points.end());
    else
      result.push_back(from);
  }
  return result;
}

bool cut(Ring& ring, const Area& area) {
  const std::vector<Corner> corners = without_bends(ring.corners, area);
  const size_t count = corners.size();
  if (std::ranges::none_of(corners, [&](const Corner& it) { return is_inside(area, it.at); }))
    return false;
  ring.corners.clear();
  for (size_t i = 0; i < count; ++i) {
    const Place at = corners[i].at;
    if (!is_inside(area, at)) {
      ring.corners.push_back(corners[i]);
      continue;
    }
    // Also from the last corner to the first: whatever is filled is closed.
    const Place before = corners[(i + count - 1) % count].at, next = corners[(i + 1) % count].at;
    if (!is_inside(area, before)) ring.corners.push_back({crossing(area, before, at)});
    if (!is_inside(area, next)) ring.corners.push_back({crossing(area, next, at)});
  }
  return true;
}

}  // namespace

pdf::Rect Outline::box() const {
  pdf::Rect box{INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (const PathPart& part : parts)
    for (int i = 0; i < (part.operation == 'c' ? 3 : part.operation == 'h' ? 0 : 1); ++i)
      add(box, part.points[i]);
  return box;
}

std::vector<Outline> outlines_of(const content::walk::Path& path) {
  std::vector<Outline> outlines;
  const std::string_view content = path.operation.stream.content;
  size_t next = 0;
  for (const pdf::Span& span : path.construction) {
    const bool is_box = content.substr(0, span.end).ends_with("re");
    const size_t end = std::min(next + (is_box ? 5 : 1), path.parts.size());
    if (next == end) break;
    if (outlines.empty() || path.parts[next].operation == 'm') outlines.emplace_back();
    outlines.back().spans.push_back(span);
    for (; next < end; ++next) outlines.back().parts.push_back(path.parts[next]);
  }
  return outlines;
}

bool cut_outline(Outline& outline, const Areas& areas) {
  auto rings = rings_of(outline.parts);
  bool is_cut = false;
  for (const Area& area : areas)
    for (Ring& ring : rings)
      if (!ring.corners.empty()) is_cut |= cut(ring, area);
  if (!is_cut) return false;
  outline.parts.clear();
  for (const Ring& ring : rings) {
    if (ring.corners.empty()) continue;
    outline.parts.push_back({'m', {ring.corners.front().at}});
    for (size_t i = 1; i < ring.corners.size(); ++i) {
      const Corner &from = ring.corners[i - 1], &to = ring.corners[i];
      if (from.is_curve)
        outline.parts.push_back({'c', {from.control[0], from.control[1], to.at}});
      else
        outline.parts.push_back({'l', {to.at}});
    }
    if (ring.is_closed) outline.parts.push_back({'h', {}});
  }
  return true;
}

std::string write_outline(const Outline& outline, const content::Matrix& matrix) {
  const auto back = matrix.inverse();
  if (!back) return "";
  // A thousandth of a point on the page.
  const double unit = std::max(
      {std::abs(matrix.a), std::abs(matrix.b), std::abs(matrix.c), std::abs(matrix.d), 1e-6});
  const int decimals = std::clamp(static_cast<int>(std::ceil(std::log10(unit))) + 3, 1, 9);
  std::string text = " ";
  for (const PathPart& part : outline.parts) {
    for (int i = 0; i < (part.operation == 'c' ? 3 : part.operation == 'h' ? 0 : 1); ++i) {
      const Place at = (*back)(part.points[i]);
      text += pdf::write::fmt_number(at.x, decimals) + " " +
              pdf::write::fmt_number(at.y, decimals) + " ";
    }
    text += part.operation;
    text += ' ';
  }
  return text;
}

}  // namespace pdf_editor::redact
