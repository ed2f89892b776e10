#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/line_breaks.h"
#include "pdf_engine/text_edit/line_words.h"

namespace pdf_editor::text_edit {

/// "Prices    of May", and more texts behind it: none of that goes up into a line without a gap.
bool ParagraphFinder::begins_row(const Line& upper, const Line& lower) const {
  if (u_isUUppercase(static_cast<UChar32>(lower.text[0])) == 0 || !has_tab(lower) || has_tab(upper))
    return false;
  const auto texts_behind = [&](const Line& line) {
    return std::ranges::count_if(near(line.base, line.base, 0.1 * line.size), [&](size_t i) {
      return same_frame(lines_[i], line) && lines_[i].left > line.right;
    });
  };
  // One may be in another column.
  return texts_behind(lower) > 1 && texts_behind(upper) == 0;
}

/// Thin stripes of one width, one below the other: no rows of a table are as low.
bool ParagraphFinder::is_in_gradient(const pdf::Rect& edge, double size) const {
  constexpr double around = 1, exact = 0.5, apart = 0.05;
  constexpr size_t several = 4;
  std::vector<double> heights;
  for (const Obstacle& obstacle : page_.obstacles) {
    const pdf::Rect& box = obstacle.box;
    if (obstacle.kind == Obstacle::Kind::Edge &&
        std::abs(box.bottom - edge.bottom) < around * size &&
        std::abs(box.left - edge.left) < exact && std::abs(box.right - edge.right) < exact &&
        std::ranges::none_of(heights,
                             [&](double it) { return std::abs(it - box.bottom) < apart * size; }))
      heights.push_back(box.bottom);
  }
  return heights.size() >= several;
}

/// Rows of a table may have grounds of their own, which go further than their texts.
bool ParagraphFinder::is_in_next_stripe(const Line& upper, const Line& lower) const {
  constexpr double further = 0.3;
  constexpr double widest_margin = 2, blank = 0.25;
  constexpr std::u32string_view stops = U".:;!?";
  const Matrix turn = upper.turn();
  const bool is_sentence = upper.text.contains(U' ') && !stops.contains(upper.text.back()) &&
                           u_isULowercase(static_cast<UChar32>(lower.text[0]));
  return std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
    if (obstacle.kind != Obstacle::Kind::Edge) return false;
    const pdf::Rect edge = content::bounds(turn, obstacle.box);
    // So may each line of a paragraph, which is full.
    const double margin = std::clamp(upper.left - edge.left, 0., widest_margin * upper.size);
    if (is_sentence &&
        upper.right + blank * upper.size + width_of_first_word(lower) > edge.right - margin)
      return false;
    return edge.height() < edge.width() && edge.bottom > lower.base + 0.5 * lower.size &&
           edge.top < upper.base &&
           edge.left < std::min(upper.left, lower.left) - further * upper.size &&
           edge.right > std::max(upper.right, lower.right) + further * upper.size &&
           !is_in_gradient(obstacle.box, upper.size);
  });
}

/// "[Function File]" or the number of a page, at the end of a line that has other texts above those
/// of the next one.
bool ParagraphFinder::is_remark_at_end(const Line& line, const Line& next) const {
  constexpr double much = 0.5, covered = 3;
  const double far = is_figure(line) ? 0.3 : 3;
  return line.right - line.left < much * (next.right - next.left) &&
         line.left - next.left > much * (next.right - next.left) &&
         std::ranges::any_of(near(line.base, line.base, 0.1 * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(line, other) && other.right < line.left - far * line.size &&
                  overlap(other, next) > covered * line.size;
         });
}

/// With a comma and a number.
bool ParagraphFinder::ends_with_page(std::u32string_view text) {
  const size_t end = text.find_last_not_of(U"0123456789");
  return end != text.npos && end > 0 && end + 1 < text.size() && text[end] == U' ' &&
         text[end - 1] == U',';
}

/// Several lines around end with a page.
bool ParagraphFinder::is_in_index(const Line& line) const {
  constexpr double around = 12;
  constexpr long several = 4;
  return std::ranges::count_if(near(line.base, line.base, around * line.size), [&](size_t i) {
           return same_frame(line, lines_[i]) && overlap(line, lines_[i]) > 0 &&
                  ends_with_page(lines_[i].text);
         }) >= several;
}

