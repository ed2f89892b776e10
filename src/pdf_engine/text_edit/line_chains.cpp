#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>

#include "pdf_engine/fonts/line_breaks.h"

namespace pdf_editor::text_edit {

namespace {

constexpr size_t longest_paragraph = 60;

}  // namespace

/// Among many long lines close together, as in a newspaper. The rows of tables are farther apart,
/// or end anywhere.
bool ParagraphFinder::is_in_column(const Line& line) const {
  constexpr double narrowest = 10, around = 5, indent = 3, closest = 1.35;
  constexpr size_t least = 5, fewest_full = 3;
  std::vector<size_t> lines, together;  // all of them, and those without white between them
  for (const size_t i : near(line.base, line.base, around * line.size)) {
    const Line& other = lines_[i];
    if (!same_frame(line, other) || other.right - other.left < narrowest * line.size ||
        std::abs(other.left - line.left) > indent * line.size ||
        std::abs(other.size - line.size) > 0.1 * line.size)
      continue;
    const bool is_apart =
        !lines.empty() && other.base - lines_[lines.back()].base > closest * line.size;
    if (is_apart && other.base <= line.base) together.clear();
    if (!is_apart || other.base <= line.base) together.push_back(i);
    lines.push_back(i);
  }
  if (lines.size() < least) return false;
  if (lines_[lines.back()].base - lines_[lines.front()].base <
      closest * line.size * static_cast<double>(lines.size() - 1))
    return true;
  std::vector<double> ends;
  for (const size_t i : together) ends.push_back(lines_[i].right);
  return together.size() >= least && common_edge(ends, 0.1 * line.size).second >= fewest_full;
}

/// "12" between "11" and "13", as closely as the lines of a text: each line has its number.
bool ParagraphFinder::counts_lines(const Line& line) const {
  constexpr double closest = 0.7, farthest = 4, exact = 0.1;
  constexpr size_t longest = 4;
  const auto number_of = [](const Line& it) {
    int number = 0;
    for (const char32_t c : it.text) {
      if (c < U'0' || c > U'9' || it.text.size() > longest) return -1;
      number = 10 * number + static_cast<int>(c - U'0');
    }
    return number;
  };
  const int number = number_of(line);
  const auto has_next = [&](double way) {
    const double from = line.base + way * closest * line.size,
                 to = line.base + way * farthest * line.size;
    return std::ranges::any_of(near(std::min(from, to), std::max(from, to), 0), [&](size_t i) {
      const Line& other = lines_[i];
      return same_frame(line, other) && std::abs(other.right - line.right) < exact * line.size &&
             number_of(other) == number - static_cast<int>(way);
    });
  };
  return number >= 0 && has_next(1) && has_next(-1);
}

/// A paragraph may begin with a letter that is as high as several of its lines.
bool ParagraphFinder::is_large_initial(const Line& initial, const Line& line) {
  constexpr double larger = 1.8, farthest = 1;
  return initial.text.size() == 1 && is_letter(initial.text[0]) &&
         initial.size > larger * line.size && initial.left < line.left &&
         line.left < initial.right + farthest * line.size;
}

/// Short texts side by side are the cells of a table.
bool ParagraphFinder::is_cell(const Line& line) const {
  return !is_in_column(line) &&
         std::ranges::any_of(near(line.base, line.base, 0.3 * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           return &other != &line && same_frame(line, other) && !is_large_initial(other, line) &&
                  std::max(other.right - other.left, line.right - line.left) < 15 * line.size &&
                  !counts_lines(other);
         });
}

/// Somebody wrote a text over the next one, as there was no room: their rows may even alternate.
bool ParagraphFinder::run_into_each_other(const Line& upper, const Line& lower) {
  constexpr double closest = 0.85, exact = 0.02, fewest = 2;
  const bool is_alike = std::abs(upper.size - lower.size) < exact * upper.size;
  return ((is_alike && upper.base - lower.base < closest * upper.size &&
           overlap(upper, lower) > 0) ||
          lie_over_each_other(upper, lower)) &&
         length_in_words(upper.text) >= fewest && length_in_words(lower.text) >= fewest;
}

/// Or he dragged one there. Only the order in which they were written tells where each belongs.
bool ParagraphFinder::lie_over_each_other(const Line& a, const Line& b) {
  constexpr double closest = 0.5, least = 1;
  const double size = std::min(a.size, b.size);
  return std::abs(a.base - b.base) < closest * size && overlap(a, b) > least * size;
}

void ParagraphFinder::link() {
  for (const Line& line : lines_) cells_.push_back(is_cell(line));
  for (size_t u = 0; u < lines_.size(); ++u) {
    const Line& upper = lines_[u];
    size_t below = nothing;
    for (size_t l : near(upper.base - 2.7 * upper.size, upper.base, 0)) {
      const Line& lower = lines_[l];
      if (lower.base >= upper.base - 0.3 * upper.size || !same_frame(upper, lower) ||
          run_into_each_other(upper, lower))
        continue;
      double narrower = std::min(upper.right - upper.left, lower.right - lower.left);
      // The last word may stand under the indent of the first line, with nothing behind it.
      const auto stands_behind = [&](size_t i) {
        return same_frame(lines_[i], lower) && lines_[i].left > lower.right &&
               overlap(lines_[i], upper) > 0;
      };
      const bool is_below =
          overlap(upper, lower) >= 0.5 * narrower ||
          (flows_on(upper, lower) &&
           (overlap(upper, lower) > 0 ||
            std::ranges::none_of(near(lower.base, lower.base, 0.1 * lower.size), stands_behind)));
      if (!is_below || is_raised_figure(upper, lower)) continue;
      const auto is_next = [&](const Line& it) {
        return are_written_together(upper.glyphs.back(), it.glyphs.front());
      };
      const bool is_nearer = below == nothing || (lie_over_each_other(lower, lines_[below]) &&
                                                          is_next(lower) != is_next(lines_[below])
                                                      ? is_next(lower)
                                                      : lower.base > lines_[below].base);
      if (is_nearer) below = l;
    }
    // A label beside one of two lines makes it no cell of its own.
    const auto is_aligned = [&](const Line& lower) {
      const double left = upper.left - lower.left, right = upper.right - lower.right;
      const bool is_long = upper.right - upper.left > 15 * upper.size;
      return (std::min(std::abs(right), std::abs(left + right) / 2) < 0.25 * upper.size &&
              upper.base - lower.base < 1.5 * upper.size) ||
             (is_long && std::abs(left) < 0.1 * upper.size);
    };
    const bool is_divided = below != nothing &&
                            (flows_on(upper, lines_[below]) || is_aligned(lines_[below]) ||
                             hangs_behind_marker(upper, lines_[below])) &&
                            is_joinable_hyphen(upper.text, lines_[below].text);
    if (is_divided) cells_[below] = cells_[u];
    // The first line of a paragraph may be the only one that has a text beside it.
    const auto is_in_sentence = [&](const Line& lower) {
      constexpr std::u32string_view stops = U".:;!?)>]}";
      constexpr double fewest = 4;
      return upper.text.contains(U' ') && !stops.contains(upper.text.back()) &&
             u_isULowercase(static_cast<UChar32>(lower.text[0])) &&
             !(upper.text.contains(U':') && lower.text.contains(U':')) &&
             length_in_words(upper.text) + length_in_words(lower.text) >= fewest;
    };
    // Wide lines may have texts beside them that are no cells of theirs.
    const auto is_wide_text = [&](const Line& lower) {
      constexpr double widest_cell = 15;
      return upper.right - upper.left > widest_cell * upper.size && is_in_sentence(lower) &&
             lower.right < upper.right + width_of_first_word(lower) &&
             std::ranges::none_of(near(lower.base, lower.base, 0.1 * lower.size), [&](size_t i) {
               return &lines_[i] != &lower && same_frame(lower, lines_[i]);
             });
    };
    if (below != nothing && flows_on(upper, lines_[below]) &&
        (!cells_[u] || (!cells_[below] && is_in_sentence(lines_[below])) ||
         is_wide_text(lines_[below])))
      cells_[u] = cells_[below] = false;
    if (below != nothing && cells_[u] && !cells_[below] &&
        fills_lines_of_cell(upper, lines_[below]) && are_written_as_cell(upper, lines_[below]))
      cells_[u] = false;
    if (below != nothing && !cells_[u] && cells_[below] &&
        (ends_full_lines(u, below) || ends_as_written(upper, lines_[below])))
      cells_[below] = false;
    if (below == nothing || !fits_below(upper, lines_[below], u, below)) continue;
    if (goes_on_in_cell(upper, lines_[below], true) || fills_drawn_cell(upper, lines_[below]))
      cells_[below] = cells_[u];
    else if (cells_[u] != cells_[below] || (!is_divided && are_rows(upper, lines_[below])) ||
             (cells_[u] && !is_divided && !wraps_in_cell(upper, lines_[below])))
      continue;
    Link& previous = entries_[below].previous;
    const double gap = upper.base - lines_[below].base;
    const auto goes_on = [&](const Line& it) {
      return are_written_together(it.glyphs.back(), lines_[below].glyphs.front());
    };
    const bool is_nearer = !previous || (lie_over_each_other(upper, lines_[previous.line]) &&
                                                 goes_on(upper) != goes_on(lines_[previous.line])
                                             ? goes_on(upper)
                                             : gap < previous.gap);
    if (is_nearer) previous = {u, gap};
  }
  for (size_t i = 0; i < lines_.size(); ++i)
    if (const Link& previous = entries_[i].previous)
      entries_[previous.line].next = {i, previous.gap};
}

/// With nothing but blanks between them.
bool ParagraphFinder::are_written_together(size_t last, size_t next) const {
  if (last >= next) return false;
  for (size_t i = last + 1; i < next; ++i)
    if (!page_.glyphs[i].is_blank()) return false;
  return true;
}

/// The last line of a paragraph, beside which another column ends. Behind the first cell of a row
/// comes the next one.
bool ParagraphFinder::ends_as_written(const Line& upper, const Line& lower) const {
  constexpr double exact = 0.1, same_row = 0.3;
  if (!are_written_together(upper.glyphs.back(), lower.glyphs.front()) ||
      std::abs(upper.left - lower.left) > exact * upper.size ||
      std::abs(upper.size - lower.size) > exact * upper.size || had_room_in_cell(upper, lower) ||
      (u_isUUppercase(static_cast<UChar32>(lower.text[0])) &&
       !entries_[static_cast<size_t>(&upper - lines_.data())].previous))
    return false;
  const auto next = std::find_if(page_.glyphs.begin() + static_cast<long>(lower.glyphs.back()) + 1,
                                 page_.glyphs.end(), std::not_fn(&Glyph::is_blank));
  return next == page_.glyphs.end() ||
         std::abs(lower.y(next->origin) - lower.base) > same_row * lower.size;
}

/// Tables are written cell by cell: nothing stands between two lines of one, but what stands beside
/// them comes before the next row, which has a text in that column, too.
bool ParagraphFinder::are_written_as_cell(const Line& upper, const Line& lower) const {
  constexpr double around = 12, same_row = 0.3, next_to = 1.2;
  const double size = upper.size;
  const auto are_next = [&](size_t last, size_t next) { return are_written_together(last, next); };
  if (!are_next(upper.glyphs.back(), lower.glyphs.front())) return false;
  const auto stands_below = [&](const Line& other) {
    return std::max(overlap(other, upper), overlap(other, lower)) > 0;
  };
  std::vector<size_t> column;
  for (const size_t i : near(lower.base - around * size, upper.base + around * size, 0))
    if (&lines_[i] != &upper && &lines_[i] != &lower && same_frame(lines_[i], upper) &&
        stands_below(lines_[i]))
      column.push_back(i);
  std::ranges::sort(column, {}, [&](size_t i) { return lines_[i].glyphs.front(); });
  // It may have more lines, unless each has one beside it.
  size_t first = upper.glyphs.front(), last = lower.glyphs.back();
  const Line *before = nullptr, *after = nullptr;
  const bool may_be_row = is_next_row(upper, lower);
  for (const size_t i : column) {
    const Line& other = lines_[i];
    if (other.glyphs.front() < last || after) continue;
    if (!may_be_row && are_next(last, other.glyphs.front()))
      last = other.glyphs.back();
    else
      after = &other;
  }
  for (const size_t i : column | std::views::reverse) {
    const Line& other = lines_[i];
    if (other.glyphs.back() > first || before) continue;
    if (!may_be_row && are_next(other.glyphs.back(), first))
      first = other.glyphs.front();
    else
      before = &other;
  }
  // A text beside them, and one below or above it in the other row: one of both was written in
  // between.
  const auto is_other_row = [&](const Line& row, size_t from, size_t to, double low, double high) {
    const auto is_between = [&](const Line& it) {
      return it.glyphs.front() > from && it.glyphs.front() < to;
    };
    const auto others = near(low, high, 0);
    return std::ranges::any_of(near(lower.base, upper.base, same_row * size), [&](size_t i) {
      const Line& beside = lines_[i];
      return same_frame(beside, upper) && beside.base > lower.base + same_row * size &&
             !stands_below(beside) && std::ranges::any_of(others, [&](size_t k) {
               const Line& other = lines_[k];
               return &other != &row && same_frame(other, upper) && overlap(other, beside) > 0 &&
                      (is_between(beside) || is_between(other));
             });
    });
  };
  return (before && is_other_row(*before, before->glyphs.back(), first,
                                 std::max(before->base, upper.base) + 0.01 * size,
                                 before->base + around * size)) ||
         (after && is_other_row(*after, last, after->glyphs.front(), after->base - next_to * size,
                                std::min(after->base + next_to * size, lower.base - size)));
}

/// The next word would have had room in a line: others that begin or end where it does, or have its
/// middle, are long enough.
bool ParagraphFinder::had_room_in_cell(const Line& upper, const Line& lower) const {
  constexpr double around = 20, exact = 0.1, blank = 0.25;
  const double size = upper.size;
  double border = INFINITY, start = -INFINITY;  // what stands beside it
  for (const size_t i : near(lower.base, upper.base, 0.3 * size)) {
    const Line& other = lines_[i];
    if (!same_frame(other, upper) || std::max(overlap(other, upper), overlap(other, lower)) > 0)
      continue;
    if (other.left > upper.right) border = std::min(border, other.left);
    if (other.right < upper.left) start = std::max(start, other.right);
  }
  const double needed =
      upper.right - upper.left + blank * size + width_of_first_word(lower) - exact * size;
  return std::ranges::any_of(near(upper.base, upper.base, around * size), [&](size_t i) {
    const Line& other = lines_[i];
    return same_frame(other, upper) && other.right < border && other.left > start &&
           shares_place(other, upper) && other.right - other.left > needed;
  });
}

/// Left, right or in the middle.
bool ParagraphFinder::shares_place(const Line& a, const Line& b) {
  constexpr double exact = 0.1, half_a_blank = 0.15;
  const double left = std::abs(a.left - b.left), right = std::abs(a.right - b.right),
               middle = std::abs(a.left + a.right - b.left - b.right) / 2;
  return std::min(left, right) < exact * b.size || middle < half_a_blank * b.size;
}

/// "root_ctx", "evaluate()", "size:" or an address: no sentence goes on from or with it.
bool is_name_in_program(std::u32string_view word) {
  constexpr std::u32string_view signs = U"_[]{}=:;<>\\@";
  return word.find_first_of(signs) != word.npos || word.contains(U"()");
}

/// Korean, Hindi or Thai: any word may go on with a sentence.
bool has_no_case(char32_t letter) {
  const auto c = static_cast<UChar32>(letter);
  return u_charType(c) == U_OTHER_LETTER;
}

/// Letters with marks above and below them, sometimes two, have higher lines.
double height_of_script(const Line& line) {
  constexpr double higher = 1.25;
  return pdf::fonts::needs_dictionary(line.text[0]) ? higher : 1;
}

/// Below each other, they are a list.
bool ParagraphFinder::are_small_words(const Line& upper, const Line& lower) const {
  return !upper.text.contains(U' ') && !lower.text.contains(U' ') &&
         (!u_isUUppercase(static_cast<UChar32>(upper.text[0])) || has_inner_capital(upper.text)) &&
         !entries_[static_cast<size_t>(&upper - lines_.data())].previous;
}

/// Names and many words of German begin with capitals. But other lines below go on in lower case,
/// and none had room for the first word of the next one.
bool ParagraphFinder::fills_lines_of_cell(const Line& upper, const Line& lower) const {
  constexpr double farthest = 1.6, exact = 0.1, blank = 0.25;
  std::vector<const Line*> lines{&upper, &lower};
  const auto goes_on = [&](size_t i) {
    const Line &last = *lines.back(), &next = lines_[i];
    return next.base < last.base - exact * last.size && same_frame(last, next) &&
           std::abs(next.left - last.left) < exact * last.size &&
           are_written_together(last.glyphs.back(), next.glyphs.front());
  };
  for (bool is_end = false; !is_end;) {
    const double base = lines.back()->base;
    const auto below = near(base - farthest * upper.size, base, 0);
    const auto next = std::ranges::find_if(below, goes_on);
    is_end = next == below.end();
    if (!is_end) lines.push_back(&lines_[*next]);
  }
  const double edge = (*std::ranges::max_element(lines, {}, &Line::right))->right;
  bool has_sentence = false;
  for (size_t i = 1; i < lines.size(); ++i) {
    const Line& line = *lines[i];
    has_sentence |= i > 1 && u_isULowercase(static_cast<UChar32>(line.text[0]));
    if (lines[i - 1]->right + blank * line.size + width_of_first_word(line) < edge) return false;
  }
  return has_sentence;
}

/// A sentence of a cell whose lines are written one after the other.
bool ParagraphFinder::goes_on_in_cell(const Line& upper, const Line& lower, bool is_prose) const {
  constexpr std::u32string_view stops = U".:;!?)";
  constexpr double farthest = 1.6, shortest_sentence = 3, long_sentence = 4, deepest = 2;
  const auto number = [&](const Line& line) { return static_cast<size_t>(&line - lines_.data()); };
  const std::u32string_view above = upper.text, below = lower.text;
  const bool is_divided = is_joinable_hyphen(above, below);
  // Notes in a program, and what each sign means.
  const auto have_sign = [&](std::u32string_view sign) {
    return above.contains(sign) && below.contains(sign);
  };
  if (below.starts_with(U"//") || have_sign(U" = ") || have_sign(U" <- ")) return false;
  // The first line may be, or all others.
  const bool is_indented = length_in_words(above) >= shortest_sentence &&
                           std::abs(upper.left - lower.left) < deepest * upper.size;
  const bool is_word = below.size() > 1 && std::ranges::all_of(below, is_letter);
  if (!is_divided &&
      (are_small_words(upper, lower) || is_name_in_program(above.substr(above.rfind(U' ') + 1)) ||
       is_name_in_program(below.substr(0, below.find(U' ')))))
    return false;
  // One as long as this needs no table around it, unless it may be a verse.
  const bool is_sentence =
      is_prose && length_in_words(above) >= long_sentence && figures_beside(upper) == 0 &&
      (u_isUUppercase(static_cast<UChar32>(above[0])) || entries_[number(upper)].previous) &&
      are_written_together(upper.glyphs.back(), lower.glyphs.front());
  return (u_isULowercase(static_cast<UChar32>(below[0])) || has_no_case(below[0]) ||
          ends_in_sentence(above)) &&
         !stops.contains(above.back()) &&
         upper.base - lower.base < farthest * height_of_script(lower) * upper.size &&
         (shares_place(upper, lower) || hangs_behind_marker(upper, lower) || is_indented) &&
         !is_figure(upper) && !is_formula(number(upper)) && !are_cut_off(upper, lower) &&
         (is_word || !is_formula(number(lower))) &&
         (is_sentence || are_written_as_cell(upper, lower)) && !had_room_in_cell(upper, lower);
}

/// The mark of a footnote, a little apart from its word, lies between two lines.
bool ParagraphFinder::is_raised_figure(const Line& line, const Line& other) {
  return other.size < 0.8 * line.size && other.right - other.left < 2 * line.size;
}

/// Its mark stands in front of it, raised.
bool ParagraphFinder::is_footnote(const Line& line) const {
  constexpr std::u32string_view signs = U"*\u2217†‡§¶";  // high by themselves
  return std::ranges::any_of(near(line.base, line.base, 0.6 * line.size), [&](size_t i) {
    const Line& mark = lines_[i];
    const bool is_sign = signs.contains(mark.text[0]) && mark.text.size() < 4;
    return same_frame(mark, line) &&
           (is_sign ||
            (is_raised_figure(line, mark) && mark.base > line.base + 0.15 * line.size)) &&
           mark.right > line.left - 1.5 * line.size && mark.right < line.left + 0.2 * line.size;
  });
}

/// "1995; 7:20-23." below two full lines, as far apart as these are, with nothing else below them.
bool ParagraphFinder::ends_full_lines(size_t above, size_t last) const {
  constexpr double exact = 0.02;
  const Line &upper = lines_[above], &lower = lines_[last];
  const double gap = upper.base - lower.base, slack = exact * upper.size;
  if (std::abs(upper.left - lower.left) > slack || std::abs(upper.size - lower.size) > slack ||
      lower.right > upper.right || entries_[above].font != entries_[last].font)
    return false;
  const auto is_as_full = [&](size_t i) {
    const Line& line = lines_[i];
    return same_frame(line, upper) && std::abs(line.base - upper.base - gap) < slack &&
           std::abs(line.right - upper.right) < slack &&
           std::abs(word_gap_of(line, 1) - word_gap_of(upper, 1)) > slack;
  };
  const auto stands_beside = [&](size_t i) {
    return i != last && same_frame(lines_[i], lower) && overlap(lines_[i], upper) > 0;
  };
  return std::ranges::any_of(near(upper.base + gap, upper.base + gap, slack), is_as_full) &&
         std::ranges::none_of(near(lower.base, lower.base, 0.3 * lower.size), stands_beside);
}

/// The last line of a paragraph may be as short as a cell.
bool ParagraphFinder::flows_on(const Line& upper, const Line& lower) {
  const double indent = upper.left - lower.left;  // of a first line
  return (u_isULowercase(static_cast<UChar32>(lower.text[0])) || upper.text.ends_with(U',')) &&
         indent > -0.1 * upper.size &&
         indent < (upper.right - upper.left > 15 * upper.size ? 3 : 0.1) * upper.size &&
         std::abs(lower.size - upper.size) < 0.01 * upper.size &&
         upper.base - lower.base < 1.5 * upper.size;
}

/// Typewriter words and small capitals may be smaller than the others, and yet more of a line
/// than these.
bool ParagraphFinder::have_one_size(size_t a, size_t b) const {
  constexpr double most = 1.12, most_in_line = 1.4;
  const double size = lines_[a].size, other = lines_[b].size;
  const double ratio = std::max(size, other) / std::min(size, other);
  const auto has = [&](size_t line, double wanted) {
    size_t found = 0;
    for (const auto& [it, letters] : entries_[line].sizes)
      if (std::abs(it - wanted) < 0.01 * wanted) found += letters;
    return found * 5 >= lines_[line].glyphs.size();
  };
  return ratio <= most || (ratio <= most_in_line && (has(a, other) || has(b, size)));
}

bool ParagraphFinder::is_fraction(const Line& upper, const Line& lower, const pdf::Rect& rule) {
  const double slack = 0.3 * upper.size, centre = rule.left + rule.right;
  return rule.height() <= rule.width() && rule.top < upper.base && rule.bottom > lower.base &&
         std::abs(upper.left + upper.right - centre) < slack &&
         std::abs(lower.left + lower.right - centre) < slack && upper.left > rule.left - slack &&
         std::abs(upper.left - lower.left) > slack;
}

/// The upper half of a fraction, which stands in the line of its formula.
bool ParagraphFinder::is_numerator(size_t number) const {
  constexpr double farthest = 2.2, longer = 1.5;
  const Line& line = lines_[number];
  if (!is_formula(number)) return false;
  const Matrix turn = line.turn();
  return std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
    if (obstacle.kind != Obstacle::Kind::Rule) return false;
    const pdf::Rect rule = content::bounds(turn, obstacle.box);
    const double centre = rule.left + rule.right, slack = 0.3 * line.size;
    const auto is_in_middle = [&](const Line& it) {
      return std::abs(it.left + it.right - centre) < slack && it.left > rule.left - slack;
    };
    if (rule.height() > rule.width() || rule.top > line.base || rule.top < line.base - line.size ||
        !is_in_middle(line) || rule.width() > line.right - line.left + longer * 2 * line.size)
      return false;
    return std::ranges::any_of(
        near(line.base - farthest * line.size, line.base - 0.5 * line.size, 0), [&](size_t i) {
          return same_frame(lines_[i], line) && lines_[i].base < rule.bottom &&
                 is_in_middle(lines_[i]);
        });
  });
}

