/*
 * Turns the state of a text input into a layout and a picture, in steps that must run in order.
 * request_layout stores the window's text style and asks for a height, which for a field with a
 * row limit comes from laying the text out. prepaint measures the inline tokens, so that the rows
 * leave room for them, then settles rows and scroll place, and last puts the tokens where the rows
 * say. paint draws from those results. The selection and other ranges count bytes of the real
 * text; to_shown and from_shown convert to and from the masked text in the rows.
 */
#include "ui_base/input/element.h"

#include <algorithm>
#include <cmath>

#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "ui_base/input/input_handler.h"
#include "ui_base/theme.h"

namespace ui_base::input {

using namespace framework;

namespace {

/// The line below a misspelled word.
void paint_dots(const Bounds& word, float below, Window& window) {
  constexpr float kSize = 1.5f, kStep = 3;
  float y = std::round(word.top() + below);
  // A dot is drawn only where all of it fits: a word from 0 to 10 gets dots at 0, 3 and 6, as one
  // at 9 would end at 10.5.
  for (float x = word.left(); x + kSize <= word.right(); x += kStep)
    window.paint(Quad{.bounds = {{x, y}, {kSize, kSize}},
                      .fill = theme::Theme::current().misspelling,
                      .radii = Corners<float>::all(kSize / 2)});
}

/// One line around boxes that stand below each other.
void paint_outline(std::span<const Bounds> boxes, Hsla color, Window& window) {
  auto joins = [&](size_t i) {
    const Bounds &above = boxes[i - 1], &below = boxes[i];
    // Rounding may leave a fraction of a pixel between rows, so less than 1 counts as touching.
    // Boxes that do not overlap sideways get outlines of their own.
    return std::abs(above.bottom() - below.top()) < 1 && above.left() < below.right() &&
           below.left() < above.right();
  };
  // In the middle of a pixel a thin line is sharp.
  auto edge = [](float at) { return std::round(at) + 0.5f; };
  // Each turn takes the longest run [first, end) whose neighbours join and closes one path around
  // it.
  for (size_t first = 0, end = 0; first < boxes.size(); first = end) {
    for (end = first + 1; end < boxes.size() && joins(end);) ++end;
    // Only the last box pulls its bottom in, to keep the stroke inside. If it ends at 30, its line
    // is centred at 29.5; a box with another below keeps 30.5, where the top line of one that
    // begins at 30 lies too.
    auto bottom = [&](size_t i) { return edge(boxes[i].bottom()) - (i + 1 == end ? 1.f : 0.f); };
    PathBuilder path = PathBuilder::stroke({.width = 1});
    path.move_to({edge(boxes[first].left()), edge(boxes[first].top())});
    for (size_t i = first; i < end; ++i) {
      float right = edge(boxes[i].right()) - 1;
      path.line_to({right, edge(boxes[i].top())}).line_to({right, bottom(i)});
    }
    // Back up the left sides. The index is unsigned, so it is tested before it is lowered; a test
    // for i >= first would not end with first at 0.
    for (size_t i = end; i-- > first;) {
      float left = edge(boxes[i].left());
      path.line_to({left, bottom(i)}).line_to({left, edge(boxes[i].top())});
    }
    path.close();
    window.paint(PaintedPath{std::move(path).build(), {}, color});
  }
}

}  // namespace

// --- The element ---------------------------------------------------------------------------------

LayoutId InputElement::request_layout(Window& window) {
  return state_.update([&](InputBaseState& state) {
    state.style_ = window.text_style();
    // Rows stand at multiples of this height, so a fraction would add up: at 19.6 the fourth row
    // would start at 58.8, at 20 it starts at 60. With a row breaker the exact height stays.
    if (!state.rows_.has_breaker()) state.style_.line_height = std::round(state.style_.line_height);
    float line = state.style_.line_height;

    Style style;
    style.width = full();
    const TextareaMode* area = area_of(state.mode_);
    if (!area) {
      style.height = line;
      return window.request_layout(style, {});
    }
    style.min_height = line * static_cast<float>(area->least_rows());
    // Zero means no upper limit: the field fills the room it gets and scrolls, with least_rows as
    // its minimum.
    if (area->max_rows == 0) {
      style.height = full();
      style.grow = 1;
      return window.request_layout(style, {});
    }
    return window.request_measured_layout(
        style,
        [entity = state_](std::optional<float> width, std::optional<float>, AvailableSize room,
                          Window&) -> Size {
          // A settled width wins over the room on offer; with neither, the text is measured at
          // width 0.
          float used = width.value_or(room.width.definite().value_or(0));
          return {used, entity.update([&](InputBaseState& it) { return it.height_in(used); })};
        });
  });
}

void InputElement::prepaint(const Bounds& bounds, Window& window) {
  measure_tokens(window);
  state_.update([&](InputBaseState& state) { state.lay_out(bounds, window); });
  place_tokens(window);
}

void InputElement::paint(const Bounds&, Window& window) {
  state_.update([&](InputBaseState& state) { state.paint(window); });
  paint_tokens(window);
}

// --- Layout --------------------------------------------------------------------------------------

void InputBaseState::set_row_breaker(TextRows::Breaker breaker) {
  rows_.set_breaker(std::move(breaker));
  notify();
}

size_t InputBaseState::to_shown(size_t offset) const {
  // Each code point shows as one dot. In "aéb" offset 3 has two code points before it, so it
  // becomes twice the byte length of a dot.
  return masked_ ? text_.code_points_before(offset) * kDot.size() : offset;
}

size_t InputBaseState::from_shown(size_t offset) const {
  // The division rounds down, so an offset inside a dot leads to the start of its code point.
  return masked_ ? text_.offset_of_code_point(offset / kDot.size()) : text_.clip(offset);
}

Point InputBaseState::text_origin() const {
  // Scroll places are zero or negative and move the text left and up. Only the vertical one
  // springs beyond its limit. Text, boxes, carets and tokens share this rounded origin, so they
  // move together.
  float y = scroll_->place.y + overscroll_.displayed();
  return bounds_.origin + Point{std::round(scroll_->place.x), std::round(y)};
}

void InputBaseState::lay_out_text(float width) {
  // The text gets kCaretWidth less than the field, which leaves room for a caret behind the last
  // letter of a full row.
  TextRows::Look look{.run = style_.run(0),
                      .size = style_.size,
                      .line_height = style_.line_height,
                      .wraps = wraps(),
                      .width = std::max(width - kCaretWidth, 0.f),
                      .align = options_.align,
                      .keeps_side = options_.keeps_side,
                      .tab_width = tab_width(),
                      .hangs = std::holds_alternative<EditorMode>(mode_)};
  rows_.update(shown_text(), {text_version_, style_version_}, look);
  if (!text_.empty()) return;
  // From here on the text is empty, the one case in which paint_text takes the placeholder's rows.
  look.run.color = theme::Theme::current().muted_foreground;
  lay_out_placeholder(look);
}

/// One that is too long for its line ends in "…".
void InputBaseState::lay_out_placeholder(const TextRows::Look& look) {
  const std::pair wanted(look, placeholder_version_);
  if (laid_out_placeholder_ == wanted) return;
  laid_out_placeholder_ = wanted;
  const std::string all = options_.placeholder.str();
  std::string text = all;
  // Tries the whole text first, then one character less each turn. "Search files" becomes "Search
  // file…" and, if still too wide, shrinks on; cut behind the space it is "Search…", since
  // trimming closes the gap. With nothing left it stops, even if "…" does not fit.
  for (size_t left = foundation::count_characters(all);; --left) {
    // Each try is another text under the same look, so it needs a version of its own.
    placeholder_rows_.update(Text(text), {++placeholder_turn_}, look);
    if (look.wraps || left == 0 || placeholder_rows_.size().width <= look.width) return;
    const auto start = foundation::first_characters(all, left - 1);
    text = std::string(foundation::trimmed(start)) + "…";
  }
}

float InputBaseState::height_in(float width) {
  lay_out_text(width);
  // Needs a mode that has a text area; request_layout asks only then.
  const TextareaMode& area = *area_of(mode_);
  size_t least = area.least_rows();
  // With least 2 and max_rows 5, one row gives a height of 2 and seven rows give 5. A max_rows
  // below the least gives way to it, which also keeps the clamp's bounds in order.
  size_t rows = std::clamp(rows_.rows().size(), least, std::max(area.max_rows, least));
  return static_cast<float>(rows) * style_.line_height;
}

void InputBaseState::lay_out(const Bounds& bounds, Window& window) {
  Bounds area = bounds;
  // Capped at the full width, so the text area never gets a negative one.
  float beside = std::min(gutter_width(), bounds.size.width);
  auto* editor = std::get_if<EditorMode>(&mode_);
  if (!editor || !editor->gutter_at_end) area.origin.x += beside;
  area.size.width -= beside;
  // A text that stood beside the caret does so in the new size; what was scrolled away stays there.
  if (bounds_.size != area.size && has_focus_ && caret_bounds().intersects(bounds_))
    shows_caret_next_ = true;
  // The new bounds are stored only after the test above, which needs the old ones together with
  // the old rows.
  bounds_ = area;
  lay_out_text(area.size.width);
  Size text = rows_.size();
  // The extra width lets the end of the longest row scroll clear of the edge, caret included.
  text.width = std::ceil(text.width) + std::max(kCaretWidth, room_at_edge());
  scroll_->view = bounds;
  // Text 500 high with 20 of room below in an area of 200 gives 320, so place.y may go from -320
  // to 0. Wrapped text has nothing to scroll sideways.
  scroll_->limit = {wraps() ? 0 : std::max(text.width - area.size.width, 0.f),
                    std::max(text.height + room_below() - area.size.height, 0.f)};
  if (app().reduced_motion()) overscroll_.reset();
  if (overscroll_.is_moving() && overscroll_.step(window.frame_time()))
    window.request_animation_frame();
  // Stands behind the new rows, bounds and limits because show_place reads them all. Both requests
  // count once, and the caret's wins.
  if (std::exchange(shows_caret_next_, false))
    show_place(caret_range(), window);
  else if (shows_next_)
    show_place(*shows_next_, window);
  shows_next_.reset();
  auto within = [](float place, float limit) {
    return place < 0 && limit > 0 ? std::max(place, -limit) : 0.f;
  };
  // The limits may have shrunk with the text, and show_place leaves places beyond them for a range
  // that is not the caret's. With a limit of 320, -400 becomes -320 and 5 becomes 0.
  scroll_->place = {within(scroll_->place.x, scroll_->limit.x),
                    within(scroll_->place.y, scroll_->limit.y)};
  // A window that becomes smaller keeps the field in view that somebody writes in.
  const bool is_new = std::exchange(seen_window_, window.viewport_size()) != seen_window_;
  if (is_new && has_focus_) {
    Bounds line = caret_bounds();
    // The caret may be scrolled out of the field. Then the nearest line inside the field is
    // revealed instead. The inner max keeps the clamp valid when a line is taller than the field.
    line.origin.y = std::clamp(line.top(), bounds_.top(),
                               std::max(bounds_.bottom() - line.size.height, bounds_.top()));
    window.reveal(line.expand(8));
  }
  if (window.is_accessibility_active()) describe_rows(window);
  laid_out(window);
}

void InputBaseState::reveal(TextRange range) {
  // Takes back a caret request still waiting, which lay_out would prefer. The scrolling itself
  // waits for lay_out, where rows and bounds are current.
  shows_caret_next_ = false;
  shows_next_ = range;
  notify();
}

float InputBaseState::room_at_edge() const {
  if (rows_.has_breaker()) return 0;  // its letters stand where they are printed
  const bool is_from_left = options_.align == TextAlign::Start && (is_multiline() || !flips(0));
  // A quarter of the width at most, so the room at both edges leaves half of a narrow field: at a
  // width of 30 it is 7.5 on each side.
  return is_from_left ? std::min(10.f, bounds_.size.width / 4) : 0;
}

void InputBaseState::show_place(TextRange range, Window& window) {
  bool is_caret = range == caret_range();
  bool is_all = !text_.empty() && selection() == TextRange{0, text_.size()};
  // Selecting everything puts the caret at an end of the text, but the view stays where it is.
  if (is_caret && is_all) return;
  // at_row_end_ goes along only for the caret: at a wrap, one offset is both the end of a row and
  // the start of the next.
  Point caret = rows_.position({to_shown(range.end), is_caret && at_row_end_});
  Point& place = scroll_->place;
  float width = bounds_.size.width, height = bounds_.size.height;

  // A little of what follows shows too, but nothing moves away below a pressed pointer.
  const float room = drag_ ? 0 : room_at_edge();
  const float last = std::max(width - std::max(kCaretWidth, room), room);
  // Moves no further than needed. With width 200, room 10 and the caret at 300, place.x must lie
  // between -290 and -110, so a view at 0 goes to -110 and the caret shows at 190.
  place.x = std::clamp(place.x, room - caret.x, last - caret.x);
  // Of something longer, the start matters more.
  if (!is_caret) place.x = std::max(place.x, room - rows_.position({to_shown(range.start)}).x);

  float line = rows_.line_height(), seen = std::floor(height / line);
  // Rows kept free above and below the target: three in a field of 24 rows or more, otherwise one,
  // and none below three rows or in a single line.
  float above = std::min(seen >= 24 ? 3 * line : line, seen * line / 2);
  if (!is_multiline() || seen < 3) above = 0;
  float lowest = std::max(height - line - above, 0.f);
  // With lines of 20 in a height of 200, above is 20 and lowest 160. A caret at 400 moves a view
  // at 0 to -240, which leaves one row free below it. The min keeps the bounds in order in a low
  // field.
  place.y = std::clamp(place.y, std::min(above, lowest) - caret.y, lowest - caret.y);

  if (!has_focus_ || !is_caret) return;
  auto within = [](float at, float limit) { return std::clamp(at, -limit, 0.f); };
  // caret_bounds reads the scroll place, so it is limited before the window is asked. A caret at x
  // 0 with room 10 has just set place.x to 10, which goes back to 0.
  place = {within(place.x, scroll_->limit.x), within(place.y, scroll_->limit.y)};
  window.reveal(caret_bounds().expand(8));
}

// Gives one box for the whole range, in window coordinates, or nothing if there are no rows or the
// range is scrolled out above or below. Over several rows it reaches to the right edge and down to
// the end of the last: from y 20 to 60 with lines of 20 it is 60 high.
std::optional<Bounds> InputBaseState::bounds_of(TextRange range) const {
  if (rows_.is_empty()) return std::nullopt;
  Point start = rows_.position({to_shown(range.start)}),
        end = rows_.position({to_shown(range.end)});
  bool is_one_row = start.y == end.y;
  float width = is_one_row ? std::max(end.x - start.x, 0.f) : bounds_.size.width - start.x;
  Bounds found{text_origin() + start, {width, end.y + rows_.line_height() - start.y}};
  bool is_seen = found.bottom() > bounds_.top() && found.top() < bounds_.bottom();
  return is_seen ? std::optional(found) : std::nullopt;
}

Bounds InputBaseState::caret_bounds() const {
  // Needs at least one selection. With several carets, the first one stands for the input.
  Point at = rows_.position(caret_of(selections_.front()));
  return {text_origin() + at, {kCaretWidth, rows_.line_height()}};
}

// --- Painting ------------------------------------------------------------------------------------

void InputBaseState::paint(Window& window) {
  const Edges<float>& insets = options_.insets;
  // Negative insets widen the mask: scrolled text shows through all of the padding above and
  // below, but at most 2 pixels to the sides.
  Bounds seen = bounds_.inset(
      {-insets.top, -std::min(insets.right, 2.f), -insets.bottom, -std::min(insets.left, 2.f)});
  // Stands outside the mask, which would cut off what lies beside the text.
  paint_beside(window);
  window.with_content_mask({seen}, [&] {
    // Later layers cover earlier ones, so highlights must come before the text and carets after
    // it.
    paint_ground(window);
    paint_highlights(window);
    paint_text(window);
    paint_carets(window);
  });
  if (focus_.is_focused(window) && can_edit()) {
    window.handle_text_input(focus_, std::make_shared<InputHandler>(handle(this), bounds_));
    // Tells the window only when the caret's box differs from the one told last.
    if (std::exchange(told_caret_, caret_bounds()) != told_caret_) window.text_input_changed();
  }
  if (drag_ || has_focus_) listen_to_drag(window);
}

TextRange InputBaseState::visible_range() const {
  if (rows_.is_empty()) return {};
  float line = rows_.line_height(), top = -scroll_->place.y;
  auto rows = rows_.rows();
  auto row_at = [&](float y) {
    // Clamped before the cast, because a negative or huge float has no defined value as size_t.
    // With lines of 20, a y of 45 is row 2; a y past the end gives the last row.
    auto row = static_cast<size_t>(std::clamp(y / line, 0.f, 1e9f));
    return rows[std::min(row, rows.size() - 1)];
  };
  return {from_shown(row_at(top).start), from_shown(row_at(top + bounds_.size.height).end)};
}

void InputBaseState::for_each_box(TextRange range, FunctionRef<void(const Bounds&)> f) const {
  Point origin = text_origin();
  // The 100 pixels beyond the view keep the cut edge of a long outline out of sight, as long as
  // the insets are smaller.
  for (const Bounds& box : rows_.boxes(to_shown(range)))
    if (Bounds in_window = box.moved(origin);
        in_window.bottom() > bounds_.top() - 100 && in_window.top() < bounds_.bottom() + 100)
      f(in_window);
}

void InputBaseState::paint_highlights(Window& window) const {
  const auto& theme = theme::Theme::current();
  TextRange seen = visible_range();
  for (const auto& [layer, highlights] : highlights_)
    highlights.for_each_in(seen, [&](const HighlightDecoration& it) {
      Hsla color = it.color.value_or(theme.match);
      // Collected first, as an outline has to know which boxes touch.
      std::vector<Bounds> boxes;
      for_each_box(it.range, [&](const Bounds& box) { boxes.push_back(box); });
      if (it.is_outline) return paint_outline(boxes, color, window);
      for (const Bounds& box : boxes) window.paint(Quad{.bounds = box, .fill = color});
    });
  // Matches of another text version would mark the wrong bytes, so they stay hidden until the
  // search has caught up.
  if (!search_.open || searched_version_ != text_version_ || !window.is_active()) return;
  // Relies on matches sorted by their ends. If the view starts at 100, a match 80–95 is skipped
  // and one that ends at 100 is the first.
  auto match = std::ranges::lower_bound(search_.matches, seen.start, {}, &TextRange::end);
  for (; match != search_.matches.end() && match->start <= seen.end; ++match) {
    bool is_current = match - search_.matches.begin() == static_cast<long>(search_.current_match);
    for_each_box(*match, [&](const Bounds& box) {
      window.paint(Quad{.bounds = box, .fill = theme.match});
      if (is_current)
        window.paint(Quad{.bounds = box,
                          .border_widths = Edges<float>::all(1),
                          .border_color = theme.foreground});
    });
  }
}

void InputBaseState::paint_text(Window& window) const {
  const auto& theme = theme::Theme::current();
  Point origin = text_origin();
  auto paint_boxes = [&](TextRange range, auto paint) { for_each_box(range, paint); };

  // Painted before the text so that the letters stay on top. During a composition the line under
  // the marked text takes its place.
  if (is_focused(window) && window.is_active() && !composition_)
    for (const Selection& it : selections_)
      paint_boxes(it.range(), [&](const Bounds& box) {
        window.paint(Quad{.bounds = box, .fill = theme.selection});
      });

  const TextRows& rows = text_.empty() ? placeholder_rows_ : rows_;
  float line = rows.line_height();
  for (size_t i = 0; i < rows.rows().size(); ++i) {
    const TextRows::Row& row = rows.rows()[i];
    Point at = origin + Point{row.x, static_cast<float>(i) * line};
    // Rows within the insets still show through the mask, so they count as visible. Rows go
    // downwards, so the first one below ends the loop.
    if (at.y + line < bounds_.top() - options_.insets.top) continue;
    if (at.y > bounds_.bottom() + options_.insets.bottom) break;
    window.paint_line(row.line, at, line);
  }

  auto& system = app().text_system();
  // Measured from the top of a row to 2 pixels under the baseline; shared by the dots and the
  // composition's line.
  float below = system.baseline_offset(system.resolve(style_.font), style_.size, line) + 2;
  for (TextRange word : misspellings()) {
    // It may still become right.
    bool is_being_typed = has_focus_ && selection() == TextRange{word.end, word.end};
    if (!is_being_typed)
      paint_boxes(word, [&](const Bounds& box) { paint_dots(box, below, window); });
  }

  if (!composition_) return;
  paint_boxes(composition_->marked, [&](const Bounds& box) {
    window.paint(Quad{.bounds = {{box.left(), std::round(box.top() + below)}, {box.size.width, 1}},
                      .fill = style_.color});
  });
}

void InputBaseState::paint_carets(Window& window) const {
  if (!focus_.is_focused(window) || !window.is_active() || options_.disabled) return;
  if (!blink_->is_visible()) return;
  for (const Selection& it : selections_) {
    Point at = text_origin() + rows_.position(caret_of(it));
    at.x = std::round(at.x);
    // One pixel shorter at each end than the row, so carets in neighbouring rows do not touch.
    window.paint(Quad{.bounds = {at + Point{0, 1}, {kCaretWidth, rows_.line_height() - 2}},
                      .fill = theme::Theme::current().caret});
  }
}

void InputBaseState::listen_to_drag(Window& window) {
  window.on_event<MoveEvent>(listener([this](const MoveEvent& event, Phase phase) {
    // Acts in the capture phase, before the elements below the pointer get the event, so a drag
    // goes on outside the field.
    if (!drag_ || phase != Phase::Capture) return;
    if (event.held == PointerButton::Left)
      drag(event.position);
    else
      end_drag();
  }));
  window.on_event<ReleaseEvent>(listener([this](const ReleaseEvent&, Phase phase) {
    if (phase == Phase::Capture) end_drag();
  }));
}

}  // namespace ui_base::input