/// A line of a table of contents, an index or a list of prices: a number or several stand at its
/// end, behind dots or a gap. The next line is another one.
bool ParagraphFinder::is_entry(const Line& line) const {
  const std::u32string_view text = line.text;
  constexpr size_t longest = 8;
  // Its number may be a text of its own.
  constexpr long many = 8;
  const size_t said = text.find_last_not_of(U" .·…_");
  if (said != text.npos &&
      std::ranges::count_if(text.substr(said + 1), [](char32_t c) { return c != U' '; }) >= many)
    return true;
  // A long title leaves little room: "What is it? . . 76"
  std::u32string_view front = text.substr(0, text.find_last_not_of(U"0123456789") + 1);
  size_t dots = 0;
  for (; !front.empty() && front.size() < text.size() &&
         (front.back() == U'.' || front.back() == U' ');
       front.remove_suffix(1))
    dots += front.back() == U'.';
  if (dots > 1) return true;
  for (size_t end = text.size(); end > 0;) {
    const size_t blank = text.substr(0, end).rfind(U' ');
    if (blank == text.npos || blank == 0) return end < text.size() && is_in_index(line);
    const std::u32string_view number = text.substr(blank + 1, end - blank - 1);
    // "name, 12, 15" in an index.
    constexpr double widest = 15;
    if (number.size() > longest || number.find_first_of(U"0123456789ivxlcIVXLC") == text.npos ||
        number.find_first_not_of(U"0123456789ivxlcIVXLC-–.,") != text.npos)
      return end < text.size() && u_isdigit(static_cast<UChar32>(text.back())) &&
             (line.right - line.left < widest * line.size || is_in_index(line));
    const size_t before = text.substr(0, blank).find_last_not_of(U" .·…_");
    const auto dots = text.substr(0, blank).substr(before == text.npos ? 0 : before + 1);
    if (std::ranges::count_if(dots, [](char32_t c) { return c != U' '; }) >= 3) return true;
    constexpr double wide = 1.5;
    if (left_of(page_, line, line.sources[blank + 1]) -
            right_of(page_, line, line.sources[blank - 1]) >
        wide * line.size)
      return true;
    if (text[blank - 1] != U',') return end < text.size() && is_in_index(line);
    end = blank;
  }
  return false;
}

/// Where both of two lines have amounts beside them, each is a row.
long ParagraphFinder::figures_beside(const Line& line) const {
  return std::ranges::count_if(near(line.base, line.base, 0.1 * line.size), [&](size_t i) {
    const Line& other = lines_[i];
    return &other != &line && same_frame(other, line) && is_figure(other) &&
           std::ranges::any_of(other.text, [](char32_t c) { return c >= U'0' && c <= U'9'; });
  });
}

/// Each cell of the upper row has one below it: a text that wraps in its cell seldom has company.
bool ParagraphFinder::is_next_row(const Line& upper, const Line& lower) const {
  const double step = upper.base - lower.base;
  bool is_alone = true;
  for (size_t i : near(upper.base, upper.base, 0.3 * upper.size)) {
    const Line& beside = lines_[i];
    if (&beside == &upper || !same_frame(beside, upper)) continue;
    is_alone = false;
    const auto below = near(beside.base - step, beside.base - step, 0.3 * upper.size);
    if (std::ranges::none_of(below, [&](size_t k) {
          return same_frame(lines_[k], beside) && overlap(lines_[k], beside) > 0;
        }))
      return false;
  }
  return !is_alone;
}

/// Boxes side by side have their lines below each other, too, but each is written as a whole.
bool ParagraphFinder::begins_next_row(const Line& upper, const Line& lower) const {
  return is_next_row(upper, lower) &&
         !are_written_together(upper.glyphs.back(), lower.glyphs.front());
}