/// Signs, figures and single letters, but no words.
bool ParagraphFinder::is_formula(size_t number) const {
  const Line& line = lines_[number];
  constexpr size_t shortest_word = 4;
  constexpr std::u32string_view brackets = U"()[]{}|/!-";
  size_t letters = 0;
  bool has_sign = false;
  if (entries_[number].is_typewriter) return false;
  // Indices stand lower: "Rxz" is no word.
  const auto stands_as = [&](size_t a, size_t b) {
    return line.sources[a] == nothing || line.sources[b] == nothing ||
           std::abs(line.y(page_.glyphs[line.sources[a]].origin) -
                    line.y(page_.glyphs[line.sources[b]].origin)) < 0.05 * line.size;
  };
  for (size_t i = 0; i < line.text.size(); ++i) {
    const char32_t c = line.text[i];
    const auto letter = static_cast<UChar32>(c);
    if (u_hasBinaryProperty(letter, UCHAR_IDEOGRAPHIC)) return false;
    has_sign |= u_charType(letter) == U_MATH_SYMBOL || brackets.find(c) != brackets.npos;
    if (!is_letter(c) || (i > 0 && !stands_as(i - 1, i))) letters = 0;
    letters += is_letter(c);
    if (letters == shortest_word) return false;
  }
  return has_sign || line.text.size() < shortest_word;
}

