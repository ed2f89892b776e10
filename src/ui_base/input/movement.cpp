/*
 * Moves carets and selections by characters, words, line edges and rows, and adds carets above or
 * below. Most movements give move_each a target for each selection, and it clips and applies them;
 * movement by rows has its own loop because it keeps the wanted column. Offsets count in the text,
 * but rows_ counts in the shown text, so to_shown and from_shown stand between them. The first
 * selection is the primary one, and at_row_end_ belongs to it alone.
 */
#include <algorithm>
#include <cmath>

#include "ui_base/input/state.h"

namespace ui_base::input {

using namespace framework;

size_t InputBaseState::clip_caret(size_t offset, Bias bias) const {
  offset = text_.clip(offset);
  if (shows_tokens())
    tokens_.for_each_in({offset, offset + 1}, [&](const InlineToken& it) {
      // In a token from 3 to 8, offset 5 goes to 3 or 8 by the bias, while 3 itself is not inside
      // and stays.
      if (it.range.start < offset) offset = bias == Bias::Left ? it.range.start : it.range.end;
    });
  bool splits_break =
      offset > 0 && offset < text_.size() && value()[offset - 1] == '\r' && value()[offset] == '\n';
  return splits_break ? offset - 1 : offset;
}

CaretPlace InputBaseState::caret_of(const Selection& selection) const {
  // Compares addresses: pass an element of selections_, since a copy would never count as the
  // primary one.
  bool is_primary = &selection == &selections_.front();
  return {to_shown(selection.head()), is_primary && at_row_end_, selection.past_end};
}

void InputBaseState::caret_moved() {
  shows_caret_next_ = true;
  menu_place_.reset();
  caret_placed();
  blink_.update([](BlinkCursor& it) { it.pause(); });
  notify();
}

void InputBaseState::move_each(Select select, FunctionRef<CaretPlace(const Selection&)> target) {
  commit_composition();
  history_.end_step();
  bool is_primary = true;
  for (Selection& it : selections_) {
    CaretPlace place = target(it);
    // Clips in the direction of travel. Otherwise a step right into a token would be sent back to
    // its start, and the caret could not get past.
    size_t offset = clip_caret(place.offset, place.offset < it.head() ? Bias::Left : Bias::Right);
    if (std::exchange(is_primary, false)) at_row_end_ = place.at_row_end;
    if (select == Select::No) it.start = it.end = offset;
    it.extend_to(offset);
    it.past_end = place.past_end;
    // The next move by rows starts from the new column.
    it.goal_x.reset();
    if (it.empty()) it.reversed = false;
  }
  normalize(selections_);
  if (select == Select::Yes) offer_selection();
  caret_moved();
}

/// In a line of right-to-left text, left is onwards.
bool InputBaseState::flips(size_t offset) const {
  return is_right_to_left(text_.slice(text_.line_around(offset)));
}

// Lines that are hidden are stepped over: onwards it lands at the start of the next shown line,
// backwards at the end of the one before.
size_t InputBaseState::step(size_t from, bool goes_on) const {
  size_t to = goes_on ? text_.next_character(from) : text_.previous_character(from);
  size_t line = text_.line_at(to);
  if (!rows_.is_hidden(line)) return to;
  while (rows_.is_hidden(line)) goes_on ? ++line : --line;
  return goes_on ? text_.line(line).start : text_.line(line).end;
}

void InputBaseState::move_sideways(Towards side, Select select, Window& window) {
  auto goes_on = [&](size_t offset) { return (side == Towards::Right) != flips(offset); };
  const Selection& only = selections_.front();
  // A lone caret that is already at the end it is heading for leaves the key to others.
  if (select == Select::No && selections_.size() == 1 && only.empty() && only.past_end == 0 &&
      !composition_ && only.start == (goes_on(only.start) ? text_.size() : 0))
    return window.propagate();
  move_each(select, [&](const Selection& it) -> CaretPlace {
    size_t from = it.head();
    if (select == Select::No && !it.empty()) return {goes_on(from) ? it.end : it.start};
    // Behind the end of a line only the count of columns changes; the offset stays until the count
    // is back at 0.
    if (select == Select::No && it.past_end > 0)
      return {from, false, goes_on(from) ? it.past_end + 1 : it.past_end - 1};
    return {step(from, goes_on(from))};
  });
}

void InputBaseState::move_by_word(Towards side, Select select) {
  move_each(select, [&](const Selection& it) -> CaretPlace {
    size_t from = it.head();
    bool goes_on = (side == Towards::Right) != flips(from);
    // Stops inside a masked text would tell where its words are.
    if (masked_) return {goes_on ? text_.size() : 0};
    return {goes_on ? text_.next_word_end(from) : text_.previous_word_start(from)};
  });
}

void InputBaseState::move_to_line_edge(Towards side, Select select) {
  if (is_multiline() && !rows_.is_empty()) lay_out_text(bounds_.size.width);
  bool is_at_row_end = at_row_end_;
  move_each(select, [&](const Selection& it) -> CaretPlace {
    TextRange line = text_.line_around(it.head());
    bool is_left = side == Towards::Left;
    if (is_multiline() && !rows_.is_empty()) {
      // First the edge of what is one row on the screen, then that of the whole line.
      CaretPlace caret{to_shown(it.head()), is_at_row_end && &it == &selections_.front()};
      const TextRows::Row& row = rows_.rows()[rows_.row_of(caret)];
      CaretPlace edge = is_left ? CaretPlace{row.start} : row.caret_at_end();
      if (is_left && edge.offset == 0) return {start_before(it.head())};
      // A caret already at this edge goes on to the edge of the whole line below.
      if (edge.offset != caret.offset) return {from_shown(edge.offset), edge.at_row_end};
    }
    return is_left ? CaretPlace{line.start} : CaretPlace{line.end, true};
  });
}

void InputBaseState::move_to(size_t offset, Select select) {
  if (select == Select::No) selections_.resize(1);
  move_each(select, [&](const Selection& it) {
    return CaretPlace{offset > 0 ? offset : start_before(it.head())};
  });
}

size_t InputBaseState::start_before(size_t offset) const {
  const size_t words = words_start_ ? words_start_(value()) : 0;
  // With words that begin at 4, a caret at 10 goes to 4, and one at 4 or 2 goes to 0.
  return offset > words ? words : 0;
}

void InputBaseState::move_by_rows(int rows, Select select) {
  if (rows_.is_empty()) return;
  commit_composition();
  lay_out_text(bounds_.size.width);
  history_.end_step();
  for (Selection& it : selections_) {
    bool is_primary = &it == &selections_.front();
    bool is_page = std::abs(rows) > 1;
    // A selection folds to its upper or lower edge before a step by one row; a page counts from
    // the caret instead.
    bool collapses = select == Select::No && !it.empty() && !is_page;
    CaretPlace start = caret_of(it);
    size_t edge = to_shown(rows < 0 ? it.start : it.end);
    if (collapses && edge != start.offset) start = {edge};
    // Kept over later moves by rows, so that passing a short row does not lose the column.
    if (collapses || !it.goal_x) it.goal_x = rows_.position(start).x;

    size_t row = rows_.row_of(start), target = rows_.row_beyond(row, rows);
    CaretPlace place = rows_.place_in_row(target, *it.goal_x);
    // A selection that can go no further takes the rest of the row.
    if (select == Select::Yes && target == row) place = {rows < 0 ? 0 : shown_text().size()};
    size_t offset = clip_caret(from_shown(place.offset));
    if (is_primary) at_row_end_ = place.at_row_end;
    if (select == Select::No) it.start = it.end = offset;
    it.extend_to(offset);
    if (it.empty()) it.reversed = false;
  }
  normalize(selections_);
  if (select == Select::Yes) offer_selection();
  caret_moved();
}

void InputBaseState::add_caret(int rows) {
  if (rows_.is_empty()) return;
  commit_composition();
  history_.end_step();
  std::optional<size_t> added;
  for (size_t i = 0, count = selections_.size(); i < count; ++i) {
    // A copy, since adding to selections_ below may move its elements. The count was taken before
    // the loop, so new carets do not add more of their own.
    Selection it = selections_[i];
    CaretPlace start = caret_of(selections_[i]);
    if (!it.goal_x) it.goal_x = rows_.position(start).x;
    size_t row = rows_.row_of(start), target = rows_.row_beyond(row, rows);
    if (target == row) continue;
    size_t offset = from_shown(rows_.place_in_row(target, *it.goal_x).offset);
    if (std::ranges::find(selections_, offset, &Selection::head) != selections_.end()) continue;
    selections_.push_back({next_selection_++, offset, offset, false, it.goal_x});
    added = offset;
  }
  caret_moved();
  if (added) reveal({*added, *added});
}

int InputBaseState::page() const {
  float rows = bounds_.size.height / std::max(rows_.line_height(), 1.f);
  // At least one row, and few enough for the cast to int: 300 pixels with rows of 20 give 15. For
  // move_by_rows a page of 1 is the same as a single step.
  return std::max(static_cast<int>(std::min(rows, 1e6f)), 1);
}

}  // namespace ui_base::input
