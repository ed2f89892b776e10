/*
 * Divides text into rows and maps between byte offsets and points in them. A paragraph is first
 * shaped as one line and measured in text order; ICU names the places where a row may end, and the
 * rows chosen are then shaped on their own. Rows keep offsets into the whole text, while their
 * lines count from the row's start, so the finders at the end add or subtract that start. The last
 * row allowed may end in dots, which are in its line but not in its range of the text.
 */
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>

#include <algorithm>

#include "framework/text/text_system_impl.h"

// Wrapping, truncating and aligning rows, and finding places in them.

namespace framework {
namespace {

// Three bytes in UTF-8, and runs count bytes, so lengths grow by its `size()` and not by 1.
constexpr std::string_view ellipsis = "…";

// Sums of exact advances differ in the last digits from the width that a caller once measured.
constexpr float tolerance = 0.02f;

// A newline is not among them, as `make_layout` has split the text there before.
bool is_space(char c) {
  return c == ' ' || c == '\t' || c == '\r';
}

/// The "E-" of "E-Mail" does not stand alone at the end of a row.
bool is_behind_one_letter(std::string_view text, size_t hyphen_end) {
  // Setting the bit 0x20 turns capitals into small letters, so one range serves both.
  constexpr auto is_letter = [](char c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; };
  // In "an E-Mail" the place 5 has the hyphen at 4, a letter at 3 and a space at 2, so it is
  // refused. In "re-do" the place 3 has another letter at 0, so a row may end there.
  return hyphen_end >= 2 && text[hyphen_end - 1] == '-' && is_letter(text[hyphen_end - 2]) &&
         (hyphen_end == 2 || is_space(text[hyphen_end - 3]));
}

/// Calls `f(end)` for each place where a row may end, the last one at the end of the text.
template <class F>
void for_each_break(std::string_view text, F f) {
  // Opened once per thread and set to a new text by each call, so `f` must not call
  // `for_each_break` itself.
  static thread_local UBreakIterator* breaks = [] {
    UErrorCode status = U_ZERO_ERROR;
    return ubrk_open(UBRK_LINE, "en", nullptr, 0, &status);
  }();
  UErrorCode status = U_ZERO_ERROR;
  // Over UTF-8 the places are byte offsets, as the rest of the code expects.
  UText* source = utext_openUTF8(nullptr, text.data(), static_cast<int64_t>(text.size()), &status);
  if (breaks) ubrk_setUText(breaks, source, &status);
  size_t last = 0;
  if (breaks && U_SUCCESS(status)) {
    ubrk_first(breaks);
    for (int32_t at = ubrk_next(breaks); at != UBRK_DONE; at = ubrk_next(breaks))
      if (!is_behind_one_letter(text, static_cast<size_t>(at))) f(last = static_cast<size_t>(at));
  }
  utext_close(source);
  // Needed if ICU failed, or if the final place was refused, as for the text "E-". An empty text
  // gets no call at all.
  if (last < text.size()) f(text.size());
}

/// Widths of parts of a line in text order, whichever way it runs.
class Widths {
 public:
  // Keeps a reference, so the line must outlive this object. Entry i is the width in front of
  // glyph i: widths 5, 5 and 6 give 0, 5, 10 and 16.
  explicit Widths(const ShapedLine& line) : line_(line) {
    sums_.reserve(line.glyphs().size() + 1);
    double sum = 0;
    for (const ShapedGlyph& glyph : line.glyphs()) {
      sums_.push_back(sum);
      sum += glyph.width;
    }
    sums_.push_back(sum);
  }
  // An index without a glyph of its own counts as the next one. Behind the last it gives the
  // number of glyphs, for which `sums_` has its extra entry.
  size_t glyph_at(size_t index) const {
    std::span<const ShapedGlyph> glyphs = line_.glyphs();
    return static_cast<size_t>(
        std::lower_bound(glyphs.begin(), glyphs.end(), index,
                         [](const ShapedGlyph& g, size_t i) { return g.index < i; }) -
        glyphs.begin());
  }
  double between(size_t start, size_t end) const {
    return sums_[glyph_at(end)] - sums_[glyph_at(start)];
  }
  /// The end of the longest part from `start` that is no wider than `width`.
  size_t reach(size_t start, double width) const {
    // Finds the first sum over the limit and goes one back: with sums 0, 5, 10 and 16, a width of
    // 12 from the start ends at 10, where the third glyph begins. `width` must not be negative, or
    // the result could lie before `start`.
    auto after = std::upper_bound(sums_.begin(), sums_.end(), sums_[glyph_at(start)] + width);
    auto glyph = static_cast<size_t>(after - sums_.begin()) - 1;
    return glyph < line_.glyphs().size() ? line_.glyphs()[glyph].index : line_.length();
  }
  // One glyph further, whatever its width; at the last glyph this is the end of the line.
  size_t next(size_t start) const {
    size_t glyph = glyph_at(start) + 1;
    return glyph < line_.glyphs().size() ? line_.glyphs()[glyph].index : line_.length();
  }