/// "2.3.1", with the heading behind it.
bool ParagraphFinder::is_number_of_heading(const Line& line) const {
  constexpr double farthest = 5;
  return line.text.find(U' ') == line.text.npos && line.text.find(U'.') != line.text.npos &&
         u_isdigit(static_cast<UChar32>(line.text.back())) &&
         std::ranges::any_of(near(line.base, line.base, 0.1 * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(line, other) && other.left > line.right &&
                  other.left < line.right + farthest * line.size;
         });
}

/// An explanation has ended, and what the next one is about hangs out in a typewriter font, or
/// below a blank line.
bool ParagraphFinder::begins_term(const Line& upper, const Line& lower, size_t u, size_t l) const {
  constexpr double least = 0.7, blank_line = 1.6;
  constexpr std::u32string_view stops = U".:!?";
  const bool is_apart = upper.base - lower.base > blank_line * upper.size;
  return (is_apart || (entries_[l].is_typewriter && !entries_[u].is_typewriter)) &&
         lower.left < upper.left - least * upper.size &&
         stops.find(upper.text.back()) != stops.npos;
}

/// ". . . . ." or "-----": no sentence goes on with it.
bool has_only_signs(std::u32string_view text) {
  constexpr long several = 4;
  return std::ranges::none_of(text,
                              [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) != 0; }) &&
         std::ranges::count_if(text, [](char32_t c) { return c != U' ' && c != unreadable; }) >=
             several;
}

