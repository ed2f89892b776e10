#pragma once

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::text_edit {

/// The short pieces of a drawing by their place: those near a text are found without a look at all
/// others, of which a map has tens of thousands.
class SmallBoxes {
 public:
  SmallBoxes() = default;
  explicit SmallBoxes(std::span<const pdf::Rect> boxes) {
    for (const pdf::Rect& box : boxes) {
      widest_ = std::max(widest_, box.width()), highest_ = std::max(highest_, box.height());
      boxes_.push_back({stripe_of(box.bottom), box});
    }
    std::ranges::sort(boxes_, {}, &Entry::place);
  }

  /// Whether one that reaches into the area is wanted.
  template <class IsWanted>
  bool any(const pdf::Rect& area, IsWanted is_wanted) const {
    if (boxes_.empty()) return false;
    const double last = std::min(stripe_of(area.top), boxes_.back().stripe);
    for (double stripe = std::max(stripe_of(area.bottom - highest_), boxes_.front().stripe);
         stripe <= last; ++stripe)
      for (auto it = std::ranges::lower_bound(boxes_, std::pair(stripe, area.left - widest_), {},
                                              &Entry::place);
           it != boxes_.end() && it->stripe == stripe && it->box.left <= area.right; ++it)
        if (it->box.right >= area.left && it->box.top >= area.bottom &&
            it->box.bottom <= area.top && is_wanted(it->box))
          return true;
    return false;
  }

 private:
  struct Entry {
    double stripe;
    pdf::Rect box;
    std::pair<double, double> place() const { return {stripe, box.left}; }
  };

  /// The page in stripes, each a few lines high.
  static double stripe_of(double y) {
    constexpr double height = 20, most = 1e5;
    return std::clamp(std::floor(y / height), -most, most);
  }

  std::vector<Entry> boxes_;  // stripe by stripe, each from left to right
  double widest_ = 0, highest_ = 0;
};

}  // namespace pdf_editor::text_edit