/// Several short cells beside a long one, and the same again below: each begins anew.
/// All that stands beside one was drawn before the other, as sheets are: row by row. A cell that
/// has several lines is drawn as a whole.
bool ParagraphFinder::are_drawn_in_rows(const Line& upper, const Line& lower) const {
  if (upper.glyphs.empty() || lower.glyphs.empty()) return false;
  const size_t last = upper.glyphs.back(), first = lower.glyphs.front();
  if (last > first) return false;
  const auto stands_between = [&](size_t i) {
    const Line& other = lines_[i];
    if (!same_frame(other, upper) || other.glyphs.empty() || other.glyphs.front() < last ||
        other.glyphs.back() > first)
      return false;
    const double exact = 0.05 * upper.size;
    return (std::abs(other.base - upper.base) < exact && other.left >= upper.right - exact) ||
           (std::abs(other.base - lower.base) < exact && other.right <= lower.left + exact);
  };
  return std::ranges::any_of(near(lower.base, upper.base, 0.1 * upper.size), stands_between) &&
         !is_in_column(upper);
}

/// A short label stands in front of it and a figure behind it, as in a list of what is on which
/// page.
bool ParagraphFinder::stands_in_row(const Line& line) const {
  constexpr double longest = 10;
  bool has_label = false, has_figure = false;
  for (const size_t i : near(line.base, line.base, 0.1 * line.size)) {
    const Line& other = lines_[i];
    if (!same_frame(other, line)) continue;
    has_label |= other.right < line.left && other.right - other.left < longest * line.size &&
                 std::ranges::any_of(other.text, is_letter);
    has_figure |= other.left > line.right && is_figure(other);
  }
  return has_label && has_figure;
}

/// Cells of a sheet that are cut at their edge, each by itself: no text goes on from there.
bool ParagraphFinder::are_cut_off(const Line& upper, const Line& lower) const {
  constexpr double least = 0.05;
  const auto clip_of = [&](const Line& line) {
    return page_.shown[page_.glyphs[line.glyphs.back()].shown].clip;
  };
  const auto is_cut = [&](const Line& line) {
    const size_t clip = clip_of(line);
    if (clip == SIZE_MAX || !page_.clips[clip].span) return false;
    const Matrix turn = line.turn();
    const double end = content::bounds(turn, page_.clips[clip].box).right;
    return line.left < end && line.right > end + least * line.size;
  };
  return clip_of(upper) != clip_of(lower) && (is_cut(upper) || is_cut(lower));
}

bool ParagraphFinder::are_rows(const Line& upper, const Line& lower) const {
  constexpr double longest_cell = 15;
  constexpr long several = 2;
  if (stands_in_row(upper) && stands_in_row(lower)) return true;
  if (are_cut_off(upper, lower)) return true;
  if (is_sheet_ && are_drawn_in_rows(upper, lower)) return true;
  if (figures_beside(upper) >= several && figures_beside(lower) >= several) return true;
  const auto beside = near(upper.base, upper.base, 0.3 * upper.size);
  const auto cells = std::ranges::count_if(beside, [&](size_t i) {
    return &lines_[i] != &upper && same_frame(lines_[i], upper) &&
           lines_[i].right - lines_[i].left < longest_cell * upper.size;
  });
  return cells >= several && !u_isULowercase(static_cast<UChar32>(lower.text[0])) &&
         begins_next_row(upper, lower) && !is_in_column(upper);
}

/// The lower line's first word had no room in the upper one.
bool ParagraphFinder::wraps_in_cell(const Line& upper, const Line& lower) const {
  // Those of web pages may stand far apart.
  const bool is_written_next = are_written_together(upper.glyphs.back(), lower.glyphs.front());
  if (upper.base - lower.base >
      (is_written_next ? 1.85 : 1.6) * height_of_script(lower) * upper.size)
    return false;
  if (is_figure(upper) && is_figure(lower)) return false;
  if (figures_beside(upper) > 0 && figures_beside(lower) > 0) return false;
  const double letter = (lower.right - lower.left) / static_cast<double>(lower.text.size());
  const double word = (static_cast<double>(end_of_first_word(lower.text)) + 0.5) * letter;
  const auto [start, end] = cell_around(upper, lower);
  if (!std::isfinite(end - start)) return false;
  // Both margins are as wide as the one at the edge where the lines meet.
  if (std::abs(upper.left - lower.left) <= 1 || hangs_behind_marker(upper, lower))
    return upper.right + word > end - (upper.left - start);
  if (std::abs(upper.right - lower.right) <= 1)
    return upper.left - word < start + (end - upper.right);
  const double centre = (upper.left + upper.right) / 2;
  return std::abs(centre - (lower.left + lower.right) / 2) <= 1 &&
         std::abs(centre - (start + end) / 2) <= 1 &&
         upper.right - upper.left + word > end - start - 0.6 * upper.size;
}