/// The name of a piece of a program, "⟨Read the file⟩ ≡", or what had no room in the line above,
/// behind an arrow.
bool begins_piece_of_program(std::u32string_view text) {
  constexpr std::u32string_view arrow = U"\u02d3\u2192";
  return (text.front() == U'\u27e8' && text.back() == U'\u2261') || text.starts_with(arrow) ||
         text.front() == U'\u21aa';
}

/// "Total: 3.01 €" at the right, above a text that begins where others do.
bool ParagraphFinder::ends_above_text(const Line& upper, const Line& lower) const {
  constexpr double exact = 0.05, around = 20, directly = 2.2, half = 0.5, edge = 0.25, full = 4;
  if (upper.right - upper.left > half * (lower.right - lower.left) ||
      upper.right < lower.right - edge * upper.size ||
      u_isULowercase(static_cast<UChar32>(lower.text[0])))
    return false;
  const auto begins_like = [&](const Line& line, double reach, double shortest) {
    const double distance = reach * line.size;
    return std::ranges::any_of(near(line.base - distance, line.base + distance, 0), [&](size_t i) {
      return &lines_[i] != &line && same_frame(lines_[i], line) && lines_[i].right > shortest &&
             std::abs(lines_[i].left - line.left) < exact * line.size;
    });
  };
  // Beside a picture, several lines begin further in.
  return begins_like(lower, around, -INFINITY) &&
         !begins_like(upper, directly, upper.right - full * upper.size);
}

bool ParagraphFinder::fits_below(const Line& upper, const Line& lower, size_t u, size_t l) const {
  constexpr double tightest = 0.72;  // headings of web pages
  const double gap = upper.base - lower.base;
  // The sign of an item, with its text apart.
  constexpr std::u32string_view signs = U"*-•◦▪\u2010–—·●○■□➢✓";
  if (lower.text.size() == 1 && signs.find(lower.text[0]) != signs.npos) return false;
  if (has_only_signs(lower.text) || begins_piece_of_program(lower.text) ||
      upper.text.ends_with(U'\u2261'))
    return false;
  if (is_entry(upper) || is_number_of_heading(upper) || is_remark_at_end(upper, lower) ||
      begins_term(upper, lower, u, l) || gap < tightest * upper.size || gap > 2.6 * upper.size ||
      !(shares_edge(upper, lower) || hangs_below(upper, lower)) ||
      (!ends_with_name(u, l) && !(have_one_size(u, l) && are_related(entries_[u], entries_[l]))) ||
      begins_heading(upper, lower, entries_[u], entries_[l]) ||
      ends_heading(upper, lower, entries_[u], entries_[l]) || is_footnote(lower))
    return false;
  // Equations below each other.
  if (find_aligned_sign(page_, lines_, upper, &lower) != nothing) return false;
  if (is_numerator(l) || is_in_next_stripe(upper, lower) || begins_row(upper, lower) ||
      has_name_between(upper, lower) || ends_above_text(upper, lower))
    return false;
  Matrix turn = upper.turn();
  return std::ranges::none_of(page_.obstacles, [&](const Obstacle& obstacle) {
    if (obstacle.kind != Obstacle::Kind::Rule) return false;
    pdf::Rect rule = content::bounds(turn, obstacle.box);
    double middle = (rule.top + rule.bottom) / 2;
    // That of a root is no longer than what stands below it.
    if (lower.text.contains(U'\u221a') && rule.left > lower.left && rule.right < lower.right &&
        middle < lower.base + lower.size)
      return false;
    if (is_fraction(upper, lower, rule)) return true;
    // An underline is no longer than its text.
    const bool is_longer =
        rule.right >
        upper.right + (rule.left < upper.left - 0.2 * upper.size ? 0.2 : 3) * upper.size;
    // Entries of a menu that are far apart have a line each, lower than words are underlined.
    constexpr double far_apart = 2;
    const bool is_in_menu = gap > far_apart * upper.size;
    // The border of a cell may be close to the letters above it.
    const bool is_border = rule.left < std::min(upper.left, lower.left) - 0.3 * upper.size &&
                           rule.right > std::max(upper.right, lower.right) + upper.size;
    return rule.height() <= rule.width() && middle > lower.base + 0.5 * upper.size &&
           middle < upper.base - (is_border                 ? 0.15
                                  : is_longer || is_in_menu ? 0.25
                                                            : 0.45) *
                                     upper.size &&
           rule.right > std::max(upper.left, lower.left) &&
           rule.left < std::min(upper.right, lower.right);
  });
}

/// What a text is about may stand above it and further out, so it lies between two such texts.
bool ParagraphFinder::has_name_between(const Line& upper, const Line& lower) const {
  constexpr double apart = 1.6, least = 0.5, out = 6, longest = 10, between = 0.4;
  constexpr size_t shortest = 3;
  const double size = lower.size;
  if (upper.base - lower.base < apart * size) return false;
  return std::ranges::any_of(
      near(lower.base + between * size, upper.base - between * size, 0), [&](size_t i) {
        const Line& name = lines_[i];
        return same_frame(name, lower) && name.text.size() >= shortest && is_letter(name.text[0]) &&
               name.left < std::min(upper.left, lower.left) - least * size &&
               name.left > lower.left - out * size && name.right - name.left < longest * size;
      });
}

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

