/*
 * Turns presses, drags, wheels and touches into carets, selections and scrolling. A left press
 * puts down the selection and sets drag_, which knows the part that stays selected; later moves go
 * through drag to extend_drag, and end_drag closes it. Near the edges scroll_for_drag moves the
 * text and extends the selection again. A finger that holds starts the same kind of drag and then
 * leaves handles at the ends, which can drag the selection anew. touched_ remembers the selection
 * the handles belong to and has to stay equal to it, or they end.
 */
#include <algorithm>
#include <cmath>

#include "ui_base/global_state.h"
#include "ui_base/input/state.h"
#include "ui_base/touch_selection.h"

namespace ui_base::input {

using namespace framework;

namespace {

constexpr float kScrollZone = 16;  // at the edges, while a selection is dragged
constexpr float kClickReach = 4;   // a click may move so far

/// How fast a text scrolls below a pointer so far inside the zone or beyond it, in pixels a frame.
float drag_speed(float distance) {
  // That is 12 at no distance, 38 at 48 pixels, and 64 from 96 pixels on.
  return 12 + 52 * std::min(distance / 96, 1.f);
}

}  // namespace

CaretPlace InputBaseState::place_at(Point in_window) const {
  CaretPlace place = rows_.place_at(in_window - text_origin());
  place.offset = clip_caret(from_shown(place.offset));
  return place;
}

// The range that a double or triple click takes. It reads drag_->unit, so that has to be set
// before the call.
TextRange InputBaseState::unit_at(size_t offset) const {
  if (masked_) return {0, text_.size()};
  if (drag_ && drag_->unit == DragUnit::Line) {
    TextRange line = text_.line_around(offset);
    // Lines include their break, if there is one: in "ab\ncd" the first goes from 0 to 3, the
    // second from 3 to 5.
    return {line.start > 0 ? line.start : start_before(offset),
            std::min(line.end + 1, text_.size())};
  }
  // Behind the last word of a line, that word is meant.
  TextRange line = text_.line_around(offset);
  if (offset == line.end && offset > line.start) offset = text_.previous_character(offset);
  return offset == line.end ? line : text_.word_at(offset).value_or(TextRange{offset, offset});
}

TextRange InputBaseState::word_under(Point finger) const {
  if (masked_) return {0, text_.size()};
  CaretPlace place = place_at(finger);
  TextRange caret{place.offset, place.offset};
  auto letter = rows_.character_at(finger - text_origin());
  if (!letter) return caret;
  TextRange word = text_.word_at(from_shown(*letter)).value_or(caret);
  if (shows_tokens()) word = around_tokens(word);
  bool is_blank = text_.slice(word).find_first_not_of(" \t\r\n") == std::string_view::npos;
  return is_blank ? caret : word;
}

void InputBaseState::press(const PressEvent& event, Window& window) {
  if (window.default_prevented()) return;
  bool is_left = event.button == PointerButton::Left;
  bool is_middle = event.button == PointerButton::Middle;
  if (!is_left && !is_middle && event.button != PointerButton::Right) return;
  global_state::GlobalState::update([](auto& state) { state.pointer_press_taken = true; });
  window.prevent_default();
  commit_composition();
  focus(window);
  pressed_at_ = event.position;
  was_dragged_ = false;
  // Before the first layout there is nothing to point at.
  if (rows_.is_empty() || press_beside(event)) return;
  CaretPlace place = place_at(event.position);
  history_.end_step();

  // A tap on what a finger has selected is about that.
  bool is_on_touched = event.is_touch && event.click_count == 1 && handles(window) &&
                       touched_->start < place.offset && place.offset < touched_->end;
  // The selection is left as it is. touched_ could be read above because handles comes before it
  // in the condition, and has an answer only if touched_ is set.
  if (is_on_touched) return offer_handles(window);

  // The task runs on after this returns; the press itself moves no caret here.
  if (is_middle) return spawn(drop_selection(place.offset)).detach();
  if (!is_left) {
    // The menu is about the selection, if the press was on it or in the empty room behind it.
    bool is_inside = std::ranges::any_of(selections_, [&](const Selection& it) {
      return !it.empty() && it.start <= place.offset && place.offset <= it.end;
    });
    if (is_inside) {
      // Set without caret_moved, which would clear it again.
      menu_place_ = place.offset;
      return;
    }
    selections_ = {Selection::caret(selections_.front().id, place.offset)};
    at_row_end_ = place.at_row_end;
    return caret_moved();
  }

  // Alt adds a caret that becomes the primary one; with Shift as well, only the caret at the press
  // remains. Dragging on replaces either with a column.
  bool is_block = event.modifiers.alt && is_multiline() && event.click_count == 1;
  if (is_block && !event.modifiers.shift) {
    selections_.push_back(Selection::caret(next_selection_++, place.offset));
    std::iter_swap(selections_.begin(), selections_.end() - 1);
    normalize(selections_);
  } else {
    selections_.resize(1);
  }
  // Taken only now, as adding or removing selections above may move the elements.
  Selection& selection = selections_.front();
  selection.goal_x.reset();
  drag_ = Drag{.pointer = event.position};
  if (event.click_count >= 2) {
    drag_->unit = event.click_count == 2 ? DragUnit::Word : DragUnit::Line;
    // The letter's right half counts as well, though the caret goes behind it.
    const auto letter = rows_.character_at(event.position - text_origin());
    // The clicked unit stays selected wherever the pointer goes, since extend_drag includes the
    // origin.
    drag_->origin = unit_at(clip_caret(letter.value_or(place.offset)));
    selection = {selection.id, drag_->origin.start, drag_->origin.end};
    at_row_end_ = false;
    if (event.is_touch) offer_handles(window);
    return caret_moved();
  }
  // Measured from the origin of the text and not of the window, so that the corner stays with the
  // text when it scrolls.
  if (is_block) drag_->corner = event.position - text_origin();
  if (is_block || !event.modifiers.shift) selection = Selection::caret(selection.id, place.offset);
  selection.extend_to(place.offset);
  drag_->origin = {selection.anchor(), selection.anchor()};
  at_row_end_ = place.at_row_end;
  caret_moved();
}

void InputBaseState::drag(Point pointer) {
  Point way = pointer - pressed_at_;
  // The sum of both directions counts, so 3 across and 2 down is a drag. It stays one even if the
  // pointer comes back.
  if (std::abs(way.x) + std::abs(way.y) > kClickReach) was_dragged_ = true;
  drag_->pointer = pointer;
  extend_drag();
  // How fast it goes follows from where the pointer is by then.
  drag_scroll_.run(0, weak(this), [](InputBaseState& it, float) { return it.scroll_for_drag(); });
}

void InputBaseState::extend_drag() {
  if (drag_->corner) {
    // A click that adds a caret may tremble.
    if (was_dragged_) select_column(*drag_->corner, drag_->pointer - text_origin());
    return;
  }
  CaretPlace place = place_at(drag_->pointer);
  // The origin follows the finger, so the selection stays empty and only its caret moves.
  if (drag_->moves_caret) drag_->origin = {place.offset, place.offset};
  TextRange unit{place.offset, place.offset}, origin = drag_->origin;
  if (drag_->unit != DragUnit::Character) {
    const auto letter = rows_.character_at(drag_->pointer - text_origin());
    unit = unit_at(clip_caret(letter.value_or(place.offset)));
  }
  Selection& selection = selections_.front();
  Selection before = selection;
  // Spans the origin and the unit: from a word at 4 to 9, going back to one at 0 to 3 gives 0 to 9
  // reversed, and going on to one at 10 to 14 gives 4 to 14.
  selection.start = std::min(unit.start, origin.start);
  selection.end = std::max(unit.end, origin.end);
  selection.reversed = unit.start < origin.start;
  // Moves that change nothing end here, without a call of caret_moved.
  if (selection == before) return;
  at_row_end_ = place.at_row_end;
  normalize(selections_);
  // Otherwise handles would find a selection other than the touched one and give up.
  if (drag_->moves_handle) touched_ = this->selection();
  caret_moved();
  shows_caret_next_ = false;  // dragging scrolls at its own pace
}

// Gives each row between the two points, apart from gaps, a selection from the x of one point to
// that of the other. Together they replace the selections there were.
void InputBaseState::select_column(Point from, Point to) {
  size_t first = rows_.row_at(from.y), last = rows_.row_at(to.y);
  Selections block;
  for (size_t row = std::min(first, last); row <= std::max(first, last); ++row) {
    if (rows_.rows()[row].is_gap) continue;
    auto offset_at = [&](float x) {
      return clip_caret(from_shown(rows_.place_in_row(row, x).offset));
    };
    size_t anchor = offset_at(from.x), head = offset_at(to.x);
    block.push_back(Selection::caret(next_selection_++, anchor));
    block.back().extend_to(head);
    // A line that ends before the block has its caret in the block all the same.
    if (has_columns() && anchor == head && head == from_shown(rows_.rows()[row].end))
      block.back().past_end = rows_.columns_past_end(row, std::min(from.x, to.x));
  }
  if (block.empty()) return;
  // The primary one is where the pointer is.
  if (last > first) std::swap(block.front(), block.back());
  // Ids are left out: the block gets new ones on each move and would never equal the present
  // selections.
  auto place = [](const Selection& it) { return std::tuple(it.start, it.end, it.past_end); };
  normalize(block);
  if (std::ranges::equal(block, selections_, {}, place, place)) return;
  selections_ = std::move(block);
  at_row_end_ = false;
  caret_moved();
  shows_caret_next_ = false;
}

void InputBaseState::end_drag() {
  drag_scroll_.stop();
  // Without a drag there is nothing to offer. With one, the selection is offered once here and not
  // at each move.
  if (!std::exchange(drag_, std::nullopt)) return;
  offer_selection();
  notify();
}

bool InputBaseState::scroll_for_drag() {
  if (!drag_) return false;
  Point at = drag_->pointer, by;
  if (is_multiline()) {
    // In a low area the zones shrink, so that half of the height stays free of them: 40 pixels
    // have zones of 10.
    float zone = std::min(kScrollZone, bounds_.size.height / 4);
    float above = bounds_.top() + zone - at.y, below = at.y - (bounds_.bottom() - zone);
    if (above > 0) by.y = drag_speed(above);
    if (below > 0) by.y = -drag_speed(below);
  } else {
    // A single line scrolls only when the pointer is beyond its edges, and at a quarter of the
    // speed.
    float left = bounds_.left() - at.x, right = at.x - bounds_.right();
    if (left > 0) by.x = drag_speed(left) / 4;
    if (right > 0) by.x = -drag_speed(right) / 4;
  }
  auto after = scrolled_by(by);
  // The text can go no further this way; the next move of the pointer tries again through drag.
  if (!after) return false;
  scroll_->place = *after;
  // The text has moved under the pointer, so another place may be below it even if it rests.
  extend_drag();
  notify();
  return true;
}

// Scroll places run from -limit to 0, so going down is negative. With a limit of 100, -30 from -90
// gives -100, and from -100 gives nothing.
std::optional<Point> InputBaseState::scrolled_by(Point pixels) const {
  Point after{std::clamp(scroll_->place.x + pixels.x, -scroll_->limit.x, 0.f),
              std::clamp(scroll_->place.y + pixels.y, -scroll_->limit.y, 0.f)};
  return after == scroll_->place ? std::nullopt : std::optional(after);
}

void InputBaseState::scroll_by_gesture(Point pixels, std::optional<GesturePhase> phase,
                                       Window& window) {
  bool is_upright = std::abs(pixels.y) >= std::abs(pixels.x);
  // A text that is longer than its area keeps the gesture at its ends, too: what lies around would
  // jump away from whoever reads. A row that is cut off a little is no reason.
  float beyond = is_upright ? scroll_->limit.y : scroll_->limit.x;
  bool is_longer = beyond >= rows_.line_height();
  if (!is_longer && !scrolled_by(pixels)) return;
  if (!window.claim_gesture(entity_id())) return;
  window.stop_propagation();
  scrolled();
  if (phase && is_upright && is_longer && !app().reduced_motion()) {
    bool changed = overscroll_.on_wheel(*phase, pixels.y, bounds_.size.height, app().now(),
                                        ScrollHandle(scroll_));
    if (changed) notify();
    // The overscroll was given this part already; left in, it would be applied a second time
    // below.
    pixels.y = 0;
  } else {
    overscroll_.reset();
  }
  auto after = scrolled_by(pixels);
  if (!after) return;
  scroll_->place = *after;
  notify();
}

void InputBaseState::wheel(const WheelEvent& event, Window& window) {
  Point by = event.pixels(rows_.line_height());
  if (event.modifiers.shift && by.x == 0) std::swap(by.x, by.y);
  // A wheel that turns downwards is meant for what lies around a single line.
  if (!is_multiline() && std::abs(by.x) <= std::abs(by.y)) return;
  // A wheel with notches stops hard.
  scroll_by_gesture(by, event.in_lines ? std::nullopt : std::optional(event.phase), window);
}

void InputBaseState::touch(const TouchEvent& event, Window& window) {
  if (!event.is_hold) {
    // The first event counts from where the finger came down, later ones from the last position,
    // so no part of the way is lost.
    Point from = event.phase == GesturePhase::Began ? event.start : touched_at_;
    touched_at_ = event.position;
    return scroll_by_gesture(event.position - from, event.phase, window);
  }
  if (options_.disabled) return;
  // A finger that rests on a word selects it, and goes on from there. Elsewhere it moves the caret.
  if (event.phase == GesturePhase::Began) {
    if (rows_.is_empty() || !window.claim_gesture(entity_id())) return;
    window.stop_propagation();
    touch_selection::hide(window);
    commit_composition();
    focus(window);
    drag_ = Drag{.unit = DragUnit::Word, .pointer = event.start};
    TextRange word = word_under(event.start);
    drag_->origin = word;
    // Without a word there is nothing to keep selected, so the drag only carries the caret along.
    drag_->moves_caret = word.empty();
    if (word.empty()) drag_->unit = DragUnit::Character;
    selections_ = {{selections_.front().id, word.start, word.end}};
    return caret_moved();
  }
  if (event.phase == GesturePhase::Moved && drag_) return drag(event.position);
  // Comes before the handles are offered, since move_handle begins a drag of its own only when
  // none is under way.
  end_drag();
  offer_handles(window);
}

void InputBaseState::offer_handles(Window& window) {
  using namespace touch_selection;
  // Set before show, because the ends come from handles, which compares it with the selection.
  touched_ = selection();
  // The callbacks hold the input weakly, as they may outlive it. Then there are no ends, and a
  // moved handle stays what it was.
  auto self = weak(this);
  show({.ends = [self](Window& it) -> std::optional<Ends> {
          auto state = self.upgrade();
          return state ? state->handles(it) : std::nullopt;
        },
        .move =
            [self](Handle handle, Point to, Window&) {
              return self.update([&](InputBaseState& it) { return it.move_handle(handle, to); })
                  .value_or(handle);
            },
        .let_go = [self](Window&) { self.update([](InputBaseState& state) { state.end_drag(); }); },
        .run =
            [self](Command command, Window& it) {
              // The handles stay and go around the whole text, so touched_ has to follow the
              // selection.
              if (command == Command::SelectAll) {
                self.update([&](InputBaseState& state) {
                  state.select_all();
                  state.touched_ = state.selection();
                });
                return;
              }
              auto state = self.upgrade();
              if (!state) return;
              const FocusHandle& focus = state->focus_handle();
              if (command == Command::Cut) it.dispatch_from(focus, ::input::Cut{});
              if (command == Command::Copy) it.dispatch_from(focus, ::input::Copy{});
              if (command == Command::Paste) it.dispatch_from(focus, ::input::Paste{});
              touch_selection::hide(it);
            }},
       window);
}

bool InputBaseState::hide_handles(Window& window) {
  // Handles that do not belong to the present selection of this input are left alone.
  if (!touch_selection::current(window) || !handles(window)) return false;
  touched_.reset();
  touch_selection::hide(window);
  return true;
}

std::optional<touch_selection::Ends> InputBaseState::handles(const Window& window) const {
  using touch_selection::Command;
  // Whatever else changed the selection has ended it.
  if (!touched_ || *touched_ != selection() || !is_focused(window)) return std::nullopt;
  // An end that is scrolled out of sight has no box. One pixel of leeway at the sides keeps a
  // caret on the very edge.
  auto caret = [&](size_t offset) -> std::optional<Bounds> {
    Bounds box{text_origin() + rows_.position({to_shown(offset), false}), {0, rows_.line_height()}};
    bool is_seen = box.top() < bounds_.bottom() && box.bottom() > bounds_.top() &&
                   box.left() >= bounds_.left() - 1 && box.left() <= bounds_.right() + 1;
    return is_seen ? std::optional(box) : std::nullopt;
  };
  touch_selection::Ends ends{caret(touched_->start), caret(touched_->end), {}};
  if (can_edit() && can_copy()) ends.commands.push_back(Command::Cut);
  if (can_copy()) ends.commands.push_back(Command::Copy);
  if (can_edit()) ends.commands.push_back(Command::Paste);
  if (!text_.empty() && *touched_ != TextRange{0, text_.size()})
    ends.commands.push_back(Command::SelectAll);
  return ends;
}

touch_selection::Handle InputBaseState::move_handle(touch_selection::Handle handle, Point to) {
  using touch_selection::Handle;
  TextRange before = selection();
  if (!drag_) {
    // The end that is not held becomes the origin, which extend_drag keeps in the selection.
    size_t other = handle == Handle::Start ? before.end : before.start;
    drag_ = Drag{.origin = {other, other}, .pointer = to, .moves_handle = true};
  }
  drag(to);
  // The ends never meet: there would be nothing left to hold.
  if (selection().empty()) {
    Selection& selection = selections_.front();
    selection.start = before.start, selection.end = before.end;
    selection.reversed = handle == Handle::Start;
  }
  touched_ = selection();
  // The ends may have crossed: with 5 to 9 held at the start, a move to 12 gives 9 to 12, and the
  // finger now holds the end.
  return selections_.front().reversed ? Handle::Start : Handle::End;
}

}  // namespace ui_base::input
