/*
 * Breaks a text into shaped rows and answers where carets, points and selections are in them.
 * Setters, arrange and expect_edit only note what changed; update then does the work, and the
 * geometry is as current as its last call. It keeps the shaped lines that stayed the same in
 * lines_, makes the others with make_line, and lays them out in rows_ through rows_of, leaving out
 * hidden lines and adding gaps. With a breaker set, take_rows fills rows_ instead and lines_ is
 * not used. Lookups rely on rows_ being sorted by offset.
 */
#include "ui_base/input/text_rows.h"

#include <algorithm>
#include <cmath>

#include "framework/app.h"

namespace ui_base::input {

using namespace framework;

namespace {

float widest(std::span<const TextRows::Row> rows) {
  float width = 0;
  for (const TextRows::Row& row : rows) width = std::max(width, row.line.width());
  return width;
}

/// Puts others in place of the items from `first` to before `end`. Those behind move only when
/// there are more or fewer.
template <class T>
void replace(std::vector<T>& items, size_t first, size_t end, std::vector<T> with) {
  // Three items replaced by two: two are moved over, one is erased and nothing is inserted. Needs
  // `first` <= `end`.
  size_t common = std::min(end - first, with.size());
  auto place = std::move(with.begin(), with.begin() + static_cast<ptrdiff_t>(common),
                         items.begin() + static_cast<ptrdiff_t>(first));
  place = items.erase(place, items.begin() + static_cast<ptrdiff_t>(end));
  items.insert(place, std::make_move_iterator(with.begin() + static_cast<ptrdiff_t>(common)),
               std::make_move_iterator(with.end()));
}

}  // namespace

// No runs means that the whole line has the style of look_.run; those who shape the line fill that
// in.
std::vector<TextRun> TextRows::runs_of(TextRange line) const {
  if (!styler_ || line.empty()) return {};
  std::vector<Highlight> styles = styler_(line);
  if (styles.empty()) return {};
  return merge_highlights(line.length(), look_.run, styles);
}

void TextRows::set_inline_elements(std::vector<Inline> elements) {
  // The exchange hands back the old elements for the comparison. Without a version, update trusts
  // no announced edit and compares each line, so those whose elements changed are made again.
  if (std::exchange(elements_, std::move(elements)) != elements_) version_.reset();
}

std::vector<TextRows::Inline> TextRows::elements_in(TextRange line) const {
  std::vector<Inline> found;
  // Only elements that lie wholly in the line count, and their ranges become relative to its
  // start, as the runs are.
  for (const Inline& it : elements_)
    if (it.range.start >= line.start && it.range.end <= line.end)
      found.push_back({{it.range.start - line.start, it.range.end - line.start}, it.width});
  return found;
}

void TextRows::break_rows(Line& line) const {
  auto& system = app().text_system();
  std::string_view text = line.text;
  // Shapes a part of the line with its share of the runs. For runs of 3 and 5 bytes and the part 2
  // to 6, the lengths become 1 and 3. `from` has to be read before `at` moves on to the end of the
  // run.
  auto shape = [&](size_t start, size_t end) {
    std::vector<TextRun> runs;
    size_t at = 0;
    for (TextRun run : line.runs) {
      size_t from = std::max(at, start), to = std::min(at += run.length, end);
      if (from >= to) continue;
      run.length = to - from;
      runs.push_back(std::move(run));
    }
    if (line.runs.empty()) {
      runs.push_back(look_.run);
      runs.back().length = end - start;
    }
    ShapedLine shaped = system.shape_line(SharedString(text.substr(start, end - start)), look_.size,
                                          runs, look_.tab_width);
    // The text of an element keeps its own width, and a gap behind it makes up the difference,
    // negative if the element is narrower. Gaps added earlier shift both ends alike, so they do
    // not disturb the measure.
    for (const Inline& it : line.elements) {
      if (it.range.start < start || it.range.end > end) continue;
      size_t behind = it.range.end - start;
      float width = shaped.x_for_index(behind) - shaped.x_for_index(it.range.start - start);
      shaped = shaped.with_gap(behind, it.width - width);
    }
    return shaped;
  };

  ShapedLine whole = shape(0, text.size());
  // Rows after the first are indented as deep as the blanks in front, but at most by half the
  // width. A line of nothing but blanks does not hang.
  size_t blank = look_.hangs ? text.find_first_not_of(" \t") : 0;
  if (blank > 0 && blank != std::string_view::npos) {
    float x = whole.x_for_index(blank);
    line.hang = std::min(line.indent == 1 ? whole.width() - x : x, look_.width / 2);
  }

  std::vector<size_t> ends;
  if (look_.wraps)
    for (WrapBoundary it : system.wrap_boundaries(whole, std::max(look_.width, 1.f)))
      ends.push_back(it.index);
  if (line.hang > 0 && !ends.empty()) {
    // Only the first break holds at full width. The rest is shaped from there and broken anew in
    // the narrower room, so its indices count from `start`.
    ends.resize(1);  // there is less room for the rest
    size_t start = ends.front();
    float room = std::max(look_.width - line.hang, 1.f);
    for (WrapBoundary it : system.wrap_boundaries(shape(start, text.size()), room))
      ends.push_back(start + it.index);
  }
  size_t start = 0;
  for (size_t end : ends) {
    // A break inside an element moves in front of it, or behind it if the row already begins
    // there. With an element at 4 to 9, a break at 6 becomes 4, but 9 in a row that starts at 4.
    // Breaks that thereby fall together are skipped.
    for (const Inline& it : line.elements)
      if (it.range.start < end && end < it.range.end)
        end = it.range.start > start ? it.range.start : it.range.end;
    if (end <= start || end >= text.size()) continue;
    line.rows.push_back({start, end, shape(start, end)});
    start = end;
  }
  // The last row is added in any case, so an empty line has one too.
  line.rows.push_back({start, text.size(), start == 0 ? whole : shape(start, text.size())});
}

TextRows::Line TextRows::make_line(const Text& text, TextRange range) const {
  Line line{SharedString(text.slice(range)), runs_of(range), elements_in(range)};
  // The share of the free space that goes to the left of a row. Lines written from right to left
  // swap the sides: 0 becomes 1, and the centre stays 0.5. break_rows reads it for the hang, so it
  // is set before.
  float indent = look_.align == TextAlign::Center ? 0.5f : look_.align == TextAlign::End ? 1 : 0;
  line.indent = !look_.keeps_side && is_right_to_left(line.text) ? 1 - indent : indent;
  bool hangs = look_.hangs && look_.wraps &&
               (line.text.view().starts_with(' ') || line.text.view().starts_with('\t'));
  // Only lines with elements or a hang need breaking by hand; the text system lays out the others.
  if (!line.elements.empty() || hangs) {
    break_rows(line);
    return line;
  }
  WrapOptions options{.line_height = look_.line_height, .tab_width = look_.tab_width};
  if (look_.wraps) options.width = std::max(look_.width, 1.f);
  TextRun run = look_.run;
  run.length = range.length();
  std::span<const TextRun> used = line.runs.empty() ? std::span<const TextRun>(&run, 1) : line.runs;
  TextLayoutPtr layout = app().text_system().layout(line.text, look_.size, used, options);
  line.rows.assign(layout->rows().begin(), layout->rows().end());
  return line;
}

// The lines stay shaped; the next update only puts the rows together again, even if the text is
// the same.
void TextRows::arrange(std::vector<LineRange> hidden, std::vector<Gap> gaps) {
  if (hidden == hidden_ && gaps == gaps_) return;
  hidden_ = std::move(hidden);
  gaps_ = std::move(gaps);
  is_rearranged_ = true;
}

bool TextRows::is_hidden(size_t line) const {
  auto after = std::ranges::upper_bound(hidden_, line, {}, &LineRange::start);
  return after != hidden_.begin() && line < std::prev(after)->end;
}

void TextRows::add_gaps(std::vector<Row>& rows, const Text& text, size_t line, bool above) const {
  TextRange range = text.line(line);
  // Rows of a gap are empty and sit at the edge of their line, which keeps rows_ sorted by offset
  // and by line number.
  size_t place = above ? range.start : range.end;
  for (const Gap& gap : gaps_)
    if (gap.line == line && gap.is_above == above)
      for (size_t i = 0; i < gap.rows; ++i)
        rows.push_back({.start = place, .end = place, .line_number = line, .is_gap = true});
}

void TextRows::set_breaker(Breaker breaker) {
  breaker_ = std::move(breaker);
  // The rows at hand were made the other way, so neither they nor the announced edits may be built
  // upon.
  version_.reset();
  is_rearranged_ = true;
}

// Shapes a row whose letters are placed by the breaker. Each gap is measured on the line with the
// earlier gaps in it: if letters belong at 10 and 18 but fall at 8 and 16, the first gap of 2 puts
// both right. Nothing can be put before offset 0, since the x of the row covers that.
ShapedLine TextRows::spread(SharedString text,
                            const std::vector<BrokenRow::Letter>& letters) const {
  TextRun run = look_.run;
  run.length = text.size();
  ShapedLine line = app().text_system().shape_line(std::move(text), look_.size, {&run, 1});
  // A letter may stand a little beside its place, but not more with each one.
  constexpr float unseen = 0.25f;
  for (const BrokenRow::Letter& letter : letters)
    if (float gap = letter.x - line.x_for_index(letter.offset);
        letter.offset > 0 && std::abs(gap) > unseen)
      line = line.with_gap(letter.offset, gap);
  return line;
}

void TextRows::take_rows(std::string_view text, std::vector<BrokenRow> broken) {
  std::vector<Row> rows;
  for (size_t i = 0; i < broken.size(); ++i) {
    const BrokenRow& row = broken[i];
    SharedString shown(text.substr(row.start, row.end - row.start));
    // Both sizes are checked because a breaker that gave no rows leaves one row in rows_ and none
    // in broken_.
    bool is_same = i < broken_.size() && i < rows_.size() && rows_[i].line.text() == shown &&
                   broken_[i].letters == row.letters;
    rows.push_back({row.start, row.end, is_same ? rows_[i].line : spread(shown, row.letters), row.x,
                    row.wraps});
  }
  if (rows.empty()) rows.push_back({0, text.size(), spread(SharedString(text), {}), 0, false});
  rows_ = std::move(rows);
  broken_ = std::move(broken);
}

std::vector<TextRows::Row> TextRows::rows_of(const Text& text, size_t first, size_t end) const {
  std::vector<Row> rows;
  for (size_t i = first; i < end; ++i) {
    if (is_hidden(i)) continue;
    if (!gaps_.empty()) add_gaps(rows, text, i, true);
    size_t start = text.line(i).start;
    const auto& line_rows = lines_[i].rows;
    for (const TextLayout::Row& row : line_rows) {
      float free = std::max(look_.width - row.line.width(), 0.f), indent = lines_[i].indent;
      // The factor is 1, 0 or -1 for an indent of 0, 0.5 or 1, so the hang points inwards. With
      // width 100, a row of 60, indent 1 and hang 10, x is 40 - 10 = 30.
      float hang = row.start > 0 ? lines_[i].hang * (1 - 2 * indent) : 0;
      rows.push_back({start + row.start, start + row.end, row.line, free * indent + hang,
                      &row != &line_rows.back(), i});
    }
    if (!gaps_.empty()) add_gaps(rows, text, i, false);
  }
  return rows;
}

// Notes how many lines in front of and behind an edit are untouched. `range` must fit `text` as
// passed. The tail is counted from the end, so it holds however many lines an edit adds; of
// several edits the smallest counts remain.
void TextRows::expect_edit(const Text& text, TextRange range) {
  ++expected_.edits;
  expected_.head = std::min(expected_.head, text.line_at(range.start));
  expected_.tail = std::min(expected_.tail, text.line_count() - 1 - text.line_at(range.end));
}

void TextRows::update(const Text& text, Version version, const Look& look) {
  bool same_look = look == look_;
  if (version_ == version && same_look && !is_rearranged_) return;
  Expected same = std::exchange(expected_, {});
  // The announced counts are used only if they account for every step of the text version and the
  // styles are the same. Otherwise all lines are compared.
  bool is_as_expected =
      version_ && version_->styles == version.styles && version_->text + same.edits == version.text;
  if (!is_as_expected) same.head = same.tail = 0;
  bool is_rearranged = std::exchange(is_rearranged_, false) || !same_look;
  version_ = version;
  look_ = look;
  if (!same_look) {
    auto& system = app().text_system();
    space_ = system.advance(system.resolve(look.run.font), look.size, U' ');
    // Without old lines nothing counts as the same below, so each line is shaped with the new
    // look.
    lines_.clear();
  }

  if (breaker_) {
    if (!same_look) broken_.clear();
    take_rows(text.str(), breaker_(text.str()));
    width_ = widest(rows_);
    return;
  }

  // Lines before and after the change stay.
  size_t count = text.line_count(), old_count = lines_.size();
  auto is_same = [&](size_t number, size_t old) {
    TextRange line = text.line(number);
    return text.slice(line) == lines_[old].text && runs_of(line) == lines_[old].runs &&
           elements_in(line) == lines_[old].elements;
  };
  // Head and tail together may not exceed the shorter text, or a line would be kept twice. If one
  // of three equal lines is removed, the head takes both that are left and the tail none.
  size_t shorter = std::min(count, old_count);
  size_t head = std::min(same.head, shorter), tail = std::min(same.tail, shorter - head);
  while (head < shorter - tail && is_same(head, head)) ++head;
  while (tail < shorter - head && is_same(count - tail - 1, old_count - tail - 1)) ++tail;
  std::vector<Line> fresh;
  for (size_t i = head; i < count - tail; ++i) fresh.push_back(make_line(text, text.line(i)));
  replace(lines_, head, old_count - tail, std::move(fresh));

  if (is_rearranged) {
    rows_ = rows_of(text, 0, count);
    width_ = widest(rows_);
    return;
  }
  auto first = std::ranges::lower_bound(rows_, head, {}, &Row::line_number);
  auto last = std::ranges::lower_bound(rows_, old_count - tail, {}, &Row::line_number);
  if (last != rows_.end()) {
    size_t lines = count - old_count;  // may wrap around, as the sums do
    // The first row behind the change starts where its line starts, so the two starts differ by
    // the bytes added. It is looked up by its own number because lines before it may be hidden.
    size_t bytes = text.line(last->line_number + lines).start - last->start;
    for (auto row = last; row != rows_.end(); ++row)
      row->start += bytes, row->end += bytes, row->line_number += lines;
  }
  std::vector<Row> rows = rows_of(text, head, count - tail);
  // Has to come before the rows are replaced, as it reads the old ones.
  float lost = widest({first, last}), won = widest(rows);
  replace(rows_, static_cast<size_t>(first - rows_.begin()),
          static_cast<size_t>(last - rows_.begin()), std::move(rows));
  // All rows are measured again only when the widest may have gone and no new one reaches it. With
  // width 100, losing 60 and winning 80 keeps 100, while losing 100 and winning 80 needs the
  // search.
  width_ = won >= width_ || lost < width_ ? std::max(width_, won) : widest(rows_);
}

Size TextRows::size() const {
  return {width_, static_cast<float>(rows_.size()) * look_.line_height};
}

size_t TextRows::row_of(CaretPlace place) const {
  // Finds the last row that starts at or before the offset. Where a line wraps at 10, offset 10 is
  // the end of one row and the start of the next; the lower one is taken unless at_row_end asks
  // for the upper. An offset in a hidden line gives a row before it.
  auto after = std::ranges::upper_bound(rows_, place.offset, {}, &Row::start);
  auto row = static_cast<size_t>(after - rows_.begin());
  if (row > 0) --row;
  bool stays_above = place.at_row_end && row > 0 && rows_[row].start == place.offset &&
                     rows_[row - 1].end == place.offset && rows_[row - 1].wraps;
  if (stays_above) --row;
  while (row > 0 && rows_[row].is_gap) --row;
  return row;
}

size_t TextRows::row_beyond(size_t row, int by) const {
  // Gaps are crossed without being counted. `found` holds the last row with text, so running into
  // the edge inside a gap does not end there. There must be at least one row.
  size_t found = row;
  for (int left = std::abs(by); left > 0; found = row, --left) {
    do {
      if (row == (by < 0 ? 0 : rows_.size() - 1)) return found;
      by < 0 ? --row : ++row;
    } while (rows_[row].is_gap);
  }
  return found;
}

Point TextRows::position(CaretPlace place) const {
  if (rows_.empty()) return {};
  size_t number = row_of(place);
  const Row& row = rows_[number];
  float x = row.line.x_for_index(std::clamp(place.offset, row.start, row.end) - row.start);
  // Spaces at which a line wraps may hang over the edge; the caret does not.
  if (look_.wraps) x = std::min(x, std::max(look_.width - row.x, 0.f));
  // Added after the limit above, so a caret past the end of a line may also stand beyond the
  // width.
  x += static_cast<float>(place.past_end) * space_;
  return {row.x + x, static_cast<float>(number) * look_.line_height};
}

size_t TextRows::columns_past_end(size_t number, float x) const {
  const Row& row = rows_[number];
  float beyond = x - row.x - row.line.x_for_index(row.end - row.start);
  // A wrapped row has no free columns behind it, as its text goes on below. With a space of 8, a
  // point 18 beyond the end gives 2.25, rounded to 2.
  if (row.wraps || beyond <= 0 || space_ <= 0) return 0;
  return static_cast<size_t>(std::round(std::min(beyond / space_, 1e4f)));
}

CaretPlace TextRows::Row::caret_at_end() const {
  // In the wrapped row "hello " the caret goes before the space, to 5. A row of a single space is
  // left out, because there the caret would land at its start.
  bool has_space = wraps && end > start + 1 && line.text().view().ends_with(' ');
  return has_space ? CaretPlace{end - 1} : CaretPlace{end, true};
}

CaretPlace TextRows::place_in_row(size_t number, float x) const {
  // A gap belongs to its line: those above it come first.
  while (rows_[number].is_gap && number > 0 &&
         rows_[number - 1].line_number == rows_[number].line_number)
    --number;
  while (rows_[number].is_gap) ++number;
  const Row& row = rows_[number];
  size_t offset = std::min(row.start + row.line.closest_index(x - row.x), row.end);
  // The end of a wrapped row is also the start of the next, where a plain offset would show the
  // caret.
  return row.wraps && offset == row.end ? row.caret_at_end() : CaretPlace{offset};
}

size_t TextRows::row_at(float y) const {
  // Points above or below the text get the first or last row; without rows the result is 0, so
  // callers check for that.
  float last = static_cast<float>(std::max<size_t>(rows_.size(), 1) - 1);
  return static_cast<size_t>(std::clamp(y / look_.line_height, 0.f, last));
}

CaretPlace TextRows::place_at(Point point) const {
  if (rows_.empty()) return {};
  return place_in_row(row_at(point.y), point.x);
}

std::optional<size_t> TextRows::character_at(Point point) const {
  // Unlike place_at, this does not take the nearest place: outside the rows or in a gap there is
  // no character.
  bool is_beside = point.y < 0 || point.y >= size().height;
  if (rows_.empty() || is_beside) return std::nullopt;
  const Row& row = rows_[row_at(point.y)];
  auto found = row.is_gap ? std::nullopt : row.line.index_at_x(point.x - row.x);
  return found ? std::optional(row.start + *found) : std::nullopt;
}

std::vector<Bounds> TextRows::boxes(TextRange range) const {
  std::vector<Bounds> found;
  if (range.empty() || rows_.empty()) return found;
  // Stopping at rows that start behind the range also keeps the subtraction for `end` from
  // wrapping.
  for (size_t i = row_of({range.start}); i < rows_.size() && rows_[i].start <= range.end; ++i) {
    const Row& row = rows_[i];
    if (row.is_gap) continue;
    float top = static_cast<float>(i) * look_.line_height;
    size_t start = std::max(range.start, row.start) - row.start;
    size_t end = std::min(range.end, row.end) - row.start;

    std::vector<std::pair<float, float>> spans;
    auto glyphs = row.line.glyphs();
    auto glyph = std::ranges::lower_bound(glyphs, start, {}, &ShapedGlyph::index);
    for (; glyph != glyphs.end() && glyph->index < end; ++glyph) {
      float right = glyph->x + glyph->width;
      // Where somebody else places the letters, there may be room between them.
      if (const auto next = glyph + 1; !broken_.empty() && next != glyphs.end())
        right = std::max(right, next->x);
      spans.emplace_back(glyph->x, right);
    }
    // A selected line break is shown as one space behind the row, so that selected empty lines can
    // be seen.
    bool has_break = !row.wraps && range.end > row.end && range.start <= row.end;
    if (has_break) {
      float x = position({row.end}).x - row.x;
      spans.emplace_back(x, x + space_);
    }
    // Glyphs are in the order of the text, which differs from that on screen when directions are
    // mixed. Sorted by x, those that touch become one box: 0 to 8, 8 to 16 and 30 to 38 give two.
    std::ranges::sort(spans);
    size_t first = found.size();
    for (auto [left, right] : spans) {
      constexpr float kGap = 0.5f;
      // Comparing with `first` keeps a box from growing into one of the row above.
      if (found.size() > first && left + row.x <= found.back().right() + kGap)
        found.back().size.width =
            std::max(found.back().size.width, right + row.x - found.back().left());
      else
        found.push_back({{row.x + left, top}, {right - left, look_.line_height}});
    }
  }
  return found;
}

}  // namespace ui_base::input