/// Whether the distance to the next line keeps the rhythm around it.
bool ParagraphFinder::continues(size_t a, size_t b, double gap) const {
  // One that became longer than the next would look as if it were full.
  if (!noted_alignment(lines_[a]).empty() || !noted_alignment(lines_[b]).empty()) return false;
  if (is_typed_rule(lines_[a].text) || is_typed_rule(lines_[b].text)) return false;
  const Link &before = entries_[a].previous, &after = entries_[b].next;
  // What was moved or written right below a text is no part of it, unless many lines stand so
  // close.
  constexpr double tight = 1.05, wider = 1.25, exact = 0.02;
  constexpr long many = 4;
  const auto is_wider = [&](const Link& link) { return link && link.gap > wider * gap; };
  const auto is_as_close = [&](const Entry& entry) {
    return entry.next && std::abs(entry.next.gap - gap) < exact * gap;
  };
  if (gap < tight * lines_[a].size && (is_wider(before) || is_wider(after)) &&
      std::ranges::count_if(entries_, is_as_close) < many)
    return false;
  // Some programs round the places of their lines: below the usual leading there is no white.
  const double closest = 1.15 * lines_[a].size;
  auto at_most = [&](double value, const Link& link) {
    return !link || value <= std::max(1.15 * link.gap, closest);
  };
  bool regular = before && std::abs(before.gap - gap) <= 0.15 * gap &&
                 at_most(before.gap, entries_[before.line].previous) &&
                 at_most(before.gap, entries_[a].next);
  if (!regular && after)
    regular = std::abs(after.gap - gap) <= 0.15 * gap && at_most(after.gap, entries_[b].previous) &&
              at_most(after.gap, entries_[after.line].next);
  // Lines of East Asian letters stand farther apart.
  const bool is_dense =
      pdf::fonts::may_go_on_between(lines_[a].text.back(), lines_[b].text.front());
  // A formula in it may push one line further down.
  constexpr double pushed = 1.5;
  const auto is_pushed = [&](const Link& link) { return !link || gap <= pushed * link.gap; };
  const bool goes_on = breaks_sentence(a, b, gap);
  return (at_most(gap, after) && at_most(gap, before) &&
          (gap <= (is_dense ? 1.95 : 1.75) * height_of_script(lines_[b]) * lines_[a].size ||
           regular || goes_on)) ||
         (goes_on && is_pushed(before) && is_pushed(after));
}

/// A long line ends in the middle of a sentence, however far the next one is.
bool ParagraphFinder::breaks_sentence(size_t above, size_t below, double gap) const {
  constexpr double widest = 2.2, shortest = 20, exact = 0.1, most = 3, tab = 1.2;
  const Line &upper = lines_[above], &lower = lines_[below];
  const double indent = upper.left - lower.left;
  for (size_t i = 1; i + 1 < upper.text.size(); ++i)
    if (upper.sources[i] == nothing && upper.sources[i - 1] != nothing &&
        upper.sources[i + 1] != nothing &&
        left_of(page_, upper, upper.sources[i + 1]) - right_of(page_, upper, upper.sources[i - 1]) >
            tab * upper.size)
      return false;
  // Korean and Thai have no small letters: there a line must be as full as others around.
  constexpr std::u32string_view stops = U".:;!?)\u3002\uff1a\uff1b\uff01\uff1f\uff09\u0964";
  const auto is_full = [&] {
    double edge = -INFINITY;
    for (const size_t i : near(upper.base, upper.base, shortest * upper.size))
      if (same_frame(lines_[i], upper) &&
          std::abs(lines_[i].left - lower.left) < exact * upper.size)
        edge = std::max(edge, lines_[i].right);
    return upper.right + width_of_first_word(lower) > edge;
  };
  return gap <= widest * upper.size && upper.right - upper.left > shortest * upper.size &&
         lower.right < upper.right + std::max(upper.size, width_of_first_word(lower)) &&
         indent > -exact * upper.size &&
         indent < (entries_[above].previous ? exact : most) * upper.size &&
         ((has_no_case(lower.text[0]) &&
           u_charDirection(static_cast<UChar32>(lower.text[0])) == U_LEFT_TO_RIGHT &&
           !stops.contains(upper.text.back()) && is_full()) ||
          ((is_letter(upper.text.back()) || upper.text.back() == U',') &&
           u_isULowercase(static_cast<UChar32>(lower.text[0])) && !entries_[above].is_typewriter &&
           !entries_[below].is_typewriter));
}

void ParagraphFinder::add_chain(size_t start, std::vector<bool>& taken,
                                std::vector<Paragraph>& paragraphs) const {
  Paragraph& paragraph = paragraphs.emplace_back();
  for (size_t line = start; line != nothing && !taken[line];) {
    paragraph.lines.push_back(line);
    taken[line] = true;
    const Link& next = entries_[line].next;
    if (!next || paragraph.lines.size() == longest_paragraph ||
        !continues(line, next.line, next.gap))
      break;
    line = next.line;
  }
}

/// A full line, and the next one goes on in lower case. Programs do so, too.
bool ParagraphFinder::is_prose(const Paragraph& paragraph) const {
  const Line& first = lines_[paragraph.lines[0]];
  // No program goes on behind the sign of a list.
  const bool is_item = has_marker(first) && paragraph.lines.size() > 1 &&
                       hangs_behind_marker(first, lines_[paragraph.lines[1]]);
  for (size_t i = 1; i < paragraph.lines.size(); ++i)
    if (!paragraph.ends_early[i - 1] && (is_item || !entries_[paragraph.lines[i]].is_typewriter) &&
        u_isULowercase(static_cast<UChar32>(lines_[paragraph.lines[i]].text[0])))
      return true;
  return false;
}

/// Among the words inside of lines: names have many, and German.
double ParagraphFinder::share_of_capitals(const Paragraph& paragraph) const {
  double words = 2, capitals = 1;
  for (const size_t line : paragraph.lines) {
    const std::u32string& text = lines_[line].text;
    for (size_t i = 1; i < text.size(); ++i) {
      if (text[i - 1] != U' ' || !is_letter(text[i])) continue;
      ++words;
      capitals += u_isUUppercase(static_cast<UChar32>(text[i])) != 0;
    }
  }
  return capitals / words;
}

/// Verses and lists of short items: lines end in the middle of a sentence, although the next word
/// would have fitted easily. Or each begins with a capital letter.
bool ParagraphFinder::has_lines_of_its_own(const Paragraph& paragraph) const {
  const size_t count = paragraph.lines.size();
  if (count < 3 || paragraph.alignment != Alignment::Left) return false;
  std::vector<double> ends;
  for (const size_t i : paragraph.lines) ends.push_back(lines_[i].right);
  // One line may reach over the edge.
  const size_t over = count > 3 ? 1 : 0;
  std::ranges::nth_element(ends, ends.begin() + static_cast<long>(over), std::greater());
  const double edge = ends[over];
  constexpr std::u32string_view stops = U".:;!?", open = U"-\u00ad/";
  constexpr double clearly = 1.2;
  constexpr double word_gap = 0.3;
  size_t full = 0, capitals = 0, sentences = 0, goes_on = 0;
  std::vector<double> loose;
  for (size_t i = 1; i < count; ++i) {
    const Line &above = lines_[paragraph.lines[i - 1]], &line = lines_[paragraph.lines[i]];
    // "Below is a list of some found in"
    constexpr double long_line = 20;
    if (open.find(above.text.back()) != open.npos ||
        (above.right - above.left > long_line * above.size && ends_openly(above.text)))
      return false;
    const bool ends_sentence = stops.find(above.text.back()) != stops.npos;
    sentences += ends_sentence;
    capitals += u_isUUppercase(static_cast<UChar32>(line.text[0])) != 0;
    const double room = (edge - above.right - width_of_first_word(line)) / line.size;
    full += room < word_gap;
    if (ends_sentence || room <= clearly) continue;
    loose.push_back(above.right);
    goes_on += u_isULowercase(static_cast<UChar32>(line.text[0])) != 0;
  }
  // Those beside a picture end at another edge.
  if (loose.size() > 1 && loose.size() + (goes_on == loose.size() ? 1 : 0) > full &&
      2 * common_edge(loose, 0.12 * lines_[paragraph.lines[0]].size).second <= loose.size() + 1)
    return true;
  const size_t breaks = count - 1;
  constexpr double by_accident = 0.02;
  return capitals == breaks && sentences * 3 <= breaks * 2 &&
         (!paragraph.has_edge || !loose.empty()) &&
         std::pow(share_of_capitals(paragraph), breaks) < by_accident;
}

/// Each line has a word or two in front of it, all at one place: "sort (a)   order elements".

