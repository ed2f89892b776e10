/*
 * Measures and paints what surrounds the text, and takes presses on it. gutter_width stores
 * gutter_ and icons_, from which gutter_bounds and gutter_places derive the place of each part, so
 * it has to run before them. laid_out then sets the hitboxes that paint_beside uses for the
 * pointer's shape. paint_ground and paint_beside walk the rows in view through
 * for_each_visible_row, and press_beside uses the same walk and the same boxes, so that what is
 * drawn is also what can be pressed.
 */
#include <algorithm>
#include <cmath>

#include "framework/elements.h"
#include "framework/path.h"
#include "ui_base/highlight_theme.h"
#include "ui_base/input/code_editor.h"
#include "ui_base/theme.h"

// How a code editor looks beyond its text: the numbers of its lines, folds, marks and guides.

namespace ui_base::input {

using namespace framework;

namespace {

// The chevron is 4 narrower than its column, which leaves 2 on either side; press_beside accepts
// the whole column.
constexpr float kGutterGap = 10, kFoldWidth = 18, kChevron = 14, kStrip = 16;
/// In bytes. Longer lines stay plain: colours would take more than a key's time.
constexpr size_t kLongestColored = 10'000;
constexpr float kColumnGap = 4;                  // beside the owner's column
constexpr float kIconRoom = 0.8f, kIcon = 0.6f;  // of a row's height

Hsla color_of(Diagnostic::Severity severity) {
  const auto& theme = theme::Theme::current();
  switch (severity) {
    case Diagnostic::Severity::Error:
      return theme.misspelling;
    case Diagnostic::Severity::Warning:
      return rgb(0xb7791f);
    case Diagnostic::Severity::Information:
      return rgb(0x2b6cb0);
    case Diagnostic::Severity::Hint:
      break;
  }
  return theme.muted_foreground;
}

/// Those that the theme gives source text; most give none.
const theme::HighlightThemeStyle& editor_colors() {
  // Static, because a reference to it is returned when the theme has no highlight.
  static const theme::HighlightThemeStyle none;
  const auto& theme = theme::Theme::current();
  return theme.highlight ? *theme.highlight : none;
}

// Drawn on a grid of 24 units as an arrow pointing down. Swapping x and y turns it to the right
// for a folded line: the tip at 12,15 moves to 15,12.
void paint_chevron(const Bounds& box, bool is_folded, Hsla color, Window& window) {
  float unit = box.size.width / 24;
  auto at = [&](float x, float y) { return is_folded ? Point{y, x} * unit : Point{x, y} * unit; };
  PathBuilder path = PathBuilder::stroke({.width = 2 * unit, .round = true});
  path.move_to(at(6, 9)).line_to(at(12, 15)).line_to(at(18, 9));
  window.paint(PaintedPath{std::move(path).build(), box.origin, color});
}

}  // namespace

float CodeEditor::room_below() const {
  // One that grows with its text shows all of it.
  if (editor_mode().area.max_rows > 0) return 0;
  // Lets the last line scroll up to the middle of the view, but leaves three rows at least: with
  // rows of 20, a view of 300 gets 150 and one of 80 gets 60.
  return std::max(3 * rows_.line_height(), bounds_.size.height / 2);
}

// The gutter lies outside bounds_, which holds the text alone.
Bounds CodeEditor::gutter_bounds() const {
  float left = editor_mode().gutter_at_end ? bounds_.right() : bounds_.left() - gutter_;
  return {{left, bounds_.top()}, {gutter_, bounds_.size.height}};
}

void CodeEditor::laid_out(Window& window) {
  // Boxes belong to one layout. Without this reset a link that is gone would keep its pointer
  // shape.
  gutter_box_.reset(), link_box_.reset();
  if (gutter_ > 0) gutter_box_ = window.insert_hitbox(gutter_bounds());
  // Alt rules out the link here just as it does in follow_link.
  if (links_.empty() || window.modifiers().alt) return;
  if (auto link = bounds_of(link_range_)) link_box_ = window.insert_hitbox(*link);
}

std::vector<Highlight> CodeEditor::styles_in(TextRange line) const {
  std::vector<Highlight> found;
  // Cuts a range of the whole text down to this line and counts from the line's start: for a line
  // from 100 to 120, a range from 95 to 105 becomes 0 to 5. Ranges that only touch the line are
  // left out.
  auto add = [&](TextRange range, Highlight style) {
    if (range.end <= line.start || range.start >= line.end) return;
    style.start = std::max(range.start, line.start) - line.start;
    style.end = std::min(range.end, line.end) - line.start;
    found.push_back(std::move(style));
  };
  // The theme's text colour covers the whole line and goes in first, ahead of the styles for
  // single parts.
  if (auto text = editor_colors().editor_foreground) add(line, {.color = text});
  auto add_decoration = [&](const StyleDecoration& it) { add(it.range, it.style); };
  if (line.length() <= kLongestColored) tokens_.for_each_in(line, add_decoration);
  colors_.for_each_in(line, add_decoration);
  std::ranges::move(InputBaseState::styles_in(line), std::back_inserter(found));
  if (!links_.empty())
    add(link_range_, {.color = theme::Theme::current().link, .underline = Underline{}});
  diagnostics_.for_each_in(line, [&](const Diagnostic& it) {
    add(it.range, {.underline = Underline{1, color_of(it.severity), true}});
  });
  return found;
}

float CodeEditor::tab_width() const {
  auto& system = app().text_system();
  float space = system.advance(system.resolve(style_.font), style_.size, U' ');
  // At least one space wide, even for an indent size of 0: paint_ground steps by this width and
  // would not get ahead with steps of 0.
  return space * static_cast<float>(std::max<size_t>(editor_mode().area.indent_size, 1));
}

float CodeEditor::gutter_width() {
  gutter_ = 0;
  const EditorMode& mode = editor_mode();
  if (mode.line_numbers) {
    auto& system = app().text_system();
    // Room for three digits is kept from the start, so the text does not shift as a short file
    // grows. From 1000 lines on there is one more for each power of ten: 25,000 is divided twice
    // and gives 5.
    size_t digits = 3;
    for (size_t lines = text_.line_count(); lines >= 1000; lines /= 10) ++digits;
    float digit = system.advance(system.resolve(style_.font), style_.size, U'0');
    gutter_ = digit * static_cast<float>(digits);
  }
  // Icons get room only beside line numbers; without them icons_ stays 0 and paint_line_marks
  // draws a bar instead.
  bool has_icons = std::ranges::any_of(line_marks_, [](auto& it) { return !it.icon.empty(); });
  icons_ = mode.line_numbers && has_icons ? std::round(style_.line_height * kIconRoom) : 0;
  gutter_ += icons_;
  if (line_column_.width > 0) gutter_ += line_column_.width + kColumnGap;
  if (mode.folding) gutter_ += kFoldWidth;
  // The gap to the text is added only if there is something to keep apart.
  if (gutter_ > 0) gutter_ += kGutterGap;
  return gutter_;
}

// Has to give out the same widths that gutter_width added up; a part added to one must be added to
// the other.
CodeEditor::GutterPlaces CodeEditor::gutter_places() const {
  const Bounds gutter = gutter_bounds();
  float used = kGutterGap;
  // From the text outwards, on whichever side it is.
  auto next = [&](float width) {
    float start = used;
    used += width;
    // A part that lies left of the text starts at its far edge, so its own width is already taken
    // off; right of the text it starts where the last one ended.
    return editor_mode().gutter_at_end ? gutter.left() + start : gutter.right() - used;
  };
  GutterPlaces at;
  at.folds = next(editor_mode().folding ? kFoldWidth : 0);
  at.column = next(line_column_.width > 0 ? line_column_.width + kColumnGap : 0);
  // The numbers get what the others leave: in a gutter of 60 with the gap of 10 and folds of 18,
  // without column or icons, 32 remain.
  at.numbers_width = gutter_ - used - icons_;
  at.numbers = next(at.numbers_width);
  at.icons = next(icons_);
  return at;
}

// Calls f with the index, the row and its top left corner for the rows in view, from top to
// bottom. Work per frame thus depends on the height of the view and not on the length of the text.
template <class F>
void CodeEditor::for_each_visible_row(F f) const {
  auto rows = rows_.rows();
  float line = rows_.line_height();
  Point origin = text_origin();
  // Rows are equally high, so the first one is a division: with the view at 100, the text's origin
  // at 40 and rows of 20 it is row 3. The clamp comes before the cast because a negative float has
  // no defined value as size_t.
  auto first = static_cast<size_t>(std::clamp((bounds_.top() - origin.y) / line, 0.f, 1e9f));
  for (size_t i = first; i < rows.size(); ++i) {
    Point at = origin + Point{rows[i].x, static_cast<float>(i) * line};
    if (at.y > bounds_.bottom()) break;
    f(i, rows[i], at);
  }
}

// Shared by painting and pressing, so the pill that stands for folded lines is hit where it is
// seen.
Bounds CodeEditor::placeholder_bounds(size_t row) const {
  const TextRows::Row& it = rows_.rows()[row];
  float line = rows_.line_height();
  Point at = text_origin() + Point{it.x + it.line.width() + 6, static_cast<float>(row) * line};
  return {at + Point{0, std::round(line / 4)}, {20, std::round(line / 2)}};
}

void CodeEditor::paint_ground(Window& window) const {
  const auto& theme = theme::Theme::current();
  const EditorMode& mode = editor_mode();
  float line = rows_.line_height(), unit = tab_width();
  const auto& colors = editor_colors();
  if (colors.editor_background)
    window.paint(Quad{.bounds = bounds_, .fill = *colors.editor_background});
  // With several selections the first one's head decides which line is active.
  size_t active = text_.line_at(selections_.front().head());
  std::vector<float> guides;  // an empty line goes on with those of the one before
  for_each_visible_row([&](size_t i, const TextRows::Row& row, Point at) {
    if (colors.editor_active_line && mode.line_numbers && row.line_number == active && !row.is_gap)
      window.paint(Quad{.bounds = {{bounds_.left(), at.y}, {bounds_.size.width, line}},
                        .fill = *colors.editor_active_line});
    // Only a fifth of the mark's own opacity, since the text is drawn on this ground.
    for (const LineMark& mark : line_marks_)
      if (mark.fills_line && mark.line == row.line_number && !row.is_gap)
        window.paint(Quad{.bounds = {{bounds_.left(), at.y}, {bounds_.size.width, line}},
                          .fill = mark.color.with_alpha(mark.color.a * 0.2f)});
    // A gap row has no text of its own, so it takes its colour and skips guides, whitespace and
    // folds.
    if (row.is_gap) {
      for (const TextRows::Gap& gap : blocks_)
        if (gap.line == row.line_number && gap.color)
          window.paint(Quad{.bounds = {{bounds_.left(), at.y}, {bounds_.size.width, line}},
                            .fill = *gap.color});
      return;
    }
    bool begins_line = row.start == text_.line(row.line_number).start;
    std::string_view text = row.line.text();
    // Guides are worked out anew only at a line with text; an empty one leaves the list as it was.
    if (begins_line && !text.empty()) {
      guides.clear();
      // A line of nothing but blanks finds no other character, and min turns npos into its full
      // length.
      size_t blank = std::min(text.find_first_not_of(" \t"), text.size());
      float width = row.line.x_for_index(blank);
      // One guide for each step of indentation begun, none where the text starts: blanks 64 wide
      // with steps of 32 give 0 and 32. The added 1 absorbs small differences in measured widths.
      for (float x = 0; x + 1 < width; x += unit) guides.push_back(x);
    }
    if (mode.indent_guides && begins_line)
      for (float x : guides)
        window.paint(
            Quad{.bounds = {{std::round(at.x + x), at.y}, {1, line}}, .fill = theme.border});
    if (mode.show_whitespace) paint_whitespace(row, at, window);
    if (is_folded(row.line_number) && !row.wraps) {
      Bounds box = placeholder_bounds(i);
      window.paint(Quad{
          .bounds = box, .fill = theme.border, .radii = Corners<float>::all(box.size.height / 2)});
      // Three dots, each 2 wide, reach from 5 to 15 and so sit in the middle of a box 20 wide.
      for (float x : {5.f, 9.f, 13.f})
        window.paint(Quad{.bounds = {{box.left() + x, box.center().y - 1}, {2, 2}},
                          .fill = theme.muted_foreground});
    }
  });
  paint_suggestion(window);
}

void CodeEditor::paint_whitespace(const TextRows::Row& row, Point at, Window& window) const {
  Hsla color = editor_colors().editor_invisible.value_or(
      theme::Theme::current().muted_foreground.with_alpha(0.4f));
  float middle = std::round(at.y + rows_.line_height() / 2);
  std::string_view text = row.line.text();
  // Looks only at spaces and tabs. A space gets a dot in its middle, a tab a line that stops 2
  // short of both ends, so that neighbouring tabs can be told apart.
  for (size_t i = text.find_first_of(" \t"); i != std::string_view::npos;
       i = text.find_first_of(" \t", i + 1)) {
    float left = at.x + row.line.x_for_index(i), right = at.x + row.line.x_for_index(i + 1);
    if (text[i] == ' ')
      window.paint(Quad{.bounds = {{std::round((left + right) / 2 - 1), middle - 1}, {2, 2}},
                        .fill = color,
                        .radii = Corners<float>::all(1)});
    else
      window.paint(Quad{.bounds = {{left + 2, middle}, {right - left - 4, 1}}, .fill = color});
  }
}

// Draws the suggestion without putting it into the text. Its first line starts at the caret, the
// others at the left edge of the text.
void CodeEditor::paint_suggestion(Window& window) const {
  if (suggestion_.empty() || !has_focus_) return;
  TextRun run = style_.run(0);
  run.color = theme::Theme::current().muted_foreground.with_alpha(0.5f);
  Point at = caret_bounds().origin;
  // A missing line break makes end the full size, and start then steps past it, which ends the
  // loop: "a\nb" gives the pieces 0 to 1 and 2 to 3, then start is 4. Empty pieces draw nothing
  // but still move down a row.
  for (size_t start = 0; start <= suggestion_.size();) {
    size_t end = std::min(suggestion_.find('\n', start), suggestion_.size());
    run.length = end - start;
    SharedString piece(std::string_view(suggestion_).substr(start, run.length));
    if (run.length > 0)
      window.paint_line(app().text_system().shape_line(piece, style_.size, {&run, 1}, tab_width()),
                        at, rows_.line_height());
    at = {text_origin().x, at.y + rows_.line_height()};
    start = end + 1;
  }
}

void CodeEditor::paint_line_number(size_t line, bool is_active, const GutterPlaces& at, float y,
                                   Window& window) const {
  const auto& theme = theme::Theme::current();
  const auto& colors = editor_colors();
  TextRun run = style_.run(0);
  run.color = is_active ? colors.editor_active_line_number.value_or(theme.foreground)
                        : colors.editor_line_number.value_or(theme.muted_foreground);
  SharedString digits(std::to_string(line + 1));
  run.length = digits.size();
  ShapedLine shaped = app().text_system().shape_line(digits, style_.size, {&run, 1});
  // Left of the text the numbers are flush right, so their units line up; on the other side they
  // begin at the edge nearest the text.
  float free = editor_mode().gutter_at_end ? 0 : at.numbers_width - shaped.width();
  window.paint_line(shaped, {at.numbers + free, y}, rows_.line_height());
}

void CodeEditor::paint_line_marks(size_t line, const GutterPlaces& at, float y,
                                  Window& window) const {
  const float height = rows_.line_height(), icon = std::round(height * kIcon);
  for (const LineMark& mark : line_marks_) {
    if (mark.line != line) continue;
    // A bar also stands in for an icon when the gutter has no room for icons.
    if (mark.icon.empty() || icons_ == 0) {
      window.paint(Quad{.bounds = {{gutter_bounds().left(), y + 2}, {3, height - 4}},
                        .fill = mark.color,
                        .radii = Corners<float>::all(1.5f)});
    } else if (auto shape = load_icon(mark.icon)) {
      // Centred in the row: with a height of 20 the icon is 12 high and starts 4 below the top.
      Point corner{std::round(at.icons), std::round(y + (height - icon) / 2)};
      window.paint(PaintedIcon{shape, {corner, {icon, icon}}, mark.color});
    }
  }
  // Both ends of a span belong to it.
  for (const LineColumn::Span& span : line_column_.spans)
    if (span.first_line <= line && line <= span.last_line)
      window.paint(Quad{.bounds = {{at.column + kColumnGap / 2, y}, {line_column_.width, height}},
                        .fill = span.color});
}

void CodeEditor::paint_beside(Window& window) const {
  const EditorMode& mode = editor_mode();
  const Bounds gutter = gutter_bounds();
  const GutterPlaces places = gutter_places();
  const size_t active = text_.line_at(selections_.front().head());
  const auto& foldable = foldable_ranges();
  if (gutter_box_) window.set_cursor(*gutter_box_, Cursor::Arrow);
  if (link_box_) window.set_cursor(*link_box_, Cursor::PointingHand);
  // As far up and down as the text itself.
  const Bounds seen = gutter.inset({-options_.insets.top, 0, -options_.insets.bottom, 0});
  window.with_content_mask({seen}, [&] {
    if (auto color = editor_colors().gutter_background; color && mode.line_numbers)
      window.paint(Quad{.bounds = gutter, .fill = *color});
    for_each_visible_row([&](size_t, const TextRows::Row& row, Point at) {
      size_t number = row.line_number;
      // A wrapped line has its number, marks and arrow on its first row only.
      if (row.is_gap || row.start != text_.line(number).start) return;
      bool is_active = number == active;
      if (mode.line_numbers)
        paint_line_number(number, is_active && has_focus_, places, at.y, window);
      paint_line_marks(number, places, at.y, window);
      // Arrows everywhere would draw the eye away from the text.
      bool shows_fold = points_at_gutter_ || is_active || is_folded(number);
      // The binary search relies on foldable_ranges being sorted by start_row.
      if (mode.folding && shows_fold &&
          std::ranges::binary_search(foldable, number, {}, &FoldRange::start_row)) {
        float y = std::round(at.y + (rows_.line_height() - kChevron) / 2);
        paint_chevron({{places.folds + 2, y}, {kChevron, kChevron}}, is_folded(number),
                      theme::Theme::current().muted_foreground, window);
      }
    });
  });
  paint_marks(window);
}

void CodeEditor::paint_marks(Window& window) const {
  if (rows_.is_empty()) return;
  const float strip = theme::Theme::current().scrollbar_size.value_or(kStrip);
  const float left = scroll_->view.right() + options_.insets.right - strip;
  // Height of everything that can be scrolled through. Places in the strip are shares of it: in a
  // view of 400 with 1600 left to scroll, a line at 1000 lands at 200.
  const float content = bounds_.size.height + scroll_->limit.y;
  std::vector<Quad> bars;
  auto paint_one = [&](size_t first, size_t last, Hsla color, ScrollbarMark::Lane lane) {
    auto place = [&](size_t number, bool behind) {
      // Marks may name lines that are gone; those count as the last line.
      TextRange text = text_.line(std::min(number, text_.line_count() - 1));
      float y = rows_.position({behind ? text.end : text.start}).y;
      return (y + (behind ? rows_.line_height() : 0)) / content * bounds_.size.height;
    };
    constexpr float kLeast = 6;
    float top = place(first, false), height = place(last, true) - top;
    // Very low marks grow evenly to both sides: one of height 2 at 100 becomes 6 high at 98. The
    // clamp then keeps it inside the strip.
    if (height < kLeast) top += (height - kLeast) / 2, height = kLeast;
    top = std::clamp(top, 0.f, std::max(bounds_.size.height - height, 0.f));
    bool is_all = lane == ScrollbarMark::Lane::All;
    // Relies on Left, Middle and Right being 0, 1 and 2, each standing for a third of the strip.
    float x = is_all ? left : left + static_cast<float>(lane) * strip / 3;
    Quad bar{.bounds = {{x, bounds_.top() + top}, {is_all ? strip : strip / 3, height}},
             .fill = color};
    // Neighbours are one bar: colours that shine through would add up.
    if (!bars.empty() && bars.back().fill == bar.fill) {
      // Compared only with the bar added last, so neighbours merge when marks arrive from top to
      // bottom. Lane, width and colour must agree, and a distance of up to 1 still counts as
      // touching.
      Bounds& last = bars.back().bounds;
      bool continues = last.left() == bar.bounds.left() &&
                       last.size.width == bar.bounds.size.width && last.top() <= bar.bounds.top() &&
                       bar.bounds.top() <= last.bottom() + 1;
      if (continues) {
        // The new bar may end inside the earlier one, so the lower of the two bottoms counts.
        last.size.height = std::max(last.bottom(), bar.bounds.bottom()) - last.top();
        return;
      }
    }
    bars.push_back(std::move(bar));
  };
  for (const ScrollbarMark& mark : scrollbar_marks_)
    paint_one(mark.first_line, mark.last_line, mark.color, mark.lane);
  auto lines = [&](TextRange range) {
    return std::pair(text_.line_at(range.start), text_.line_at(range.end));
  };
  // Starts as a number that no line has, so the first match is painted as well.
  size_t painted = SIZE_MAX;  // many matches in one line are one mark
  // The matches are offsets into the text that was searched, and after a change they would point
  // elsewhere.
  if (search_.open && searched_version_ == text_version_)
    for (TextRange match : search_.matches)
      if (auto [first, last] = lines(match); std::exchange(painted, first) != first)
        paint_one(first, last, theme::Theme::current().match, ScrollbarMark::Lane::Middle);
  for (const Diagnostic& it : diagnostics_.items())
    if (auto [first, last] = lines(it.range); true)
      paint_one(first, last, color_of(it.severity), ScrollbarMark::Lane::Right);
  // Painted at the end because the last bar can still grow while marks come in.
  for (Quad& bar : bars) window.paint(std::move(bar));
}

// Returns true when the press is used up here. The fold column is tried first, then the
// placeholder of a folded line, and last a link under the pointer.
bool CodeEditor::press_beside(const PressEvent& event) {
  hide_hover();
  if (event.button != PointerButton::Left) return false;
  const float folds = gutter_places().folds;
  size_t row = SIZE_MAX;
  for_each_visible_row([&](size_t i, const TextRows::Row& it, Point at) {
    bool is_here = event.position.y >= at.y && event.position.y < at.y + rows_.line_height();
    // Gap rows do not count, so a press on one leaves row unset and is not handled here.
    if (is_here && !it.is_gap) row = i;
  });
  if (row == SIZE_MAX) return false;
  size_t line = rows_.rows()[row].line_number;
  if (editor_mode().folding && event.position.x >= folds && event.position.x < folds + kFoldWidth) {
    set_folded(line, !is_folded(line));
    return true;
  }
  // The box is widened by 2, as the pill is only half a row high and hard to hit.
  if (is_folded(line) && placeholder_bounds(row).expand(2).contains(event.position)) {
    set_folded(line, false);
    return true;
  }
  return follow_link(event);
}

void CodeEditor::bind_more(Container& root, Window& window) {
  root.key_context("Input mode=editor")
      .on_move(listener([this](const MoveEvent& event) { move_pointer(event); }))
      .on_hover(listener([this](bool inside) {
        if (!inside) leave();
      }))
      .on_modifiers(listener([this](const ModifiersEvent& event) { hold(event.modifiers); }));
  // With Alt a press adds a caret, and a drag selects a block.
  if (window.modifiers().alt) root.cursor(Cursor::Crosshair);
  on<::input::GoToDefinition>(root, [this] { go_to_definition(); });
  on<::input::ShowHover>(root, [this] { show_hover(); });
  on<::input::ShowCompletions>(root, [this] { show_completions(); });
  on<::input::ToggleCodeActions>(root, [this] { toggle_code_actions(); });
}

}  // namespace ui_base::input