/// The same for a sentence in a cell with drawn sides, whatever stands beside one of its lines.
bool ParagraphFinder::fills_drawn_cell(const Line& upper, const Line& lower) const {
  constexpr std::u32string_view stops = U".:;!?)";
  return (u_isULowercase(static_cast<UChar32>(lower.text[0])) || has_no_case(lower.text[0])) &&
         !stops.contains(upper.text.back()) && !are_small_words(upper, lower) &&
         are_written_together(upper.glyphs.back(), lower.glyphs.front()) &&
         wraps_in_cell(upper, lower) && !are_rows(upper, lower);
}

/// In a table, the lines above and below a cell go on over the next one. Boxes stand apart.
bool ParagraphFinder::has_ruled_row(const Line& upper, const Line& lower) const {
  constexpr double farthest = 6, exact = 1;
  const double size = upper.size, reach = farthest * size;
  const auto [start, end] = cell_around(upper, lower);
  const Matrix turn = upper.turn();
  std::vector<pdf::Rect> rules;
  for (const Obstacle& obstacle : page_.obstacles)
    if (obstacle.kind == Obstacle::Kind::Rule || obstacle.kind == Obstacle::Kind::Edge)
      if (const pdf::Rect rule = content::bounds(turn, obstacle.box);
          rule.width() > rule.height() && rule.bottom > lower.base - reach &&
          rule.top < upper.base + reach)
        rules.push_back(rule);
  const auto covers = [&](double x, double height) {
    return std::ranges::any_of(rules, [&](const pdf::Rect& rule) {
      return std::abs(rule.bottom - height) < exact && rule.left < x && rule.right > x;
    });
  };
  const auto is_of_table = [&](const pdf::Rect& rule) {
    return rule.left <= upper.left && rule.right >= upper.right &&
           (covers(start - size, rule.bottom) || covers(end + size, rule.bottom));
  };
  return std::ranges::any_of(rules,
                             [&](const pdf::Rect& rule) {
                               return rule.bottom > upper.base + 0.5 * size && is_of_table(rule);
                             }) &&
         std::ranges::any_of(rules, [&](const pdf::Rect& rule) {
           return rule.top < lower.base && is_of_table(rule);
         });
}

/// Cells may be as wide as their longest line, wherever that was ended.
bool ParagraphFinder::fits_its_cell(const Line& upper, const Line& lower) const {
  constexpr double exact = 0.1;
  const auto [start, end] = cell_around(upper, lower);
  const double left = std::min(upper.left, lower.left), right = std::max(upper.right, lower.right);
  return std::abs((left - start) - (end - right)) < exact * upper.size;
}

/// The same for names and amounts, whose first letters tell nothing: lines above and below the row
/// show that it is one, and each of its lines is full.
bool ParagraphFinder::fills_ruled_cell(const Line& upper, const Line& lower) const {
  constexpr std::u32string_view stops = U".:;!?";
  constexpr double next_line = 1.6;
  const auto wraps = [&](const Line& above, const Line& below) {
    return are_written_together(above.glyphs.back(), below.glyphs.front()) &&
           wraps_in_cell(above, below);
  };
  const auto is_code = [&](const Line& line) {
    return entries_[static_cast<size_t>(&line - lines_.data())].is_code;
  };
  if (stops.contains(upper.text.back()) || are_small_words(upper, lower) ||
      (is_code(upper) && is_code(lower)) || begin_alike(upper.text, lower.text) ||
      upper.base - lower.base > next_line * height_of_script(lower) * upper.size ||
      !wraps(upper, lower) || are_rows(upper, lower) || fits_its_cell(upper, lower) ||
      !has_ruled_row(upper, lower))
    return false;
  const auto is_list = [&](const Line& line, double way) {
    const double end = line.base + way * next_line * line.size;
    return std::ranges::any_of(
        near(std::min(line.base, end), std::max(line.base, end), 0), [&](size_t i) {
          const Line& other = lines_[i];
          if (&other == &line || !same_frame(other, line) || !shares_place(other, line))
            return false;
          const Line &above = way > 0 ? other : line, &below = way > 0 ? line : other;
          return are_written_together(above.glyphs.back(), below.glyphs.front()) &&
                 !wraps_in_cell(above, below);
        });
  };
  return !is_list(upper, 1) && !is_list(lower, -1);
}