/// Further texts begin below or above these, and their labels below those of these.
bool ParagraphFinder::begins_more_rows(const Paragraph& paragraph) const {
  constexpr double around = 8, exact = 0.05, wide = 0.9;
  const Line& first = lines_[paragraph.lines[0]];
  const Line* label = text_before(first);
  const auto begins_at = [&](double place, double at) {
    return std::abs(place - at) < exact * first.size;
  };
  // Both may be one text, with a gap between them.
  const auto has_gap_there = [&](const Line& line) {
    for (size_t i = 1; i + 1 < line.text.size(); ++i)
      if (line.sources[i] == nothing && line.sources[i - 1] != nothing &&
          line.sources[i + 1] != nothing &&
          begins_at(left_of(page_, line, line.sources[i + 1]), first.left))
        return first.left - right_of(page_, line, line.sources[i - 1]) > wide * line.size;
    return false;
  };
  const auto is_row = [&](size_t i) {
    const Line& line = lines_[i];
    if (std::ranges::find(paragraph.lines, i) != paragraph.lines.end() || !same_frame(line, first))
      return false;
    if (begins_at(line.left, label->left)) return has_gap_there(line);
    const Line* other = begins_at(line.left, first.left) ? text_before(line) : nullptr;
    return other && begins_at(other->left, label->left);
  };
  return label && std::ranges::any_of(near(first.base, first.base, around * first.size), is_row);
}

bool ParagraphFinder::are_explanations(const Paragraph& paragraph) const {
  constexpr size_t fewest = 3;
  constexpr double longest = 15, shorter = 0.8, exact = 0.1;
  if (paragraph.lines.size() < 2) return false;
  // Of two, the first has to be a formula, or their labels are names in a font of their own.
  const bool is_pair = paragraph.lines.size() < fewest && !is_formula(paragraph.lines[0]);
  const Line &first = lines_[paragraph.lines[0]], &second = lines_[paragraph.lines[1]];
  constexpr double apart = 1.55;  // items of lists are
  constexpr std::u32string_view closing = U".:;!?)";
  const bool are_apart =
      first.base - second.base > apart * first.size && closing.contains(first.text.back());
  const bool has_rows = is_pair && (are_apart || begins_more_rows(paragraph));
  if (is_pair && !has_rows &&
      !u_isUUppercase(static_cast<UChar32>(lines_[paragraph.lines[1]].text[0])))
    return false;
  std::vector<double> widths;
  double left = 0;
  for (const size_t i : paragraph.lines) {
    const Line& line = lines_[i];
    const Line* label = text_before(line);
    const bool is_name = label && label->text.find(U' ') == label->text.npos &&
                         font_of(label->glyphs[0]) != entries_[i].font;
    // Names that belong to another one are indented.
    const bool may_be_indented = is_name && u_isUUppercase(static_cast<UChar32>(line.text[0]));
    constexpr double deepest = 2;
    // Lines of prose may be numbered.
    if (!label || label->right - label->left > longest * line.size ||
        std::ranges::none_of(label->text, is_letter) || (is_pair && !has_rows && !is_name) ||
        (!widths.empty() &&
         std::abs(label->left - left) > (may_be_indented ? deepest : exact) * line.size))
      return false;
    left = label->left;
    widths.push_back(label->right - label->left);
  }
  const double widest = std::ranges::max(widths);
  return has_rows ||
         2 * std::ranges::count_if(widths, [&](double it) { return it < shorter * widest; }) >=
             static_cast<long>(widths.size());
}

/// "insert (Channel)", "remove (Channel)"
bool ParagraphFinder::end_alike(const Paragraph& paragraph) const {
  const auto last_word = [&](size_t line) {
    const std::u32string_view text = lines_[line].text;
    const size_t blank = text.rfind(U' ');
    return blank == text.npos ? std::u32string_view() : text.substr(blank);
  };
  const std::u32string_view word = last_word(paragraph.lines[0]);
  return paragraph.lines.size() > 2 && !word.empty() &&
         std::ranges::all_of(paragraph.lines, [&](size_t i) { return last_word(i) == word; });
}

/// The first words of each line, and nothing else of it, have a font of their own.
bool ParagraphFinder::begin_with_terms(const Paragraph& paragraph) const {
  constexpr size_t fewest = 3;
  const Line& first = lines_[paragraph.lines[0]];
  const ShownFont* font = font_of(first.glyphs.front());
  const auto begins_with_term = [&](size_t i) {
    const Line& line = lines_[i];
    const auto is_of_term = [&](size_t glyph) {
      return glyph == nothing || font_of(glyph) == font;
    };
    constexpr long shortest = 3;
    const auto end = std::ranges::find_if_not(line.sources, is_of_term);
    return end != line.sources.begin() && line.sources.end() - end >= shortest &&
           line.text[static_cast<size_t>(end - line.sources.begin()) - 1] == U' ' &&
           std::none_of(end, line.sources.end(),
                        [&](size_t glyph) { return glyph != nothing && font_of(glyph) == font; });
  };
  if (!std::ranges::all_of(paragraph.lines, begins_with_term)) return false;
  // Two may do so by accident, but not among others.
  constexpr double around = 5, exact = 0.05;
  return paragraph.lines.size() >= fewest ||
         std::ranges::any_of(near(first.base, first.base, around * first.size), [&](size_t i) {
           return std::ranges::find(paragraph.lines, i) == paragraph.lines.end() &&
                  same_frame(lines_[i], first) &&
                  std::abs(lines_[i].left - first.left) < exact * first.size && begins_with_term(i);
         });
}

/// "α alpha", "β beta": no sentence has a word of one letter in front of each line.
bool ParagraphFinder::begin_with_signs(const Paragraph& paragraph) const {
  constexpr size_t fewest = 4;
  return paragraph.lines.size() >= fewest && std::ranges::all_of(paragraph.lines, [&](size_t i) {
           return lines_[i].text.find(U' ') == 1;
         });
}

/// Commands do.
bool ParagraphFinder::has_one_line_twice(const Paragraph& paragraph) const {
  std::set<std::u32string_view> texts;
  return std::ranges::any_of(paragraph.lines, [&](size_t i) {
    return entries_[i].has_one_width && !texts.insert(lines_[i].text).second;
  });
}

/// Each line is a sentence, or several. None is if all but the last were filled to one edge.
bool ParagraphFinder::are_sentences(const Paragraph& paragraph) const {
  constexpr std::u32string_view stops = U".!?。！？।";
  constexpr double exact = 0.01;
  const Line& first = lines_[paragraph.lines[0]];
  if (std::all_of(paragraph.lines.begin(), paragraph.lines.end() - 1, [&](size_t i) {
        return !entries_[i].has_one_width &&
               std::abs(lines_[i].right - first.right) < exact * first.size;
      }))
    return false;
  for (size_t i = 1; i < paragraph.lines.size(); ++i)
    if (const auto next = static_cast<UChar32>(lines_[paragraph.lines[i]].text.front());
        stops.find(lines_[paragraph.lines[i - 1]].text.back()) == stops.npos ||
        (!u_isUUppercase(next) && !u_isdigit(next) &&
         !has_no_case(lines_[paragraph.lines[i]].text[0])))
      return false;
  return paragraph.lines.size() > 2;
}

/// One gap far wider than the others, with a text at both sides: "name      what it is".
bool ParagraphFinder::has_tab(const Line& line) const {
  constexpr double least = 1.2, wider = 2.5;
  std::vector<double> gaps;
  double start = 0, end = 0;  // of the widest one
  for (size_t i = has_marker(line) ? line.text.find(U' ') + 1 : 1; i + 1 < line.text.size(); ++i) {
    if (line.sources[i] != nothing || line.sources[i - 1] == nothing ||
        line.sources[i + 1] == nothing)
      continue;
    const double from = right_of(page_, line, line.sources[i - 1]),
                 to = left_of(page_, line, line.sources[i + 1]);
    if (to - from > end - start) start = from, end = to;
    gaps.push_back(to - from);
  }
  if (end - start < least * line.size) return false;
  std::ranges::sort(gaps);
  return (gaps.size() == 1 || gaps.back() > wider * gaps[(gaps.size() - 1) / 2]) &&
         std::ranges::none_of(near(line.base, line.base, 0.3 * line.size), [&](size_t i) {
           return lines_[i].left < end && lines_[i].right > start && &lines_[i] != &line;
         });
}

/// "##  what a program said"
bool ParagraphFinder::has_prompt(const Line& line) const {
  return std::ranges::any_of(near(line.base, line.base, 0.1 * line.size), [&](size_t i) {
    const std::u32string& text = lines_[i].text;
    return lines_[i].right < line.left && (text == U"##" || text == U">" || text == U"+");
  });
}

