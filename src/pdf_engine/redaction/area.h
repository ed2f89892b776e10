#pragma once

#include <vector>

#include "pdf_engine/walk/matrix.h"

namespace pdf_editor::redact {

/// A place on the page that is blacked out: an upright box, or for slanted text one that is turned
/// with it. An upright one would reach into the lines above and below.
class Area {
 public:
  Area(const pdf::Rect& box) : box(box) {}  // NOLINT: most are upright
  /// `corners` is a box of the space that `matrix` takes to the page; `along` is of length 1.
  Area(content::Place along, const content::Matrix& matrix, const pdf::Rect& corners);

  pdf::Rect box;  ///< in the area's own space

  bool is_upright() const { return along_.y == 0; }
  bool is_turned_like(const Area& other) const;
  content::Place to_own(content::Place at) const {
    return {dot(at, along_), dot(at, {-along_.y, along_.x})};
  }
  content::Place to_page(content::Place at) const {
    return {along_.x * at.x - along_.y * at.y, along_.y * at.x + along_.x * at.y};
  }
  /// On the page: from the lower left corner on, against the clock.
  std::array<content::Place, 4> corners() const;
  pdf::Rect bounds() const;  ///< the upright box around it

  // Of places on the page.
  bool holds(content::Place at) const;
  bool touches(const pdf::Rect& other) const;
  bool contains(const pdf::Rect& other, double slack) const;

 private:
  content::Place along_{1, 0};
};

using Areas = std::vector<Area>;

}  // namespace pdf_editor::redact
