#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>

#include "pdf_engine/fonts/line_breaks.h"
#include "pdf_engine/text_edit/line_words.h"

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
    // So may any line of an item.
    if (below != nothing && cells_[u] != cells_[below] && goes_on_in_item(upper, lines_[below]))
      cells_[u] = cells_[below] = false;
    if (below != nothing && cells_[u] && !cells_[below] &&
        fills_lines_of_cell(upper, lines_[below]) && are_written_as_cell(upper, lines_[below]))
      cells_[u] = false;
    if (below != nothing && !cells_[u] && cells_[below] &&
        (ends_full_lines(u, below) || ends_as_written(upper, lines_[below])))
      cells_[below] = false;
    if (below == nothing || !fits_below(upper, lines_[below], u, below)) continue;
    if (goes_on_in_cell(upper, lines_[below], true) || fills_drawn_cell(upper, lines_[below]) ||
        fills_ruled_cell(upper, lines_[below]))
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

/// "1. Peel the potatoes" above "and cut them", which begins below "Peel".
bool ParagraphFinder::goes_on_in_item(const Line& upper, const Line& lower) const {
  constexpr double next_line = 1.6;
  return has_marker(upper) && hangs_behind_marker(upper, lower) &&
         upper.base - lower.base < next_line * height_of_script(lower) * upper.size &&
         are_written_together(upper.glyphs.back(), lower.glyphs.front()) &&
         (u_isULowercase(static_cast<UChar32>(lower.text[0])) || ends_in_sentence(upper.text));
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

namespace {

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

}  // namespace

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

}  // namespace pdf_editor::text_edit