/// None of the next words had room in their box. So it is where each line has only one.
bool ParagraphFinder::fills_box(const Paragraph& paragraph) const {
  const std::vector<size_t>& lines = paragraph.lines;
  if (std::ranges::none_of(lines, [&](size_t i) {
        return length_in_words(lines_[i].text) > 1 || has_no_case(lines_[i].text[0]);
      }))
    return false;
  for (size_t i = 1; i < lines.size(); ++i)
    if (!wraps_in_cell(lines_[lines[i - 1]], lines_[lines[i]]) ||
        !are_written_together(lines_[lines[i - 1]].glyphs.back(), lines_[lines[i]].glyphs.front()))
      return false;
  return lines.size() > 2;
}

/// Program code, verses, addresses: nearly every line ends where its writer wanted it. In a
/// column of names or headings, every line has a few words and begins anew.
bool ParagraphFinder::is_list(const Paragraph& paragraph) const {
  const size_t count = paragraph.lines.size();
  const auto wrapped = std::ranges::count(paragraph.ends_early, false);
  if (count < 2 || fills_box(paragraph)) return false;
  const auto is_typewriter = [&](size_t i) { return entries_[i].is_typewriter; };
  const bool are_cells = paragraph.alignment == Alignment::Right &&
                         std::ranges::all_of(paragraph.lines, is_typewriter);
  const bool is_output = std::ranges::all_of(paragraph.lines, [&](size_t i) {
    return entries_[i].is_typewriter && has_prompt(lines_[i]);
  });
  // XML, whatever its font is.
  const auto are_tags = [&](size_t i) {
    return lines_[i].text.front() == U'<' && lines_[i].text.back() == U'>';
  };
  const auto tags = std::ranges::count_if(paragraph.lines, are_tags);
  // No sentence has the name of a function on each line.
  constexpr size_t several = 3;
  const auto is_name = [&](size_t i) {
    return !lines_[i].text.contains(U' ') && is_name_in_program(lines_[i].text);
  };
  const bool are_names = count >= several && std::ranges::all_of(paragraph.lines, is_name);
  if (are_cells || are_sentences(paragraph) || end_alike(paragraph) ||
      begin_with_terms(paragraph) || begin_with_signs(paragraph) || has_one_line_twice(paragraph) ||
      is_output || are_names || 2 * tags > static_cast<long>(count) ||
      has_lines_of_its_own(paragraph) || are_explanations(paragraph) || is_address(paragraph) ||
      std::ranges::all_of(paragraph.lines, [&](size_t i) { return has_tab(lines_[i]); }))
    return true;
  // Two that end at one place by accident: no column ends there.
  if (count == 2 && wrapped == 0 && paragraph.has_edge && paragraph.alignment == Alignment::Left)
    return true;
  // The longest line is always a full one, unless the column is known to be wider.
  const long longest = paragraph.has_edge ? 0 : 1;
  if (count > 2 && wrapped <= longest + static_cast<long>(count) / 8 &&
      paragraph.alignment == Alignment::Left)
    return !is_prose(paragraph);
  double words = 0;
  size_t rows = 0, flowing = 0, listed = 0;
  // East Asian sentences have no small letters, but fill their cells.
  const auto goes_on = [&](const Line& above, const Line& line) {
    return u_hasBinaryProperty(static_cast<UChar32>(above.text.back()), UCHAR_IDEOGRAPHIC) &&
           u_hasBinaryProperty(static_cast<UChar32>(line.text.front()), UCHAR_IDEOGRAPHIC) &&
           wraps_in_cell(above, line) && !is_next_row(above, line);
  };
  for (size_t i = 0; i < count; ++i) {
    const Line& line = lines_[paragraph.lines[i]];
    words += length_in_words(line.text);
    if (i == 0) continue;
    const Line& above = lines_[paragraph.lines[i - 1]];
    constexpr std::u32string_view open = U"-\u00ad,";
    flowing += !entries_[paragraph.lines[i]].is_typewriter &&
               (u_isULowercase(static_cast<UChar32>(line.text[0])) ||
                open.find(above.text.back()) != open.npos || goes_on(above, line));
    rows += cells_[paragraph.lines[i]] && begins_next_row(above, line);
    listed += above.text.back() == U',' || above.text.back() == U';';
  }
  if (rows + 1 == count && flowing * 4 < count) return true;
  constexpr double a_few_words = 3;
  if (count > 2 && listed + 1 == count && words < a_few_words * static_cast<double>(count))
    return true;
  if (count > 3 && listed * 4 >= 3 * (count - 1) && !paragraph.has_edge &&
      !has_divided_word(paragraph))
    return true;
  // Names below each other, in small letters as well.
  constexpr size_t a_few = 3;
  const bool is_label = paragraph.alignment == Alignment::Center && flowing + 1 == count &&
                        begins_sentence(lines_[paragraph.lines[0]].text);
  if (count >= a_few && words == static_cast<double>(count) && !has_divided_word(paragraph) &&
      !is_label)
    return true;
  if (flowing > 0) return false;
  return 2 * words <= 5 * static_cast<double>(count);
}

/// A sign by itself stands in front, whatever its font says that it is: that of a bullet may call
/// it "u", but then it stands in front of other lines as well.
bool ParagraphFinder::has_sign_before(const Line& line) const {
  constexpr double farthest = 3.5, farthest_bullet = 6, around = 12, exact = 0.05;
  const auto is_repeated = [&](const Line& sign) {
    return std::ranges::any_of(near(sign.base, sign.base, around * sign.size), [&](size_t i) {
      const Line& other = lines_[i];
      return &other != &sign && same_frame(other, sign) && other.text == sign.text &&
             font_of(other.glyphs[0]) == font_of(sign.glyphs[0]) &&
             std::abs(other.left - sign.left) < exact * sign.size;
    });
  };
  const ShownFont* font = entries_[static_cast<size_t>(&line - lines_.data())].font;
  // Where nothing tells what a sign is, its place hardly does, either.
  constexpr double level = 0.3, lower = 0.5;
  return std::ranges::any_of(near(line.base, line.base, lower * line.size), [&](size_t i) {
    const Line& sign = lines_[i];
    // Type 3 fonts may draw one upside down.
    const bool is_vague = sign.text[0] == unreadable && sign.hidden == line.hidden &&
                          (sign.along - line.along).length() < 0.01;
    if (!(is_vague || same_frame(sign, line)) || sign.text.size() != 1 || sign.right >= line.left ||
        (std::abs(sign.base - line.base) > level * line.size && !is_vague) ||
        sign.right <=
            line.left - (is_bullet(sign.text[0]) ? farthest_bullet : farthest) * line.size)
      return false;
    const auto character = static_cast<UChar32>(sign.text[0]);
    return !u_isalnum(character) || u_charType(character) == U_MODIFIER_LETTER ||
           (u_isULowercase(character) && font_of(sign.glyphs[0]) != font && is_repeated(sign));
  });
}

/// A list inside of an item: its bullet stands at a place of its own, or never in a sentence.
bool ParagraphFinder::begins_inner_item(const Line& above, const Line& line) const {
  constexpr double apart = 0.3;
  const size_t blank = above.text.find(U' ');
  const double text =
      blank == above.text.npos ? above.left : left_of(page_, above, above.sources[blank + 1]);
  constexpr std::u32string_view inner = U"◦○▪▫■□";
  return inner.contains(line.text[0]) ||
         (is_bullet(line.text[0]) && std::abs(line.left - above.left) > apart * line.size &&
          std::abs(line.left - text) > apart * line.size);
}

/// "3. Title" above "A. Part of it": two headings or items, wherever they begin. Initials are none.
bool ParagraphFinder::are_numbered(const Line& above, const Line& line) {
  const auto is_digit = [](const Line& it) {
    return u_isdigit(static_cast<UChar32>(it.text[0])) != 0;
  };
  return has_marker(above) && has_marker(line) && (is_digit(above) || is_digit(line));
}

