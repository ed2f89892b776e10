/*
 * Collects an outline in a QPainterPath and turns it into a shared, constant PathShape with its
 * bounds. Calls can be chained in any order, and bad numbers are only remembered until build
 * answers with null. A stroke is converted to the outline of its line, so filled and stroked paths
 * both leave as areas to fill. A separate function makes rectangles with a radius for each corner.
 */
#include "framework/path.h"

#include <QPainterPathStroker>
#include <cmath>
#include <optional>

#include "framework/qt/shapes.h"

namespace framework {

struct PathBuilder::Data {
  QPainterPath path;
  std::optional<Stroke> stroke;
  bool is_finite = true;
  bool has_start = false;

  QPointF take(Point p) {
    // Once false, it stays false: from the first NaN or infinity on, each point is replaced by the
    // origin, so Qt never sees a bad number and build returns null.
    is_finite &= std::isfinite(p.x) && std::isfinite(p.y);
    return is_finite ? QPointF(p.x, p.y) : QPointF();
  }
  QRectF take(const Bounds& b) { return {take(b.origin), take(b.bottom_right())}; }
  // Gives a path without move_to a starting point: line_to starts at its own target, and the
  // curves start at their first control point.
  void begin(Point at) {
    if (!has_start) path.moveTo(take(at));
    has_start = true;
  }
};

PathBuilder::PathBuilder(std::unique_ptr<Data> data) : data_(std::move(data)) {
  // Qt's default is the odd-even rule, under which overlapping parts of an outline could become
  // holes.
  data_->path.setFillRule(Qt::WindingFill);
}
PathBuilder::~PathBuilder() = default;
PathBuilder::PathBuilder(PathBuilder&&) noexcept = default;

PathBuilder PathBuilder::fill() {
  return PathBuilder(std::make_unique<Data>());
}
PathBuilder PathBuilder::stroke(Stroke stroke) {
  PathBuilder builder = fill();
  builder.data_->stroke = stroke;
  return builder;
}

PathBuilder& PathBuilder::move_to(Point to) {
  data_->path.moveTo(data_->take(to));
  data_->has_start = true;
  return *this;
}
PathBuilder& PathBuilder::line_to(Point to) {
  data_->begin(to);
  data_->path.lineTo(data_->take(to));
  return *this;
}
PathBuilder& PathBuilder::quad_to(Point control, Point to) {
  data_->begin(control);
  data_->path.quadTo(data_->take(control), data_->take(to));
  return *this;
}
PathBuilder& PathBuilder::cubic_to(Point control1, Point control2, Point to) {
  data_->begin(control1);
  data_->path.cubicTo(data_->take(control1), data_->take(control2), data_->take(to));
  return *this;
}
PathBuilder& PathBuilder::close() {
  if (data_->has_start) data_->path.closeSubpath();
  return *this;
}
// Adds a closed figure of its own and leaves has_start alone. A line_to after it, without any
// move_to before, thus starts at its own target.
PathBuilder& PathBuilder::add_rect(const Bounds& bounds, float radius) {
  QRectF rect = data_->take(bounds);
  if (radius > 0)
    data_->path.addRoundedRect(rect, radius, radius);
  else
    data_->path.addRect(rect);
  return *this;
}
PathBuilder& PathBuilder::add_ellipse(const Bounds& bounds) {
  data_->path.addEllipse(data_->take(bounds));
  return *this;
}

// Uses the builder up: the path is moved out, so build must be the last call.
std::shared_ptr<const PathShape> PathBuilder::build() && {
  if (!data_->is_finite || data_->path.isEmpty()) return nullptr;
  QPainterPath path = std::move(data_->path);
  if (const std::optional<Stroke>& stroke = data_->stroke) {
    // Dash lengths are divided by the width below, so it must be above zero.
    if (!std::isfinite(stroke->width) || !(stroke->width > 0)) return nullptr;
    QPainterPathStroker stroker;
    stroker.setWidth(stroke->width);
    stroker.setMiterLimit(stroke->miter_limit);
    stroker.setJoinStyle(stroke->round ? Qt::RoundJoin : Qt::MiterJoin);
    stroker.setCapStyle(stroke->round ? Qt::RoundCap : Qt::FlatCap);
    stroker.setCurveThreshold(0.05);
    // Qt counts dashes in line widths. Tiny ones on a long line would take for ever.
    double dashes = path.length() / std::max(1e-6f, stroke->dash + stroke->gap);
    // With width 2, a dash of 6 and a gap of 4 become the pattern {3, 2}.
    if (stroke->dash > 0 && stroke->gap > 0 && dashes < 100'000)
      stroker.setDashPattern({stroke->dash / stroke->width, stroke->gap / stroke->width});
    path = stroker.createStroke(path);
    // The stroker returns a new path with Qt's default rule, so the rule has to be set again, or a
    // line that crosses itself could show holes.
    path.setFillRule(Qt::WindingFill);
  }
  QRectF box = path.boundingRect();
  if (!std::isfinite(box.width()) || !std::isfinite(box.height())) return nullptr;
  auto shape = std::make_shared<PathShape>();
  shape->path = std::move(path);
  shape->bounds = {{static_cast<float>(box.x()), static_cast<float>(box.y())},
                   {static_cast<float>(box.width()), static_cast<float>(box.height())}};
  return shape;
}

// Goes clockwise from the end of the top left corner. Radii are used as they come, so the caller
// must see to it that two neighbours fit on their side.
QPainterPath rounded_path(const Bounds& b, const Corners<float>& r) {
  constexpr qreal k = 0.5522847498;  // a quarter circle as a Bézier curve
  qreal left = b.left(), top = b.top(), right = b.right(), bottom = b.bottom();
  QPainterPath path;
  path.moveTo(left + r.top_left, top);
  path.lineTo(right - r.top_right, top);
  // `d` is how far the control points stay from the corner: a radius of 10 gives 10 * (1 -
  // 0.5523), about 4.48.
  qreal d = r.top_right * (1 - k);
  path.cubicTo(right - d, top, right, top + d, right, top + r.top_right);
  path.lineTo(right, bottom - r.bottom_right);
  d = r.bottom_right * (1 - k);
  path.cubicTo(right, bottom - d, right - d, bottom, right - r.bottom_right, bottom);
  path.lineTo(left + r.bottom_left, bottom);
  d = r.bottom_left * (1 - k);
  path.cubicTo(left + d, bottom, left, bottom - d, left, bottom - r.bottom_left);
  path.lineTo(left, top + r.top_left);
  d = r.top_left * (1 - k);
  path.cubicTo(left, top + d, left + d, top, left + r.top_left, top);
  path.closeSubpath();
  return path;
}

}  // namespace framework
