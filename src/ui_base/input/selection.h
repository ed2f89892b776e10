#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "ui_base/input/text.h"

namespace ui_base::input {

/// A selected range, or a caret when it is empty.
struct Selection {
  uint64_t id = 0;
  size_t start = 0, end = 0;
  bool reversed = false;        ///< the caret is at the start
  std::optional<float> goal_x;  ///< where moving up and down aims
  size_t past_end = 0;          ///< columns of nothing between the end of its line and a caret

  static Selection caret(uint64_t id, size_t offset) { return {id, offset, offset}; }
  bool empty() const { return start == end; }
  size_t head() const { return reversed ? start : end; }    ///< the caret
  size_t anchor() const { return reversed ? end : start; }  ///< the end that stays
  TextRange range() const { return {start, end}; }
  /// Moves the caret; the anchor stays.
  void extend_to(size_t head);
  bool operator==(const Selection&) const = default;
};

/// Never empty. The first one is the primary selection: the view follows it.
using Selections = std::vector<Selection>;

/// Joins selections that touch, and sorts them; the primary one stays first.
void normalize(Selections& selections);

}  // namespace ui_base::input