 private:
  const ShapedLine& line_;
  std::vector<double> sums_;
};

// Stops at `start`, so a part of nothing but spaces becomes empty.
size_t without_spaces(std::string_view text, size_t start, size_t end) {
  while (end > start && is_space(text[end - 1])) --end;
  return end;
}

/// Whether a paragraph with Hebrew or Arabic is read from the right; none: it has no such letters.
std::optional<bool> way_of(std::string_view text) {
  constexpr uint8_t first_byte = 0xd6;  // of Hebrew
  // A quick way out for plain text. Other high characters, such as Chinese, pass on to the loop,
  // which finds no leftward letter and also gives none.
  if (std::ranges::all_of(text, [](char c) { return static_cast<uint8_t>(c) < first_byte; }))
    return std::nullopt;
  std::optional<bool> way;
  bool has_leftward = false;
  auto bytes = reinterpret_cast<const uint8_t*>(text.data());
  // The first letter with a direction decides; digits do not. Stopping at the first leftward
  // letter is enough, as `way` is set by then: false if a Latin letter came before it, else true.
  for (int32_t i = 0, length = static_cast<int32_t>(text.size()); i < length && !has_leftward;) {
    UChar32 c;
    U8_NEXT_OR_FFFD(bytes, i, length, c);
    const UCharDirection direction = u_charDirection(c);
    has_leftward = direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
    if (!way && (has_leftward || direction == U_LEFT_TO_RIGHT)) way = has_leftward;
  }
  return has_leftward ? way : std::nullopt;
}

}  // namespace

// Fills each row as far as it goes and returns the places inside the line, without its end. At 10
// per character and a width of 50, "aa bb cc" may end rows at 3, 6 and 8. Up to 6 it needs 50
// without the space, up to 8 it would need 80, so the result is 6.
std::vector<WrapBoundary> TextSystem::wrap_boundaries(const ShapedLine& line, float width) {
  std::vector<WrapBoundary> boundaries;
  if (line.width() <= width + tolerance) return boundaries;
  Widths widths(line);
  std::string_view text = line.text();
  double room = std::max(width, 0.f) + tolerance;
  size_t start = 0, fits = 0;  // the row's start, and the last place where it may end
  for_each_break(text, [&](size_t end) {
    // Spaces at the end of a row may hang over its edge.
    while (widths.between(start, without_spaces(text, start, end)) > room) {
      size_t cut = fits;
      // The row has had no place to end, so the word itself is cut where the room is used up.
      // `next` puts a glyph on the row even if it is too wide, or the loop would not advance.
      if (cut <= start) cut = std::max(widths.reach(start, room), widths.next(start));
      // What is left cannot be divided before `end` and stays wider than the room.
      if (cut >= end) break;
      boundaries.push_back({cut});
      start = cut;
    }
    fits = end;
  });
  return boundaries;
}

// Measures within rows, so a word that wrapping has cut counts by its pieces.
float TextSystem::longest_word(const TextLayout& layout) {
  float widest = 0;
  for (const TextLayout::Row& row : layout.rows()) {
    Widths widths(row.line);
    std::string_view row_text = row.line.text();
    size_t start = 0;
    for_each_break(row_text, [&](size_t end) {
      double width = widths.between(start, without_spaces(row_text, start, end));
      widest = std::max(widest, static_cast<float>(width));
      start = end;
    });
  }
  return widest;
}

// Without a width the whole text stays and only gets the dots. `length` is a result; what it held
// before is not read.
ShapedLine HarfBuzzTextSystem::shorten(const ShapedLine& line, std::optional<float> width,
                                       size_t& length) {
  std::string_view text = line.text();
  length = text.size();
  if (width) {
    // An empty range gives the last run alone, whose font then measures the dots.
    std::vector<TextRun> dots = cut_runs(line.runs(), text.size(), text.size());
    if (!dots.empty()) dots[0].length = ellipsis.size();
    float room = *width - shape_line(SharedString(ellipsis), line.font_size(), dots).width();
    // With a width of 100 and dots of 12, the text gets 88. If the dots alone are too wide, its
    // room is 0 and the dots stand over the edge.
    length = Widths(line).reach(0, std::max(room, 0.f) + tolerance);
  }
  length = without_spaces(text, 0, length);
  std::vector<TextRun> runs = cut_runs(line.runs(), 0, length);
  // The dots belong to the last run that stays and take its style.
  if (!runs.empty()) runs.back().length += ellipsis.size();
  std::string shortened(text.substr(0, length));
  shortened += ellipsis;
  return shape_line(SharedString(std::move(shortened)), line.font_size(), runs);
}

std::shared_ptr<const TextLayout> HarfBuzzTextSystem::make_layout(const SharedString& text,
                                                                  float size,
                                                                  std::span<const TextRun> runs,
                                                                  const WrapOptions& options) {
  auto layout = std::make_shared<TextLayout>();
  layout->text_ = text;
  layout->line_height_ = options.line_height;
  std::vector<TextLayout::Row>& rows = layout->rows_;
  // Zero means no limit.
  size_t most = options.truncate ? 1 : options.max_rows;
  std::string_view view = text;

  // With `<=` an empty text has one row, and "a\n" has a second, empty one that starts at 2, its
  // size.
  for (size_t start = 0; start <= view.size();) {
    size_t end = std::min(view.find('\n', start), view.size());
    bool is_whole = start == 0 && end == view.size();
    ShapedLine line = is_whole ? shape_line(text, size, runs, options.tab_width)
                               : shape_line(SharedString(view.substr(start, end - start)), size,
                                            cut_runs(runs, start, end), options.tab_width);
    std::vector<WrapBoundary> boundaries;
    if (options.width && !options.truncate) boundaries = wrap_boundaries(line, *options.width);
    boundaries.push_back({end - start});
    // Rows are shaped one by one, so the way of reading is taken from the whole paragraph and
    // handed to each.
    const auto leftwards = boundaries.size() > 1 ? way_of(line.text()) : std::nullopt;
    size_t row_start = 0;
    for (size_t i = 0; i < boundaries.size(); ++i) {
      size_t row_end = boundaries[i].index;
      bool is_last = most > 0 && rows.size() + 1 == most;
      bool goes_on = i + 1 < boundaries.size() || end < view.size();
      TextLayout::Row row{start + row_start, start + row_end, line};
      // Letters at a cut may take other shapes than inside the line, so a part is shaped anew; a
      // row that is the whole paragraph uses the line as it is.
      auto cut_out = [&](size_t to) {
        if (row_start == 0 && to == end - start) return line;
        return shape_row(SharedString(view.substr(start + row_start, to - row_start)), size,
                         cut_runs(runs, start + row_start, start + to), options.tab_width,
                         leftwards);
      };
      if (is_last && (goes_on || (options.width && line.width() > *options.width + tolerance &&
                                  options.truncate))) {
        // What would have stood on the next row fills this one up to the dots.
        size_t length = 0;
        bool too_wide = i + 1 < boundaries.size() || options.truncate;
        ShapedLine rest = cut_out(too_wide ? end - start : row_end);
        row.line = shorten(rest, options.width, length);
        // The dots are not counted, which lets `index_at` tell them from text.
        row.end = row.start + length;
      } else {
        row.line = cut_out(row_end);
      }
      rows.push_back(std::move(row));
      if (is_last) break;
      row_start = row_end;
    }
    // The break above left only the rows of this paragraph.
    if (most > 0 && rows.size() >= most) break;
    start = end + 1;
  }

  float widest = 0;
  auto visible_width = [&](const TextLayout::Row& row) {
    std::string_view row_text = row.line.text();
    size_t end = without_spaces(row_text, 0, row_text.size());
    // Spaces typed at the end of a line count; those at which it wrapped do not.
    bool wrapped = row.end < view.size() && view[row.end] != '\n';
    // Measures to where the hanging spaces begin. A shortened row ends in dots, so its full width
    // counts.
    return wrapped && end < row_text.size() && row.line.glyphs().size() > 0
               ? row.line.x_for_index(end)
               : row.line.width();
  };
  for (const TextLayout::Row& row : rows) widest = std::max(widest, visible_width(row));
  // Without a given width the widest row sets the room. In 100, a row of 60 moves by 20 if centred
  // and by 40 at the end; one that is too wide does not move.
  float room = options.width.value_or(widest);
  for (TextLayout::Row& row : rows) {
    if (options.align == TextAlign::Start) break;
    float free = std::max(0.f, room - visible_width(row));
    row.x = options.align == TextAlign::Center ? free / 2 : free;
  }
  layout->size_ = {widest, static_cast<float>(rows.size()) * options.line_height};
  return layout;
}

namespace {

// A place where a row wrapped belongs to the row that follows.
const TextLayout::Row* row_of(std::span<const TextLayout::Row> rows, size_t index) {
  // Takes the last row that starts at or before the index. In "ab\ncd" rows start at 0 and 3, so
  // 2, the newline, is the end of the first. There must be at least one row.
  auto after = std::ranges::upper_bound(rows, index, {}, &TextLayout::Row::start);
  return after == rows.begin() ? rows.data() : &*std::prev(after);
}

}  // namespace

Point TextLayout::position(size_t index) const {
  if (rows_.empty()) return {};
  const Row* row = row_of(rows_, index);
  // An index behind the row's range, such as one hidden by dots, stands at the end of what is
  // shown.
  size_t local = std::min(std::max(index, row->start), row->end) - row->start;
  return {row->x + row->line.x_for_index(local),
          static_cast<float>(row - rows_.data()) * line_height_};
}

std::optional<size_t> TextLayout::index_at(Point point) const {
  if (rows_.empty() || point.y < 0 || line_height_ <= 0) return std::nullopt;
  // The limit comes before the cast, as a float too large for `size_t` has no defined result.
  auto number = static_cast<size_t>(std::min(point.y / line_height_, 1e9f));
  if (number >= rows_.size()) return std::nullopt;
  const Row& row = rows_[number];
  std::optional<size_t> index = row.line.index_at_x(point.x - row.x);
  // Places from `row.end` on are the dots, which stand for no single byte.
  if (!index || row.start + *index >= row.end) return std::nullopt;
  return row.start + *index;
}

size_t TextLayout::closest_index(Point point) const {
  if (rows_.empty()) return 0;
  float number = line_height_ > 0 ? std::max(point.y, 0.f) / line_height_ : 0;
  const Row& row = rows_[std::min(static_cast<size_t>(std::min(number, 1e9f)), rows_.size() - 1)];
  // A point above or below the rows takes the first or last one, and a point on the dots gives the
  // end of the text in front of them.
  return std::min(row.start + row.line.closest_index(point.x - row.x), row.end);
}

}  // namespace framework
