/*
 * Moves the caret end of a selection, and joins a list of selections so that none touch and the
 * primary one is in front.
 */
#include "ui_base/input/selection.h"

#include <algorithm>

namespace ui_base::input {

void Selection::extend_to(size_t head) {
  size_t fixed = anchor();
  if (head != fixed) reversed = head < fixed;
  start = std::min(fixed, head);
  end = std::max(fixed, head);
  past_end = 0;
}

void normalize(Selections& selections) {
  if (selections.size() < 2) return;
  uint64_t primary = selections.front().id;
  std::ranges::stable_sort(selections, {}, &Selection::start);
  Selections joined;
  for (Selection& next : selections) {
    // Touching counts as overlap: {2, 5} and {5, 8} become {2, 8}.
    if (joined.empty() || next.start > joined.back().end) {
      joined.push_back(next);
      continue;
    }
    Selection& last = joined.back();
    if (last.range() != next.range()) last.goal_x.reset(), last.past_end = 0;
    last.end = std::max(last.end, next.end);
    // The primary's id has to survive the joining, because the search for it below expects to find
    // it.
    if (next.id == primary) {
      last.id = next.id;
      last.reversed = next.reversed;
    }
  }
  std::iter_swap(joined.begin(), std::ranges::find(joined, primary, &Selection::id));
  selections = std::move(joined);
}

}  // namespace ui_base::input