bool ParagraphFinder::shares_edge(const Line& upper, const Line& lower) {
  double tolerance = 0.25 * upper.size;
  // Word processors indent the first line of a paragraph by half an inch, however small it is.
  constexpr double half_inch = 36.5, full = 4;
  const double indent = upper.left - lower.left;
  if (indent > 0 && indent < half_inch && upper.right > lower.right - full * upper.size &&
      u_isULowercase(static_cast<UChar32>(lower.text[0])))
    return true;
  return std::abs(indent) <= 3 * upper.size || std::abs(lower.right - upper.right) <= tolerance ||
         std::abs(lower.left + lower.right - upper.left - upper.right) <= 2 * tolerance;
}

/// The text behind a label goes on below itself: "term: what it means". The number of the page may
/// stand below any letter.
bool ParagraphFinder::hangs_below(const Line& upper, const Line& lower) const {
  constexpr double short_line = 2.5;
  const bool needs_word = lower.right - lower.left < short_line * upper.size;
  if (upper.right <= lower.left + 0.5 * (lower.right - lower.left)) return false;
  for (size_t i = 0; i < upper.text.size(); ++i) {
    const bool begins_word = i == 0 || !u_isalnum(static_cast<UChar32>(upper.text[i - 1]));
    if (upper.sources[i] != nothing && (begins_word || !needs_word) &&
        std::abs(left_of(page_, upper, upper.sources[i]) - lower.left) < 0.1 * upper.size)
      return true;
  }
  return false;
}

/// A sentence whose last line is nothing but a name in typewriter letters: "... a call to" above
/// "ffi_prep_cif."
bool ParagraphFinder::ends_with_name(size_t above, size_t last) const {
  constexpr double shortest = 20, exact = 0.1, closest = 1.6, smallest = 0.7;
  const Line &upper = lines_[above], &lower = lines_[last];
  const std::u32string_view word =
      std::u32string_view(upper.text).substr(upper.text.rfind(U' ') + 1);
  return entries_[last].is_typewriter && !entries_[above].is_typewriter &&
         !lower.text.contains(U' ') && lower.text.ends_with(U'.') &&
         std::ranges::all_of(word,
                             [](char32_t c) { return u_isULowercase(static_cast<UChar32>(c)); }) &&
         upper.right - upper.left > shortest * upper.size && lower.size > smallest * upper.size &&
         lower.size < (1 + exact) * upper.size &&
         std::abs(upper.left - lower.left) < exact * upper.size &&
         upper.base - lower.base < closest * upper.size;
}

/// Set in the same font, or one with words in the font of the other.
bool ParagraphFinder::are_related(const Entry& a, const Entry& b) {
  return (a.family == b.family && a.bold == b.bold) || a.fonts.contains(b.font) ||
         b.fonts.contains(a.font);
}

/// A sentence has ended, and the next line is bold as a whole, or the first that is not.
bool ParagraphFinder::begins_heading(const Line& upper, const Line& lower, const Entry& a,
                                     const Entry& b) const {
  constexpr std::u32string_view ends = U".:!?";
  return (ends.find(upper.text.back()) != ends.npos || (b.bold && is_title(lower))) &&
         a.bold != b.bold && b.fonts.size() == 1 &&
         page_.shown[page_.glyphs[upper.glyphs.back()].shown].state.font.get() != b.font;
}

/// A bold title has a line to itself, though the first word of its text had room behind it.
bool ParagraphFinder::ends_heading(const Line& upper, const Line& lower, const Entry& a,
                                   const Entry& b) const {
  constexpr double blank = 0.3;
  return a.bold && a.fonts.size() == 1 && (!b.bold || b.fonts.size() > 1) && is_title(upper) &&
         upper.left < lower.left + 0.1 * upper.size &&
         upper.right + blank * upper.size + width_of_first_word(lower) < lower.right;
}

}  // namespace pdf_editor::text_edit