/// References hang out, each with the same indent below its first line. Where new paragraphs are
/// indented, the lines above them are short, or most full lines go on without an indent.
std::vector<size_t> ParagraphFinder::hanging_entries(const std::vector<size_t>& lines,
                                                     const std::vector<double>& lefts) const {
  constexpr double exact = 0.1, least = 0.7, most = 4, full = 1.5;
  const double size = lines_[lines[0]].size, column = lefts[0];
  double indent = 0, edge = -INFINITY;
  for (const size_t line : lines) edge = std::max(edge, lines_[line].right);
  std::vector<size_t> entries;
  size_t below = 0, flowing = 0;
  for (size_t i = 0; i < lines.size(); ++i) {
    const double in = lefts[i] - column;
    const bool follows_first = !entries.empty() && entries.back() + 1 == i;
    const bool follows_full = follows_first && lines_[lines[i - 1]].right > edge - full * size;
    if (std::abs(in) < exact * size) {
      entries.push_back(i);
      flowing += follows_full;
      continue;
    }
    if (indent == 0) indent = in;
    if (in < least * size || in > most * size || std::abs(in - indent) > exact * size ||
        (follows_first && !follows_full))
      return {};
    ++below;
  }
  return below > 1 && flowing <= below ? entries : std::vector<size_t>();
}

/// All lines begin at one of two places, and those above the outer ones are full: each of the
/// others begins a paragraph, however many have only one line.
std::vector<size_t> ParagraphFinder::indented_starts(const std::vector<size_t>& lines,
                                                     const std::vector<double>& lefts) const {
  constexpr double exact = 0.1, least = 0.7, most = 4;
  const double size = lines_[lines[0]].size, column = std::ranges::min(lefts);
  double indent = 0, edge = -INFINITY;
  for (const size_t line : lines) edge = std::max(edge, lines_[line].right);
  std::vector<size_t> starts{0};
  bool goes_on = false;
  for (size_t i = 0; i < lines.size(); ++i) {
    const double in = lefts[i] - column;
    if (std::abs(in) < exact * size) {
      if (i == 0) continue;
      const Line& above = lines_[lines[i - 1]];
      if (!is_joinable_hyphen(above.text, lines_[lines[i]].text) &&
          above.right + width_of_first_word(lines_[lines[i]]) < edge)
        return {};
      goes_on = true;
      continue;
    }
    if (indent == 0) indent = in;
    if (in < least * size || in > most * size || std::abs(in - indent) > exact * size) return {};
    if (i == 0) continue;
    // Beside a large initial.
    if (u_isULowercase(static_cast<UChar32>(lines_[lines[i]].text[0]))) return {};
    starts.push_back(i);
  }
  return goes_on ? starts : std::vector<size_t>();
}

/// "4. Because", where other items begin with their numbers exactly below each other.
bool ParagraphFinder::is_numbered_like_others(size_t number, const std::vector<size_t>& own) const {
  constexpr double around = 12, exact = 0.05;
  const auto is_numbered_item = [](const Line& line) {
    const size_t blank = line.text.find(U' ');
    return has_marker(line) && blank != line.text.npos && blank + 1 < line.text.size() &&
           u_isdigit(static_cast<UChar32>(line.text[0])) != 0 &&
           u_isUUppercase(static_cast<UChar32>(line.text[blank + 1])) != 0;
  };
  const Line& line = lines_[number];
  return is_numbered_item(line) &&
         std::ranges::any_of(near(line.base, line.base, around * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           return std::ranges::find(own, i) == own.end() && same_frame(line, other) &&
                  is_numbered_item(other) && std::abs(other.left - line.left) < exact * line.size &&
                  entries_[i].font == entries_[number].font &&
                  std::abs(other.size - line.size) < exact * line.size;
         });
}

/// The lines of a chain that begin a new paragraph: with a marker as others have it, with an
/// indent, or hanging out.
std::vector<size_t> ParagraphFinder::starts_in(const std::vector<size_t>& lines) const {
  std::vector<size_t> starts{0}, items;
  // "(1)" may stand in a sentence, too, unless it has an indent.
  double column = INFINITY;
  for (const size_t i : lines) column = std::min(column, lines_[i].left);
  const auto has_indented_number = [&](const Line& line) {
    constexpr double least = 0.3;
    const std::u32string_view text = line.text;
    const size_t end = text.find_first_not_of(U"0123456789", 1);
    return text.starts_with(U'(') && end > 1 && end < 4 && text.substr(end).starts_with(U") ") &&
           line.left > column + least * line.size;
  };
  // And so may "[2]", unless others count on.
  const auto is_reference = [](std::u32string_view text) {
    const size_t end = text.find(U"] ");
    return text.starts_with(U'[') && end != text.npos && end > 1 &&
           text.find_first_not_of(U"0123456789", 1) == end;
  };
  const auto has_counted_reference = [&](const std::u32string& text) {
    return is_reference(text) && std::ranges::any_of(lines, [&](size_t i) {
             const std::u32string& other = lines_[i].text;
             return is_reference(other) && (counts_on(text.substr(1), other.substr(1)) ||
                                            counts_on(other.substr(1), text.substr(1)));
           });
  };
  for (size_t i = 0; i < lines.size(); ++i)
    if ((i == 0 || !begins_with_initial(lines_[lines[i]], lines_[lines[i - 1]])) &&
        (has_marker(lines_[lines[i]]) || has_indented_number(lines_[lines[i]]) ||
         has_counted_reference(lines_[lines[i]].text) || has_sign_before(lines_[lines[i]]) ||
         has_picture_before(lines_[lines[i]])) &&
        (items.empty() ||
         std::ranges::any_of(items,
                             [&](size_t item) {
                               return std::abs(lines_[lines[i]].left - lines_[lines[item]].left) <=
                                      0.5 * lines_[lines[i]].size;
                             }) ||
         has_picture_before(lines_[lines[i]]) ||
         // "[10]" begins further left than "[9]".
         has_counted_reference(lines_[lines[i]].text) ||
         are_numbered(lines_[lines[i - 1]], lines_[lines[i]]) ||
         begins_inner_item(lines_[lines[i - 1]], lines_[lines[i]])))
      items.push_back(i);
  if (items.size() > 1) {
    if (items[0] == 0) items.erase(items.begin());
    starts.insert(starts.end(), items.begin(), items.end());
    return starts;
  }
  if (items.size() == 1 && items[0] > 0 && is_numbered_like_others(lines[items[0]], lines)) {
    starts.push_back(items[0]);
    return starts;
  }
  std::vector<double> lefts;
  for (size_t line : lines) lefts.push_back(lines_[line].left);
  double size = lines_[lines[0]].size;
  auto [left, same] = common_edge(lefts, 0.2 * size);
  bool is_column = same * 5 >= lines.size() * 3;
  if (!is_column) {
    // Two paragraphs of a few lines each, indented alike.
    const double column = std::ranges::min(lefts);
    const auto begin_at = [&](double edge) {
      return static_cast<size_t>(std::ranges::count_if(
          lefts, [&](double other) { return std::abs(other - edge) < 0.1 * size; }));
    };
    is_column = begin_at(column) > 1 && lefts[0] > column + 0.7 * size &&
                begin_at(column) + begin_at(lefts[0]) == lines.size();
    left = column;
  }
  // Labels in the middle of something: two of their lines may be equally long.
  const auto has_centre = [&](size_t line) {
    constexpr double exact = 0.04;
    const Line& first = lines_[lines[0]];
    return std::abs(lines_[line].left + lines_[line].right - first.left - first.right) <
           exact * size;
  };
  if (same < lines.size() && std::ranges::all_of(lines, has_centre)) return starts;
  if (const auto entries = hanging_entries(lines, lefts); entries.size() > 1) return entries;
  if (const auto indented = indented_starts(lines, lefts); indented.size() > 1) return indented;
  // What a function does, below its arguments, which have an indent of their own.
  if (lines.size() > 3 && !is_column && lefts[2] > lefts[0] + 0.7 * size &&
      lefts[1] > lefts[2] + 0.7 * size && std::abs(lefts[3] - lefts[0]) < 0.1 * size)
    return {0, 2};
  if (lines.size() < 3 || !is_column) return starts;
  // The column may go round a picture.
  const auto goes_on = [&](size_t i) {
    const char32_t last = lines_[lines[i - 1]].text.back();
    return std::abs(lefts[i] - lefts[i - 1]) < 0.2 * size && (is_letter(last) || last == U',') &&
           u_isULowercase(static_cast<UChar32>(lines_[lines[i]].text[0]));
  };
  for (size_t i = 1; i < lines.size(); ++i)
    if (std::abs(lefts[i] - left) > 0.7 * size && !goes_on(i) &&
        !is_joinable_hyphen(lines_[lines[i - 1]].text, lines_[lines[i]].text) &&
        (i + 1 == lines.size() || std::abs(lefts[i + 1] - left) <= 0.2 * size))
      starts.push_back(i);
  return starts;
}

}  // namespace pdf_editor::text_edit
