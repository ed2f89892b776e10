/*
 * Tests points and boxes of the page against a blacked-out box that may be slanted. The
 * constructor settles the direction and the box once. The tests then turn page coordinates into
 * that space, while the corners and bounds lead back to the page. An upright area keeps the
 * direction (1, 0), so both spaces are the same for it.
 */
#include "pdf_engine/redaction/area.h"

#include <algorithm>

namespace pdf_editor::redact {

using content::Matrix;
using content::Place;
using pdf::Rect;

namespace {

// Boxes that only share an edge do not overlap.
bool overlap(const Rect& a, const Rect& b) {
  return a.left < b.right && a.right > b.left && a.bottom < b.top && a.top > b.bottom;
}

Matrix turned_back(Place along) {
  return {along.x, -along.y, along.y, along.x, 0, 0};
}

/// The upright box in a turned space around one of the page. Where nothing is clipped, that has no
/// end.
Rect turned_back(Place along, const Rect& box) {
  // Turning adds and subtracts the sides: two endless ones could give infinity minus infinity,
  // which fails every comparison.
  constexpr double far = 1e7;
  auto limited = [=](double at) { return std::clamp(at, -far, far); };
  return content::bounds(turned_back(along), {limited(box.left), limited(box.bottom),
                                              limited(box.right), limited(box.top)});
}

}  // namespace

Area::Area(Place along, const Matrix& matrix, const Rect& corners) {
  constexpr double straight = 0.02;  // a degree: nobody sees the difference
  // Both parts must exceed the limit, so text that runs straight up, (0, 1), also gets an upright
  // box.
  if (std::min(std::abs(along.x), std::abs(along.y)) > straight) along_ = along;
  box = content::bounds(is_upright() ? matrix : matrix.then(turned_back(along_)), corners);
}

bool Area::is_turned_like(const Area& other) const {
  return dot(along_, other.along_) > 0.9999;
}

std::array<Place, 4> Area::corners() const {
  return {to_page({box.left, box.bottom}), to_page({box.right, box.bottom}),
          to_page({box.right, box.top}), to_page({box.left, box.top})};
}

Rect Area::bounds() const {
  return content::bounds({along_.x, along_.y, -along_.y, along_.x, 0, 0}, box);
}

bool Area::holds(Place at) const {
  const Place own = to_own(at);
  return own.x >= box.left && own.x <= box.right && own.y >= box.bottom && own.y <= box.top;
}

bool Area::touches(const Rect& other) const {
  // The bounds alone would also reach into the empty corners beside a slanted box, so the second
  // test compares along its own sides.
  return overlap(bounds(), other) && (is_upright() || overlap(box, turned_back(along_, other)));
}

bool Area::contains(const Rect& other, double slack) const {
  const Rect own = is_upright() ? other : turned_back(along_, other);
  return own.left >= box.left - slack && own.right <= box.right + slack &&
         own.bottom >= box.bottom - slack && own.top <= box.top + slack;
}

}  // namespace pdf_editor::redact
