#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/line_breaks.h"

namespace pdf_editor::text_edit {

/// Where the text of a cell ends, with the same margin at both sides.
double ParagraphFinder::cell_right(const Line& upper, const Line& lower) const {
  const auto [start, end] = cell_around(upper, lower);
  return end - (upper.left - start);
}

/// A circle to tick, which is no field.
bool ParagraphFinder::has_circle_before(const Line& line) const {
  constexpr int fewest = 4;
  constexpr double widest = 2.2;
  const pdf::Rect beside{line.left - widest * line.size, line.base - 0.4 * line.size, line.left,
                         line.base + 1.1 * line.size};
  double left = line.left;
  int parts = 0;
  has_piece(line, beside, [&](const pdf::Rect& box) {
    if (box.left <= beside.left || box.right >= beside.right || box.bottom <= beside.bottom ||
        box.top >= beside.top)
      return false;
    left = std::min(left, box.left), ++parts;
    return false;
  });
  if (parts < fewest) return false;
  // The side of a larger drawing, such as the sign beside a warning, is none.
  return !has_piece(line, {left - 0.3 * line.size, line.base, left, line.base + line.size},
                    [&](const pdf::Rect& box) { return box.left < left; });
}

/// The lines of an explanation begin below its first word, which stands behind a bold term.
bool ParagraphFinder::hangs_behind_term(const Line& upper, const Line& lower) const {
  constexpr double exact = 0.02;
  const size_t blank = upper.text.find(U' ');
  for (size_t i = blank; i != upper.text.npos; i = upper.text.find(U' ', i + 1)) {
    const size_t last = upper.sources[i - 1], next = upper.sources[i + 1];
    if (last == nothing || next == nothing || font_of(last) == font_of(next)) continue;
    return std::abs(left_of(page_, upper, next) - lower.left) < exact * upper.size;
  }
  return false;
}

Alignment ParagraphFinder::alignment_of(const Paragraph& paragraph, double size) const {
  size_t count = paragraph.lines.size();
  const auto is_code = [&](size_t line) { return entries_[line].is_code; };
  const auto has_one_width = [&](size_t line) { return entries_[line].has_one_width; };
  // Rows of equally many letters have any edge in common.
  const auto is_as_long = [&](size_t line) {
    return lines_[line].glyphs.size() == lines_[paragraph.lines[0]].glyphs.size();
  };
  // The rest of "7.2. Title" begins so far behind only where both end at one place on purpose.
  constexpr double far = 4, same_end = 0.02;
  const bool stand_at_right =
      lines_[paragraph.lines[1]].left > lines_[paragraph.lines[0]].left + far * size &&
      std::ranges::all_of(paragraph.lines, [&](size_t line) {
        return std::abs(lines_[line].right - lines_[paragraph.lines[0]].right) < same_end * size;
      });
  // Nor have three lines one middle exactly by accident, or two of which the first begins as "W. D.
  // Smith" does.
  constexpr double same_middle = 0.01, clearly = 0.05;
  const std::u32string& begin = lines_[paragraph.lines[0]].text;
  const bool may_be_name =
      begin.size() > 2 && begin[1] == U'.' && u_isUUppercase(static_cast<UChar32>(begin[0]));
  const bool stand_in_middle =
      (count > 2 || may_be_name) && std::ranges::all_of(paragraph.lines, [&](size_t line) {
        const Line &other = lines_[line], &second = lines_[paragraph.lines[1]];
        return std::abs(other.left + other.right - second.left - second.right) <
                   2 * same_middle * size &&
               (&other == &second || std::abs(other.left - second.left) > clearly * size);
      });
  if (((std::ranges::any_of(paragraph.lines, is_code) ||
        std::ranges::all_of(paragraph.lines, is_as_long)) &&
       std::ranges::all_of(paragraph.lines, has_one_width)) ||
      (has_marker(lines_[paragraph.lines[0]]) && !stand_at_right && !stand_in_middle) ||
      hangs_behind_marker(lines_[paragraph.lines[0]], lines_[paragraph.lines[1]]) ||
      hangs_behind_term(lines_[paragraph.lines[0]], lines_[paragraph.lines[1]]))
    return Alignment::Left;
  auto agree = [&](auto edge) {
    for (size_t i = 2; i < count; ++i)
      if (std::abs(edge(lines_[paragraph.lines[i]]) - edge(lines_[paragraph.lines[1]])) >
          0.25 * size)
        return false;
    return true;
  };
  auto first_agrees = [&](auto edge) {
    return std::abs(edge(lines_[paragraph.lines[0]]) - edge(lines_[paragraph.lines[1]])) <=
           0.25 * size;
  };
  auto left = [](const Line& line) { return line.left; };
  auto right = [](const Line& line) { return line.right; };
  auto centre = [](const Line& line) { return (line.left + line.right) / 2; };
  const Line &first = lines_[paragraph.lines[0]], &second = lines_[paragraph.lines[1]];
  // Names in a chart, where more lines above or below have the same middle.
  constexpr long several = 3;
  const auto has_middle = [&](size_t i) {
    const Line& other = lines_[i];
    return same_frame(first, other) && std::abs(other.left - first.left) > 0.25 * size &&
           std::abs(other.left - second.left) > 0.25 * size &&
           std::abs(centre(other) - centre(first)) < 0.02 * size;
  };
  const auto is_in_middle = [&] {
    return std::ranges::count_if(near(second.base, first.base, 15 * size), has_middle) >= several;
  };
  // Two have one middle by accident, where the first begins as others do that go further.
  // Or where both do, as in a bibliography.
  const bool is_accident =
      count == 2 && !is_in_middle() &&
      ((begins_column(first) && has_room_in_column(first, 2 * size)) ||
       (begins_column(first, paragraph.lines) && begins_column(second, paragraph.lines)));
  // Lines that begin at one place do so exactly.
  const double apart = std::abs(first.left - second.left);
  // A short line above or below that has the same middle tells that they are centred, too.
  const auto is_centred = [&](size_t i) {
    const Line& other = lines_[i];
    return same_frame(first, other) && other.left > first.left + size &&
           std::abs(centre(other) - centre(first)) < 0.02 * size;
  };
  const bool is_nearly_left =
      apart > 0.015 * size && apart <= 0.1 * size && count == 2 &&
      (std::abs(centre(first) - centre(second)) < 0.1 * apart ||
       std::ranges::any_of(near(second.base, first.base, 1.5 * size), is_centred));
  if (agree(centre) && std::abs(centre(first) - centre(second)) < 0.02 * size &&
      (apart > 0.1 * size || is_nearly_left) && !is_accident)
    return Alignment::Center;
  constexpr double long_line = 15, deepest = 3.5;
  // Short lines of nearly one length have nearly one middle, but hardly the very same end. Nor have
  // long ones, if nothing has made them fill a column.
  const auto is_as_typed = [&](size_t number) {
    const Line& line = lines_[number];
    const double blank = blank_in(line);
    if (blank <= 0) return false;
    for (size_t i = 1; i + 1 < line.text.size(); ++i)
      if (line.sources[i] == nothing &&
          std::abs(left_of(page_, line, line.sources[i + 1]) -
                   right_of(page_, line, line.sources[i - 1]) - blank) > 0.0065 * size)
        return false;
    return true;
  };
  const auto ends_exactly = [&](size_t i) {
    return std::abs(lines_[i].right - first.right) < 0.02 * size &&
           (lines_[i].right - lines_[i].left < long_line * size || is_as_typed(i));
  };
  const bool is_at_right = std::ranges::all_of(paragraph.lines, ends_exactly) &&
                           !begins_column(second, paragraph.lines, false) &&
                           std::abs(centre(first) - centre(second)) > 0.02 * size;
  // So have two amounts with their names, which begin nearly at one place.
  if (count == 2 && is_at_right && apart > 0.1 * size) return Alignment::Right;
  // The first line may be indented.
  if (agree(left) && (count > 2 || first_agrees(left))) return Alignment::Left;
  if (count > 2 && is_at_right) return Alignment::Right;
  // Full lines have nearly one middle, too, where a row begins with a blank.
  const auto begins_exactly = [&](size_t i) {
    return std::abs(lines_[i].left - first.left) < 0.02 * size;
  };
  if (count > 3 &&
      static_cast<size_t>(std::ranges::count_if(paragraph.lines, begins_exactly)) + 1 == count)
    return Alignment::Left;
  if (agree(centre) && first_agrees(centre) && !is_accident) return Alignment::Center;
  // Full lines end at the same place, too, whichever of them are indented.
  double leftmost = INFINITY, rightmost = -INFINITY;
  for (const size_t i : paragraph.lines)
    leftmost = std::min(leftmost, lines_[i].left), rightmost = std::max(rightmost, lines_[i].left);
  // But the last one seldom does: two lines of a title stand at the right.
  const bool is_title = count == 2 && second.left > first.left + 0.7 * size &&
                        !begins_column(first, paragraph.lines) &&
                        !begins_column(second, paragraph.lines);
  if (agree(right) && first_agrees(right) && rightmost - leftmost < deepest * size &&
      first.right - rightmost > long_line * size && !is_title)
    return Alignment::Left;
  if (agree(right) && first_agrees(right))
    return begins_column(second, paragraph.lines) ? Alignment::Left : Alignment::Right;
  return Alignment::Left;
}

/// East Asian stops may hang out of the column, but no letters.
void ParagraphFinder::pull_in_stops(const Paragraph& paragraph, std::vector<double>& ends) const {
  constexpr double least = 0.4, most = 1.1;
  const auto has_stop = [&](size_t i) { return ends_with_square_stop(lines_[paragraph.lines[i]]); };
  double letters = -INFINITY;
  for (size_t i = 0; i < ends.size(); ++i)
    if (!has_stop(i)) letters = std::max(letters, ends[i]);
  const double size = lines_[paragraph.lines[0]].size;
  for (size_t i = 0; i < ends.size(); ++i)
    if (has_stop(i) && ends[i] > letters + least * size && ends[i] < letters + most * size)
      ends[i] = letters;
}

/// The longest by far, in the same font as all others.
bool ParagraphFinder::has_one_stretched_line(const Paragraph& paragraph) const {
  constexpr double shorter = 2, long_line = 25, wider = 1.4;
  const size_t full =
      *std::ranges::max_element(paragraph.lines, {}, [&](size_t i) { return lines_[i].right; });
  const Line& line = lines_[full];
  const double gap = word_gap_of(line, 5);
  double widest = 0;  // of the others
  for (const size_t i : paragraph.lines) {
    if (i == full) continue;
    if (entries_[i].font != entries_[full].font || entries_[i].is_typewriter ||
        lines_[i].right > line.right - shorter * line.size)
      return false;
    widest = std::max(widest, word_gap_of(lines_[i], 1));
  }
  return widest > 0 && gap > wider * widest && line.right - line.left > long_line * line.size;
}

/// Where the texts at its right begin, if more than one of its lines has such a neighbour. Short
/// names in front of them were not made to fill a column.
double ParagraphFinder::next_column(const Paragraph& paragraph) const {
  constexpr double narrowest = 8;
  constexpr size_t several = 2;
  double left = INFINITY, right = -INFINITY, width = 0;
  for (const size_t i : paragraph.lines) {
    right = std::max(right, lines_[i].right);
    width = std::max(width, (lines_[i].right - lines_[i].left) / lines_[i].size);
  }
  size_t beside = 0;
  for (const size_t i : paragraph.lines) {
    double next = INFINITY;
    for (const size_t k : near(lines_[i].base, lines_[i].base, 0.3 * lines_[i].size))
      if (same_frame(lines_[i], lines_[k]) && lines_[k].left > right)
        next = std::min(next, lines_[k].left);
    beside += std::isfinite(next);
    left = std::min(left, next);
  }
  return beside < several || width < narrowest ? INFINITY : left;
}

void ParagraphFinder::measure(Paragraph& paragraph) const {
  size_t count = paragraph.lines.size();
  const Line &first = lines_[paragraph.lines[0]], &last = lines_[paragraph.lines[count - 1]];
  double size = first.size;
  paragraph.leading =
      count > 1 ? (first.base - last.base) / static_cast<double>(count - 1) : 1.2 * size;
  if (count > 1) paragraph.alignment = alignment_of(paragraph, size);
  constexpr size_t longest_name = 4;
  constexpr double widest_name = 20;
  if (count > 1 && count <= longest_name && paragraph.alignment == Alignment::Left &&
      std::ranges::all_of(paragraph.lines, [&](size_t i) {
        const Line& line = lines_[i];
        return line.right - line.left < widest_name * size &&
               std::abs(line.left + line.right - first.left - first.right) < 0.2 * size &&
               is_middle_of_shape(line);
      }))
    paragraph.alignment = Alignment::Center;

  // Its column is as wide as the lines around it that begin at the same edge.
  double left = count > 1 ? lines_[paragraph.lines[1]].left : first.left;
  std::vector<double> ends;
  for (size_t i : paragraph.lines) ends.push_back(lines_[i].right);
  pull_in_stops(paragraph, ends);
  const auto is_repeated = [&](const Line& other) {
    return std::ranges::any_of(paragraph.lines, [&](size_t i) {
      return &lines_[i] != &other && lines_[i].text == other.text;
    });
  };
  // Nor do lines count that would not fit into its cell.
  const double border =
      count > 1 ? std::min(cell_around(first, last).second, next_column(paragraph)) : INFINITY;
  for (size_t i : near(last.base, first.base, 30 * size))
    if (const Line& other = lines_[i];
        other.right < border && !is_repeated(other) && !ends_with_square_stop(other) &&
        std::abs(other.left - left) < 0.5 * size && std::abs(other.size / size - 1) < 0.12 &&
        same_frame(first, other) &&
        (entries_[paragraph.lines[0]].is_typewriter || !entries_[i].is_typewriter))
      ends.push_back(other.right);
  const double longest = *std::max_element(ends.begin(), ends.begin() + static_cast<long>(count));
  auto [edge, same] = common_edge(ends, 0.12 * size);
  paragraph.right = std::ranges::max(ends);
  // Where its own lines end says more than all the others around, if some agree.
  const auto own = ends.begin() + static_cast<long>(count);
  auto [own_edge, own_same] = common_edge({ends.begin(), own - 1}, 0.12 * size);
  // Nor do words that are divided end so close to each other by accident: their hyphens may hang
  // out.
  constexpr double hanging = 0.25;
  const auto [nearest, farthest] = std::minmax_element(ends.begin(), own - 1);
  const bool ends_in_hyphens =
      count > 2 && *farthest - *nearest < hanging * size && has_divided_word(paragraph);
  if (ends_in_hyphens && own_same + 1 < count) own_edge = *nearest;
  const auto agreeing = std::count_if(own, ends.end(), [&, at = own_edge](double other) {
    return std::abs(other - at) <= 0.06 * size;
  });
  // A line or a box above or below goes from one side of the column to the other.
  const Matrix turn = first.turn();
  const auto is_as_wide = [&, at = own_edge](const Obstacle& obstacle) {
    constexpr double shortest = 15, closest = 0.6, same = 0.02;
    const pdf::Rect box = content::bounds(turn, obstacle.box);
    return (obstacle.kind == Obstacle::Kind::Rule || obstacle.kind == Obstacle::Kind::Edge) &&
           box.width() > shortest * size && std::abs(box.left - left) < same * size &&
           std::abs(box.right - at) < same * size &&
           (box.top < last.base - closest * size || box.bottom > first.base + size);
  };
  const bool is_shared =
      (own_same * 4 >= (count - 1) * 3 && agreeing >= (own_same > 1 ? 3 : 5)) ||
      (own_same + 1 == count && is_stretched(paragraph) &&
       (count > 2 || agreeing > 0 || others_end_at(own_edge, paragraph) > 0 ||
        is_stretched(paragraph, has_usual_gap(paragraph.lines.back()) ? 0.04 : 0.08))) ||
      (count == 2 && has_exact_gaps(paragraph) && is_stretched(paragraph, 0.004)) ||
      ends_exactly(paragraph) || (count == 2 && has_divided_word(paragraph)) || ends_in_hyphens ||
      (count == 2 && (others_end_at(own_edge, paragraph, 0.004) > 1 ||
                      std::ranges::any_of(page_.obstacles, is_as_wide)));
  const bool is_sure = is_shared && !runs_over(paragraph, own_edge);
  if (is_sure) edge = own_edge;
  // Nobody divides a word where there is more room.
  bool ends_before = false;
  for (size_t i = 1; i < count && edge > longest + 0.5 * size; ++i)
    ends_before |=
        is_joinable_hyphen(lines_[paragraph.lines[i - 1]].text, lines_[paragraph.lines[i]].text);
  if (ends_before) paragraph.right = longest, paragraph.has_edge = true;
  constexpr double narrowest = 5;  // a column
  // Signs at the end may hang out where letters are stretched.
  const double exact = has_stretched_letters(paragraph) ? 0.3 : 0.12;
  const bool is_usual = same * 3 >= ends.size() || (std::abs(longest - edge) <= exact * size &&
                                                    !entries_[paragraph.lines[0]].is_typewriter);
  // Of ragged lines, some end at one place by accident, and others go further.
  constexpr double further = 0.25;
  constexpr long several = 2;
  const long longer =
      std::count_if(ends.begin(), own, [&](double end) { return end > edge + further * size; });
  // But not most of them at the very same place.
  constexpr double same_place = 0.002;
  const long exactly = std::count_if(
      ends.begin(), own, [&](double end) { return std::abs(end - edge) < same_place * size; });
  const bool is_ragged = longer >= several && 4 * longer >= static_cast<long>(count) &&
                         2 * exactly <= static_cast<long>(count);
  if (!ends_before &&
      (is_sure || (same >= 3 && is_usual && longest < edge + 3 * size && !is_ragged)) &&
      edge - left > narrowest * size && !ends_there_by_accident(paragraph)) {
    // Most lines end at one edge, a few run over it.
    paragraph.right = edge;
    paragraph.has_edge = true;
    if (paragraph.alignment == Alignment::Left && fills_column(paragraph, left, longest))
      paragraph.alignment = Alignment::Justify;
  }
  // Of several lines only one is full: its gaps are far wider than those of all others.
  if (count > 2 && paragraph.alignment == Alignment::Left && has_one_stretched_line(paragraph)) {
    paragraph.right = longest;
    paragraph.has_edge = true;
    paragraph.alignment = Alignment::Justify;
  }
  keep_on_page(paragraph, left);
  if (count > 1 && cells_[paragraph.lines[0]])
    paragraph.right = std::max(paragraph.right, cell_right(first, last));
  for (size_t i : paragraph.lines)
    paragraph.width = std::max(paragraph.width, lines_[i].right - lines_[i].left);
  find_early_ends(paragraph, longest);
}

/// Whether all lines but the last one end at the edge. Among many, one may have been ended by hand.
bool ParagraphFinder::fills_column(const Paragraph& paragraph, double left, double longest) const {
  const size_t count = paragraph.lines.size();
  const double size = lines_[paragraph.lines[0]].size, edge = paragraph.right;
  size_t full = 0, exact = 0, short_ones = 0;
  for (size_t i = 0; i < count; ++i) {
    const double missing = edge - lines_[paragraph.lines[i]].right;
    full += std::abs(missing) <= 0.25 * size;
    exact += std::abs(missing) <= 0.02 * size;
    short_ones +=
        i + 1 < count && missing > 0.25 * size &&
        !ends_by_hand(lines_[paragraph.lines[i]], lines_[paragraph.lines[i + 1]], missing);
  }
  // The names on a title page: one of a few short lines runs over the others.
  constexpr size_t a_few = 3;
  constexpr double narrow = 15;
  if (full == 0 || stands_on_grid(paragraph) ||
      (count <= a_few && edge - left < narrow * size && longest > edge + size))
    return false;
  // Three lines of one length are no accident, unless all letters are equally wide. Two are
  // none if their words are differently far apart.
  const size_t several = have_different_gaps(paragraph) ? 2 : 3;
  const bool is_typewriter =
      std::ranges::all_of(paragraph.lines, [&](size_t i) { return entries_[i].is_typewriter; });
  if (short_ones * 8 > count && (exact < several || exact <= short_ones || is_typewriter))
    return false;
  // Short lines by themselves often end where others do.
  constexpr double shortest_full = 20;
  return !has_usual_gaps(paragraph, edge) && (count > 1 || edge - left > shortest_full * size);
}

/// A long word may have run off it.
void ParagraphFinder::keep_on_page(Paragraph& paragraph, double left) const {
  const Line &first = lines_[paragraph.lines.front()], &last = lines_[paragraph.lines.back()];
  const Matrix turn = first.turn();
  const double edge_of_page = content::bounds(turn, page_.area).right;
  if (paragraph.right <= edge_of_page) return;
  double column = -INFINITY;
  for (const size_t i : near(last.base, first.base, 30 * first.size))
    if (const Line& other = lines_[i]; same_frame(first, other) && overlap(first, other) > 0 &&
                                       other.right < edge_of_page && !other.hidden)
      column = std::max(column, other.right);
  if (column > left) paragraph.right = column;
}

/// "C-h b    What it does": the font of what stands in front of a gap that no word leaves, if most
/// of the text behind it has another one.
const ShownFont* ParagraphFinder::font_of_term(const Line& line) const {
  constexpr double clearly = 0.7;
  const ShownFont* font = font_of(line.glyphs[0]);
  for (size_t i = 1; i < line.glyphs.size(); ++i) {
    if (left_of(page_, line, line.glyphs[i]) - right_of(page_, line, line.glyphs[i - 1]) <=
        clearly * line.size)
      continue;
    const std::span text = std::span(line.glyphs).subspan(i);
    const auto alike = static_cast<size_t>(
        std::ranges::count_if(text, [&](size_t glyph) { return font_of(glyph) == font; }));
    return font_of(text[0]) != font && 2 * alike < text.size() ? font : nullptr;
  }
  return nullptr;
}

/// "pp. 70–" above "85."
bool ParagraphFinder::is_range(std::u32string_view line, std::u32string_view next) {
  const auto is_digit = [](char32_t c) { return u_isdigit(static_cast<UChar32>(c)) != 0; };
  return line.size() > 1 && line.back() == U'\u2013' && is_digit(line[line.size() - 2]) &&
         is_digit(next.front());
}

/// Which lines their writer ended. `longest` is where the longest one ends.
void ParagraphFinder::find_early_ends(Paragraph& paragraph, double longest) const {
  const size_t count = paragraph.lines.size();
  std::set<size_t> numbered = numbered_lines(paragraph);
  if (numbered.empty()) numbered = labelled_lines(paragraph);
  if (numbered.empty()) numbered = bold_terms(paragraph);
  const ShownFont* term = font_of_term(lines_[paragraph.lines[0]]);
  for (size_t i = 0; i < count; ++i)
    paragraph.ends_early.push_back(
        i + 1 == count || numbered.contains(i + 1) || begins_code(paragraph, i + 1) ||
        (term && font_of_term(lines_[paragraph.lines[i + 1]]) == term) ||
        ends_early(lines_[paragraph.lines[i]], lines_[paragraph.lines[i + 1]], paragraph));
  for (const size_t i : loose_ends(paragraph, numbered)) paragraph.ends_early[i] = false;
  if (const auto early = static_cast<size_t>(std::ranges::count(paragraph.ends_early, true) - 1);
      early > 0 && fills_own_column(paragraph)) {
    constexpr std::u32string_view stops = U".:!?";
    const bool is_narrower = 2 * early + 1 > count;
    if (is_narrower) paragraph.right = longest;
    // A heading above it, or an item, leaves more room than any full line.
    constexpr double much = 3;
    const auto is_short = [&](const Line& line, const Line& next) {
      return (begins_sentence(next.text) || stops.contains(line.text.back()) ||
              line.text.ends_with(U';')) &&
             line.right + width_of_first_word(next) + much * line.size < longest;
    };
    for (size_t i = 0; i + 1 < count; ++i)
      if (const Line& line = lines_[paragraph.lines[i]];
          (is_narrower || !stops.contains(line.text.back())) &&
          !is_short(line, lines_[paragraph.lines[i + 1]]))
        paragraph.ends_early[i] = numbered.contains(i + 1);
  }
  for (size_t i = 0; i + 1 < count; ++i)
    if (begins_typed_item(lines_[paragraph.lines[i]].text, lines_[paragraph.lines[i + 1]].text))
      paragraph.ends_early[i] = true;
  end_sentences(paragraph);
  // A name, what somebody does and where, at the right of a letter: each begins anew.
  const auto may_stand_alone = [&](size_t i) {
    const std::u32string& text = lines_[i].text;
    return (u_isUUppercase(static_cast<UChar32>(text.front())) ||
            u_isdigit(static_cast<UChar32>(text.front()))) &&
           (i == paragraph.lines.back() || !ends_openly(text));
  };
  if (paragraph.alignment == Alignment::Right && (count > 2 || !cells_[paragraph.lines[0]]) &&
      std::ranges::all_of(paragraph.lines, may_stand_alone))
    paragraph.ends_early.assign(count, true);
  // "default 1", "default 2" and so on.
  constexpr size_t several = 3;
  const std::u32string& first = lines_[paragraph.lines[0]].text;
  const std::u32string_view first_word = std::u32string_view(first).substr(0, first.find(U' ') + 1);
  if (count >= several && first_word.size() > several &&
      std::ranges::all_of(paragraph.lines,
                          [&](size_t i) { return lines_[i].text.starts_with(first_word); }))
    paragraph.ends_early.assign(count, true);
  if (end_alike(paragraph)) paragraph.ends_early.assign(count, true);
  // Where half of the lines in the middle were ended by hand, the longest one was, too.
  if (paragraph.alignment == Alignment::Center && count > 2 &&
      2 * (std::ranges::count(paragraph.ends_early, true) - 1) >= static_cast<long>(count - 1))
    paragraph.ends_early.assign(count, true);
  // Sentences of cells go on below, wherever.
  constexpr double shortest = 3;
  for (size_t i = 0; i + 1 < count; ++i) {
    const Line &line = lines_[paragraph.lines[i]], &next = lines_[paragraph.lines[i + 1]];
    if (paragraph.ends_early[i] && length_in_words(line.text) >= shortest &&
        (is_letter(line.text.back()) || line.text.ends_with(U',')) && goes_on_in_cell(line, next))
      paragraph.ends_early[i] = false;
    if (is_range(line.text, next.text)) paragraph.ends_early[i] = false;
  }
}

/// Prose in a narrower column than the texts around it: no line had room for the next word beside
/// the longest one, and most go on in small letters.
bool ParagraphFinder::fills_own_column(const Paragraph& paragraph) const {
  constexpr double narrowest = 8, exact = 0.1, usual = 3;
  constexpr size_t fewest = 4, few = 6;
  const size_t breaks = paragraph.lines.size() - 1;
  if (breaks + 1 < fewest || paragraph.alignment != Alignment::Left) return false;
  double edge = -INFINITY, words = 0;
  for (const size_t i : paragraph.lines) edge = std::max(edge, lines_[i].right);
  size_t small = 0, early = 0;
  for (size_t i = 0; i < breaks; ++i) {
    const Line &line = lines_[paragraph.lines[i]], &next = lines_[paragraph.lines[i + 1]];
    if (has_signs_of_code(line) || begins_code(paragraph, i + 1) || has_marker(next) ||
        (line.text.starts_with(U'(') && line.text.ends_with(U')')) || is_figure(next) ||
        line.right - line.left < narrowest * line.size ||
        (i > 0 && std::abs(line.left - next.left) > exact * line.size))
      return false;
    early += line.right + word_gap * line.size + width_of_first_word(next) < edge;
    small += !begins_sentence(next.text);
    words += length_in_words(line.text);
  }
  return early <= breaks / few && 2 * small > breaks && words > usual * static_cast<double>(breaks);
}

/// Its sentence ends, and the next word would have had room.
bool ParagraphFinder::ends_by_hand(const Line& line, const Line& next, double room) const {
  constexpr std::u32string_view stops = U".:!?";
  if (!stops.contains(line.text.back()) || !begins_sentence(next.text)) return false;
  const size_t end = std::min(next.text.find(U' '), next.text.size());
  const size_t glyph = next.sources[end - 1];
  constexpr double blank = 0.4;
  return glyph != nothing && right_of(page_, next, glyph) - next.left + blank * line.size < room;
}

bool ParagraphFinder::ends_in_typewriter(const Line& line) const {
  const ShownFont* font = font_of(line.glyphs.back());
  return font && pdf::fonts::generic_look({.base_name = font->name()}).generic ==
                     pdf::fonts::GenericClass::Monospace;
}

/// All of its full lines end exactly where those of the justified paragraphs around it do.
void ParagraphFinder::justify_like_others(Paragraph& paragraph,
                                          const std::vector<Paragraph>& all) const {
  constexpr double exact = 0.02, indent = 4, alike = 0.05;
  constexpr char32_t first_square = 0x2e80;
  // Fine typesetting lets these hang out of the column, so that its edge looks straight.
  constexpr std::u32string_view hanging = U"-\u2010\u2013.,;:\u2019\u201d";
  constexpr double farthest = 0.3;
  const Line& first = lines_[paragraph.lines[0]];
  const bool is_square =
      2 * std::ranges::count_if(first.text, [](char32_t c) { return c >= first_square; }) >
      static_cast<long>(first.text.size());
  if (paragraph.alignment != Alignment::Left || paragraph.lines.size() < 2 ||
      (entries_[paragraph.lines[0]].has_one_width && !is_square))
    return;
  const bool has_stretched_lines = have_different_gaps(paragraph);
  const auto is_alike = [&](const Paragraph& other) {
    const Line& line = lines_[other.lines[0]];
    // A line by itself may end anywhere.
    if (other.alignment != Alignment::Justify || other.lines.size() < 2 || !other.has_edge ||
        !same_frame(first, line) || std::abs(first.size - line.size) > alike * first.size ||
        std::abs(lines_[other.lines.back()].left - lines_[paragraph.lines.back()].left) >
            indent * first.size)
      return false;
    // So do slanted letters, a little. One line alone may end there by accident.
    constexpr double a_little = 0.1;
    const double near_edge = paragraph.lines.size() > 2 && has_stretched_lines ? a_little : exact;
    size_t full = 0;
    for (size_t i = 0; i + 1 < paragraph.lines.size(); ++i) {
      if (paragraph.ends_early[i]) continue;
      const Line& own = lines_[paragraph.lines[i]];
      const double over = own.right - other.right;
      // Letters of one width, each rounded, add up.
      constexpr double rounded = 0.05;
      double most = hanging.contains(own.text.back()) ? farthest : near_edge;
      if (ends_in_typewriter(own)) most = std::max(most, rounded);
      if (over < -near_edge * first.size || over > most * first.size) return false;
      ++full;
    }
    return full > 0;
  };
  const auto like = std::ranges::find_if(all, is_alike);
  if (like == all.end()) return;
  paragraph.alignment = Alignment::Justify;
  paragraph.right = like->right;
  paragraph.has_edge = true;
}

/// Several texts begin where this short one does, and hardly any ends its full lines there.
bool ParagraphFinder::ends_like_no_other(const Paragraph& paragraph,
                                         const std::vector<Paragraph>& all) const {
  constexpr size_t a_few = 3, several = 4;
  constexpr double exact = 0.1, far_apart = 0.15;
  // Words are not that far apart by accident: its cell may be wider than those above and below.
  if (paragraph.alignment != Alignment::Justify || paragraph.lines.size() < 2 ||
      paragraph.lines.size() > a_few || is_stretched(paragraph, far_apart))
    return false;
  const Line &first = lines_[paragraph.lines[0]], &last = lines_[paragraph.lines.back()];
  size_t others = 0, alike = 0;
  for (const Paragraph& other : all) {
    if (&other == &paragraph || other.lines.size() < 2 || other.ends_early[0]) continue;
    const Line &line = lines_[other.lines[0]], &end = lines_[other.lines.back()];
    if (!same_frame(first, line) || std::abs(first.size - line.size) > exact * first.size ||
        std::abs(last.left - end.left) > exact * first.size)
      continue;
    // One of its lines may run over the edge, and a ragged one may end there by accident.
    ++others;
    alike += std::ranges::any_of(
        std::span(paragraph.lines).first(paragraph.lines.size() - 1),
        [&](size_t i) { return std::abs(lines_[i].right - line.right) < exact / 3 * first.size; });
  }
  return others >= several && several * alike < others;
}

/// As typed: all letters stand below each other, whatever the lines' ends look like.
bool ParagraphFinder::stands_on_grid(const Paragraph& paragraph) const {
  constexpr double exact = 0.1, widest = 0.8;
  // The last one does not tell whether any is stretched.
  const size_t full = std::max<size_t>(paragraph.lines.size() - 1, 1);
  return std::ranges::all_of(std::span(paragraph.lines).first(full), [&](size_t i) {
    const Line& line = lines_[i];
    const double step = page_.glyphs[line.glyphs[0]].width;
    return entries_[i].has_one_width && step > 0 && step < widest * line.size &&
           std::ranges::all_of(line.glyphs, [&](size_t glyph) {
             const double cells = (left_of(page_, line, glyph) - line.left) / step;
             return std::abs(cells - std::round(cells)) < exact;
           });
  });
}

/// Most lines that end with their sentence leave room behind it: the writer ended the others, too.
void ParagraphFinder::end_sentences(Paragraph& paragraph) const {
  constexpr std::u32string_view stops = U".!?";
  constexpr size_t several = 2;
  std::vector<size_t> sentences;
  size_t early = 0;
  for (size_t i = 0; i + 1 < paragraph.lines.size(); ++i)
    if (stops.contains(lines_[paragraph.lines[i]].text.back()) &&
        begins_sentence(lines_[paragraph.lines[i + 1]].text)) {
      sentences.push_back(i);
      early += paragraph.ends_early[i];
    }
  if (early < several) return;
  // No prose has a capital letter at the beginning of each line, whatever the one above ends with.
  constexpr double by_accident = 0.001;
  const size_t breaks = paragraph.lines.size() - 1;
  const bool are_notes = std::all_of(paragraph.lines.begin() + 1, paragraph.lines.end(),
                                     [&](size_t i) { return begins_sentence(lines_[i].text); }) &&
                         std::pow(share_of_capitals(paragraph), breaks) < by_accident;
  if (are_notes)
    paragraph.ends_early.assign(paragraph.lines.size(), true);
  else if (2 * early > sentences.size())
    for (const size_t i : sentences) paragraph.ends_early[i] = true;
}

/// Lines that end in the middle of a sentence, although a short word more would just have fitted:
/// they go on all the same. Some programs end ragged lines where all of them look best.
std::vector<size_t> ParagraphFinder::loose_ends(const Paragraph& paragraph,
                                                const std::set<size_t>& numbered) const {
  constexpr size_t fewest = 4;
  const Line& second = lines_[paragraph.lines[std::min<size_t>(1, paragraph.lines.size() - 1)]];
  const double just = std::max(1.2 * second.size, 0.05 * (paragraph.right - second.left));
  constexpr std::u32string_view stops = U".:;!?";
  const size_t last = paragraph.lines.size() - 1;
  if (last + 1 < fewest || paragraph.alignment != Alignment::Left) return {};
  const auto begins_small = [&](size_t line) {
    return u_isULowercase(static_cast<UChar32>(lines_[line].text.front())) != 0;
  };
  std::vector<size_t> found;
  size_t ended = 0;
  for (size_t i = 0; i < last; ++i) {
    if (!paragraph.ends_early[i]) continue;
    ++ended;
    const Line &line = lines_[paragraph.lines[i]], &next = lines_[paragraph.lines[i + 1]];
    const bool ends_sentence = stops.contains(line.text.back());
    if (ends_sentence && !begins_small(paragraph.lines[i + 1])) continue;
    // "in" does not end a line on purpose, whatever follows.
    constexpr size_t short_word = 3;
    const size_t word = line.text.size() - line.text.rfind(U' ') - 1;
    const bool goes_on =
        begins_small(paragraph.lines[i + 1]) ||
        (word <= short_word && u_isULowercase(static_cast<UChar32>(line.text.back())));
    if (!goes_on || ends_sentence || numbered.contains(i + 1) ||
        entries_[paragraph.lines[i]].is_typewriter ||
        std::abs(line.left - next.left) > 0.1 * line.size ||
        paragraph.right - line.right - width_of_first_word(next) > just)
      return {};
    found.push_back(i);
  }
  const auto small = std::ranges::count_if(std::span(paragraph.lines).subspan(1), begins_small);
  return 2 * ended <= last && 2 * static_cast<size_t>(small) >= last ? found
                                                                     : std::vector<size_t>();
}

/// "E" above "F", each with a text beside it.
bool ParagraphFinder::follows_label(const Line& label) const {
  constexpr double around = 8;
  return label.text.size() == 1 &&
         std::ranges::any_of(near(label.base, label.base, around * label.size), [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(label, other) && other.text.size() == 1 &&
                  other.text[0] + 1 == label.text[0] && other.base > label.base &&
                  std::abs(other.left - label.left) < 0.3 * label.size;
         });
}

/// Verses may have numbers, but not where one goes on in the next line.
std::set<size_t> ParagraphFinder::numbered_lines(const Paragraph& paragraph) const {
  constexpr double farthest = 6;
  constexpr size_t longest = 4;
  std::set<size_t> found;
  const Line* last_label = nullptr;
  bool has_brackets = false;  // no numbers of lines have them
  int last = -1;
  for (size_t i = 0; i < paragraph.lines.size(); ++i) {
    const Line& line = lines_[paragraph.lines[i]];
    for (const size_t k : near(line.base, line.base, 0.1 * line.size)) {
      const Line& label = lines_[k];
      const bool is_letter_of_list = label.text.size() == 1 && is_letter(label.text[0]);
      std::u32string_view digits = label.text;
      if (digits.size() > 2 && digits.front() == U'[' && digits.back() == U']')
        digits = digits.substr(1, digits.size() - 2), has_brackets = true;
      if (!same_frame(line, label) || label.right > line.left || label.text.size() > longest ||
          line.left - label.right > farthest * line.size ||
          (!is_letter_of_list && digits.find_first_not_of(U"0123456789") != digits.npos))
        continue;
      int number = 0;
      for (const char32_t digit : digits) number = 10 * number + static_cast<int>(digit - U'0');
      // Pages in a table of contents beside it are others.
      const bool is_divided = i > 0 && lines_[paragraph.lines[i - 1]].text.ends_with(U'-');
      if (is_divided || (last >= 0 && number != last + 1)) return {};
      last = number;
      found.insert(i);
      last_label = &label;
    }
  }
  const bool is_one_of_many = found.size() == 1 && *found.begin() > 0 && follows_label(*last_label);
  // All lines of prose may have one, too, but then none ends before it has to.
  constexpr double blank = 0.5;
  double edge = -INFINITY;
  for (const size_t i : paragraph.lines) edge = std::max(edge, lines_[i].right);
  bool had_room = false;
  for (size_t i = 1; i < paragraph.lines.size(); ++i) {
    const Line &above = lines_[paragraph.lines[i - 1]], &line = lines_[paragraph.lines[i]];
    had_room |= above.right + width_of_first_word(line) + blank * line.size < edge;
  }
  if ((found.size() < 2 && !is_one_of_many) ||
      (found.size() == paragraph.lines.size() && !had_room && !has_brackets))
    return {};
  return found;
}

/// The rows of a table have names in front of them, each by itself. Where one stands beside the
/// middle of a sentence, it is a note in the margin, or another column.
std::set<size_t> ParagraphFinder::labelled_lines(const Paragraph& paragraph) const {
  constexpr double longest = 15, exact = 0.1, directly = 1.4;
  constexpr std::u32string_view open = U"-\u00ad,";
  std::set<size_t> found;
  size_t names = 0;      // of one word
  bool goes_on = false;  // a sentence, from one labelled line to the next
  // Where a line has none, the next column may have a text.
  std::vector<const Line*> labels;
  double column = -INFINITY;
  for (const size_t i : paragraph.lines) {
    labels.push_back(text_before(lines_[i]));
    if (labels.back()) column = std::max(column, labels.back()->left);
  }
  for (size_t i = 0; i < paragraph.lines.size(); ++i) {
    const Line& line = lines_[paragraph.lines[i]];
    const Line* label = labels[i];
    if (!label || label->left < column - exact * line.size) continue;
    const auto is_below = [&](size_t k) {
      return &lines_[k] != label && same_frame(lines_[k], *label) && overlap(lines_[k], *label) > 0;
    };
    if (label->right - label->left > longest * line.size ||
        std::ranges::none_of(label->text, is_letter))
      return {};
    goes_on |= i > 0 && (u_isULowercase(static_cast<UChar32>(line.text[0])) ||
                         open.find(lines_[paragraph.lines[i - 1]].text.back()) != open.npos);
    names += label->text.find(U' ') == label->text.npos;
    // One-line rows follow each other, but a text in another column has lines all the way.
    if (std::ranges::any_of(near(label->base, label->base, directly * label->size), is_below) &&
        found.empty() && i > 0)
      return {};
    found.insert(i);
  }
  constexpr size_t fewest = 2, many_names = 4;
  if (found.size() < fewest || found.size() == paragraph.lines.size() ||
      (goes_on && (names < many_names || names + 1 < found.size())))
    return {};
  return found;
}

/// Most lines begin with bold words, or with the name of a function, below each other, and go on
/// with others, as in a glossary. Full lines of prose do so by accident.
std::set<size_t> ParagraphFinder::bold_terms(const Paragraph& paragraph) const {
  constexpr double exact = 0.1;
  const Line& first = lines_[paragraph.lines[0]];
  const auto is_bold = [&](size_t glyph) {
    return pdf::fonts::generic_look({.base_name = font_of(glyph)->name()}).bold;
  };
  const auto begins_with_term = [&](const Line& line) {
    const bool is_function = line.text.substr(0, line.text.find(U' ')).ends_with(U"()");
    return std::abs(line.left - first.left) < exact * line.size &&
           font_of(line.glyphs.front()) != font_of(line.glyphs.back()) &&
           ((is_bold(line.glyphs.front()) && !is_bold(line.glyphs.back())) || is_function);
  };
  std::set<size_t> found;
  if (paragraph.lines.size() < 2 || !begins_with_term(first)) return found;
  for (size_t i = 1; i < paragraph.lines.size(); ++i) {
    const Line &above = lines_[paragraph.lines[i - 1]], &line = lines_[paragraph.lines[i]];
    const bool is_full = paragraph.alignment == Alignment::Justify && paragraph.has_edge &&
                         paragraph.right - above.right < exact * line.size;
    if (!is_full && begins_with_term(line) && !ends_openly(above.text)) found.insert(i);
  }
  if (2 * (found.size() + 1) < paragraph.lines.size()) found.clear();
  return found;
}

/// A name stands in front of it, as in front of other rows around, and what these say begins anew:
/// where one has several lines, the last is not full. Notes in the margin and names in the middle
/// of their cell stand beside any line, and a name may have two lines itself.
bool ParagraphFinder::begins_named_row(size_t above, size_t number) const {
  constexpr double longest = 15, exact = 0.1, around = 20, directly = 1.6, blank = 0.3, clearly = 3;
  const Line &upper = lines_[above], &line = lines_[number];
  const Line* name = text_before(line);
  const auto begins_at = [&](const Line& it, double left) {
    return same_frame(it, line) && std::abs(it.left - left) < exact * line.size;
  };
  if (!name || upper.text.ends_with(U'-') || std::ranges::none_of(name->text, is_letter))
    return false;
  std::vector<const Line*> column;
  double edge = -INFINITY;
  for (const size_t i : near(line.base, line.base, around * line.size)) {
    const Line& other = lines_[i];
    if (begins_at(other, name->left) && other.right < line.left &&
        other.right - other.left > longest * line.size)
      return false;
    if (same_frame(other, line) && std::abs(other.left - line.left) < 2 * line.size &&
        std::abs(other.size - line.size) < 0.5 * exact * line.size) {
      column.push_back(&other);
      edge = std::max(edge, other.right);
    }
  }
  const auto has_name = [&](const Line& row) {
    const Line* it = text_before(row);
    return it &&
           (begins_at(*it, name->left) || std::abs(it->right - name->right) < exact * line.size);
  };
  const auto is_full = [&](const Line& row, const Line& next, double slack) {
    return row.right + width_of_first_word(next) + slack * line.size > edge;
  };
  const bool is_next_name = has_name(upper);
  if (is_next_name && is_full(upper, line, clearly)) return false;
  const bool hangs = entries_[above].is_typewriter && entries_[number].is_typewriter &&
                     upper.left > line.left + blank * line.size;
  size_t anew = 0, others = 0;
  for (size_t k = 0; k + 1 < column.size(); ++k) {
    const Line &row = *column[k], &last = *column[k + 1];
    if (begins_at(row, line.left) && last.base - row.base < directly * row.size && has_name(row) &&
        (is_next_name || !has_name(last)))
      ++(is_full(last, row, blank) ? others : anew);
  }
  if (hangs) return true;
  constexpr size_t many = 3;
  const bool goes_on =
      is_full(upper, line, blank) && u_isUUppercase(static_cast<UChar32>(line.text[0])) == 0;
  return anew > (goes_on ? many : 1) * others;
}

/// Several lines go much further: the others end there by accident.
bool ParagraphFinder::runs_over(const Paragraph& paragraph, double edge) const {
  constexpr double far = 3;
  constexpr long few = 8;
  return few * std::ranges::count_if(
                   paragraph.lines,
                   [&](size_t i) { return lines_[i].right > edge + far * lines_[i].size; }) >
         static_cast<long>(paragraph.lines.size());
}

/// "Many thanks," above a name, where the lines of the letter begin at the same place and are far
/// longer, with nothing at the right of the two.
bool ParagraphFinder::ends_letter(const Paragraph& paragraph) const {
  constexpr double around = 12, longer = 15, exact = 0.05;
  const Line &upper = lines_[paragraph.lines[0]], &lower = lines_[paragraph.lines.back()];
  if (paragraph.lines.size() != 2 || u_isULowercase(static_cast<UChar32>(lower.text[0])))
    return false;
  const double right = std::max(upper.right, lower.right);
  const auto has_text_beside = [&](const Line& line) {
    return std::ranges::any_of(near(line.base, line.base, 0.5 * line.size), [&](size_t i) {
      return same_frame(line, lines_[i]) && lines_[i].left > right;
    });
  };
  return std::ranges::any_of(near(upper.base, upper.base, around * upper.size),
                             [&](size_t i) {
                               const Line& other = lines_[i];
                               return same_frame(upper, other) &&
                                      std::abs(other.left - upper.left) < exact * upper.size &&
                                      std::abs(other.size - upper.size) < exact * upper.size &&
                                      other.right > right + longer * upper.size;
                             }) &&
         !has_text_beside(upper) && !has_text_beside(lower);
}

/// Lines of an address, or of a program: no gap was made wider or narrower to reach the edge.
bool ParagraphFinder::ends_there_by_accident(const Paragraph& paragraph) const {
  constexpr double equal = 0.015, similar = 0.05, narrow = 20, narrowest = 12;
  const double size = lines_[paragraph.lines[0]].size;
  std::vector<double> gaps;
  bool is_narrow = true, is_narrowest = true, is_typewriter = true;
  for (const size_t i : paragraph.lines) {
    const Line& line = lines_[i];
    if (line.text.ends_with(U'-')) return false;
    is_narrow &= line.right - line.left < narrow * size;
    is_narrowest &= line.right - line.left < narrowest * size;
    is_typewriter &= entries_[i].has_one_width;
    if (const double gap = word_gap_of(line, 1); gap > 0) gaps.push_back(gap);
  }
  if (is_narrowest && ends_letter(paragraph)) return true;
  if (gaps.size() < 2)
    return std::ranges::all_of(paragraph.lines,
                               [&](size_t i) { return entries_[i].is_typewriter; }) ||
           (is_narrowest && paragraph.lines.size() == 2);
  if (!is_narrow && !is_typewriter) return false;
  const auto [least, most] = std::ranges::minmax(gaps);
  return most - least < (is_narrowest ? similar : equal) * size;
}

/// Wherever they begin, as the entries of a bibliography do.
std::vector<size_t> ParagraphFinder::others_that_end_at(double edge, const Paragraph& paragraph,
                                                        double exact) const {
  constexpr double around = 15, shortest = 15;
  const Line& first = lines_[paragraph.lines[0]];
  std::vector<size_t> others;
  for (const size_t i : near(first.base, first.base, around * first.size)) {
    const Line& other = lines_[i];
    if (same_frame(first, other) && std::abs(other.right - edge) <= exact * first.size &&
        other.right - other.left > shortest * first.size &&
        std::ranges::none_of(paragraph.lines, [&](size_t own) {
          return own == i || lines_[own].text == other.text;
        }))
      others.push_back(i);
  }
  return others;
}

long ParagraphFinder::others_end_at(double edge, const Paragraph& paragraph, double exact) const {
  return std::ssize(others_that_end_at(edge, paragraph, exact));
}

/// One line may end there by accident, too: then its gaps are as wide as its blanks.
bool ParagraphFinder::others_fill(double edge, const Paragraph& paragraph, double exact) const {
  const std::vector<size_t> others = others_that_end_at(edge, paragraph, exact);
  if (others.size() != 1) return !others.empty();
  const Line& other = lines_[others[0]];
  const double blank = blank_in(other);
  return blank <= 0 || std::abs(any_gap_of(other, 1) - blank) > exact * other.size;
}

/// Some programs round the places of words: no two gaps are equal, whether they fill a line or not.
bool ParagraphFinder::has_rounded_places(const Line& line) const {
  constexpr size_t fewest = 4;
  constexpr double same = 0.015;
  std::vector<double> gaps;
  for (size_t i = 1; i + 1 < line.text.size(); ++i)
    if (line.sources[i] == nothing && line.sources[i - 1] != nothing)
      gaps.push_back(left_of(page_, line, line.sources[i + 1]) -
                     right_of(page_, line, line.sources[i - 1]));
  if (gaps.size() < fewest) return false;
  const auto middle = gaps.begin() + static_cast<long>(gaps.size() / 2);
  std::ranges::nth_element(gaps, middle);
  const double usual = *middle;
  return 2 * std::ranges::count_if(
                 gaps, [&](double gap) { return std::abs(gap - usual) < same * line.size; }) <=
         static_cast<long>(gaps.size());
}

/// All lines but the last have other gaps between their words than that one: they were made to
/// fill the column.
bool ParagraphFinder::is_stretched(const Paragraph& paragraph, double clearly) const {
  const size_t count = paragraph.lines.size();
  if (count < 2) return false;
  const double usual = natural_gap(paragraph.lines[count - 1]);
  // Where nothing tells it, no font has blanks as wide as this, but those of a typewriter.
  constexpr double widest = 0.42;
  // Nor is any squeezed that far: words on grounds of their own stand farther apart.
  constexpr double narrowest = 0.6;
  return std::ranges::all_of(paragraph.lines.begin(), paragraph.lines.end() - 1, [&](size_t i) {
    const double gap = entries_[i].word_gap;
    if (has_rounded_places(lines_[i])) return false;
    if (has_stretched_letters(i) && !has_stretched_letters(paragraph.lines[count - 1])) return true;
    return usual > 0 ? gap > narrowest * usual && std::abs(gap - usual) > clearly * lines_[i].size
                     : gap > widest * lines_[i].size && !entries_[i].is_typewriter;
  });
}

/// TeX leaves all gaps as they are unless it fills the line.
bool ParagraphFinder::has_exact_gaps(const Paragraph& paragraph) const {
  return std::ranges::all_of(paragraph.lines, [&](size_t i) {
    const ShownFont& font = *entries_[i].font;
    return font.kind() != ShownFont::Kind::Type3 && !entries_[i].is_typewriter &&
           !pdf::fonts::tex_design(font.name()).name.empty();
  });
}

/// Exactly the same ones in most of several lines: their ends meet by accident. Some may have
/// words in another font.
bool ParagraphFinder::has_even_gaps(const Paragraph& paragraph) const {
  constexpr double exact = 0.004;
  constexpr size_t several = 3;
  if (has_stretched_letters(paragraph)) return false;
  std::vector<double> gaps;
  for (const size_t i : paragraph.lines)
    if (const double gap = i == paragraph.lines.back() ? natural_gap(i) : entries_[i].word_gap;
        gap > 0)
      gaps.push_back(gap);
  const double size = lines_[paragraph.lines[0]].size;
  const size_t same = common_edge(gaps, exact * size).second;
  // Or the distance between letters was changed.
  constexpr double one_place = 0.06;
  std::vector<double> ends;
  for (const size_t i : paragraph.lines) ends.push_back(lines_[i].right);
  const size_t full = common_edge(ends, one_place * size).second;
  return same >= several && 2 * same > paragraph.lines.size() &&
         (full < several || 2 * full <= paragraph.lines.size());
}

/// Letters may be made a little wider or narrower to fill a line, so that its gaps need not be.
bool ParagraphFinder::has_stretched_letters(size_t number) const {
  constexpr double clearly = 0.003, most = 0.06;
  const double change = std::abs(width_of_letters(number) - 1);
  return change > clearly && change < most;
}

bool ParagraphFinder::has_stretched_letters(const Paragraph& paragraph) const {
  constexpr double same = 0.001;
  const double first = width_of_letters(paragraph.lines[0]);
  return std::ranges::any_of(paragraph.lines, [&](size_t i) { return has_stretched_letters(i); }) &&
         std::ranges::any_of(paragraph.lines, [&](size_t i) {
           return std::abs(width_of_letters(i) - first) > same;
         });
}

double ParagraphFinder::width_of_letters(size_t number) const {
  const auto& glyphs = lines_[number].glyphs;
  const size_t glyph = *std::ranges::find_if(glyphs, [&](size_t it) {
    return page_.shown[page_.glyphs[it].shown].state.font.get() == entries_[number].font;
  });
  const ShownText& shown = page_.shown[page_.glyphs[glyph].shown];
  return shown.unit * shown.state.scale * shown.state.size / shown.size;
}

/// The gaps of two lines are exactly the same, and no other line ends where the first one does:
/// nothing has made it fill the column.
bool ParagraphFinder::is_ragged_pair(const Paragraph& paragraph) const {
  if (paragraph.lines.size() != 2 || has_stretched_letters(paragraph)) return false;
  constexpr double exact = 0.004;
  const Line& first = lines_[paragraph.lines[0]];
  const double gap = word_gap_of(first), usual = natural_gap(paragraph.lines[1]);
  return gap > 0 && usual > 0 && std::abs(gap - usual) < exact * first.size &&
         !others_fill(first.right, paragraph, exact);
}

/// Beside figures, where no two words stand beside each other.
double ParagraphFinder::any_gap_of(const Line& line, size_t fewest) const {
  const double gap = word_gap_of(line, fewest);
  return gap > 0 ? gap : word_gap_of(line, fewest, true);
}

/// Every blank is as wide as its font says: nothing has made the lines fill their column. A
/// single full line may do so by accident, but then others end where it does. Lines that have
/// narrower ones only from some word on were changed there, and so were all lines with narrow ones
/// where another ends before them.
bool ParagraphFinder::has_usual_gaps(const Paragraph& paragraph, double edge) const {
  constexpr double exact = 0.0065, clearly = 0.3;
  if (has_stretched_letters(paragraph)) return false;
  size_t usual = 0, narrow = 0;
  bool is_squeezed = false, ends_before = false;
  for (const size_t i : std::span(paragraph.lines).first(paragraph.lines.size() - 1)) {
    const Line& line = lines_[i];
    // One or two tell little where all letters are equally wide.
    const double gap = any_gap_of(line, entries_[i].is_typewriter ? 3 : 1);
    const double blank = blank_in(line);
    if (gap <= 0 || blank <= 0 || gap - blank > exact * line.size) return false;
    const bool is_narrow = blank - gap > exact * line.size;
    if (const auto gaps = word_gaps(line); is_narrow && !gaps.empty())
      is_squeezed |= std::abs(gaps.front() - blank) > exact * line.size;
    ends_before |= !is_narrow && line.right < edge - clearly * line.size;
    ++(is_narrow ? narrow : usual);
  }
  if (ends_before || (usual > 1 && narrow == 0)) return true;
  if (is_squeezed) return false;
  return usual > 0 && usual >= narrow && !others_fill(edge, paragraph, exact);
}

/// How wide the first blank of a line is; 0 if it has none, but gaps.
double ParagraphFinder::blank_in(const Line& line) const {
  for (size_t i = 1; i < line.glyphs.size(); ++i)
    if (const size_t blank = line.glyphs[i - 1] + 1;
        blank < line.glyphs[i] && page_.glyphs[blank].is_blank() &&
        page_.glyphs[blank].shown == page_.glyphs[line.glyphs[i]].shown)
      return page_.glyphs[blank].width;
  return 0;
}

/// None is justified, and at least one has the same font. So has another pair, as in a table.
bool ParagraphFinder::others_are_ragged(const Paragraph& pair,
                                        const std::vector<Paragraph>& all) const {
  size_t ragged = 0;
  for (const Paragraph& other : all) {
    const bool is_pair = other.lines.size() == pair.lines.size() && &other != &pair &&
                         !other.ends_early[0] &&
                         (other.alignment == Alignment::Left ||
                          (other.alignment == Alignment::Justify && is_ragged_pair(other)));
    if (other.lines.size() <= pair.lines.size() && !is_pair) continue;
    if (other.alignment == Alignment::Justify && !is_pair) return false;
    ragged += (other.alignment == Alignment::Left || is_pair) &&
              entries_[other.lines[0]].font == entries_[pair.lines[0]].font;
  }
  return ragged > 0;
}

/// All lines but the last end at the very same place, although their gaps differ.
bool ParagraphFinder::ends_exactly(const Paragraph& paragraph) const {
  const Line& first = lines_[paragraph.lines[0]];
  return paragraph.lines.size() > 2 &&
         std::ranges::all_of(paragraph.lines.begin(), paragraph.lines.end() - 1,
                             [&](size_t i) {
                               return std::abs(lines_[i].right - first.right) < 0.02 * first.size;
                             }) &&
         have_different_gaps(paragraph);
}

bool ParagraphFinder::have_different_gaps(const Paragraph& paragraph) const {
  constexpr double clearly = 0.02;
  double least = INFINITY, most = 0;
  for (const size_t i : std::span(paragraph.lines).first(paragraph.lines.size() - 1))
    if (const double gap = entries_[i].word_gap; gap > 0)
      least = std::min(least, gap), most = std::max(most, gap);
  return most - least > clearly * lines_[paragraph.lines[0]].size;
}

/// The last line of a paragraph has it. If that is too short, others that end far from the edge
/// tell it, in the same font.
double ParagraphFinder::natural_gap(size_t last) const {
  const Line& line = lines_[last];
  if (const double gap = entries_[last].word_gap; gap > 0) return gap;
  constexpr double around = 60, exact = 0.01;
  std::vector<double> gaps;
  for (const size_t i : near(line.base, line.base, around * line.size))
    if (const Link& next = entries_[i].next;
        entries_[i].word_gap > 0 && (!next || next.gap > 1.5 * line.size) && i != last &&
        entries_[i].font == entries_[last].font && same_frame(line, lines_[i]) &&
        std::abs(lines_[i].size - line.size) < exact * line.size)
      gaps.push_back(entries_[i].word_gap);
  if (gaps.empty()) return 0;
  const auto middle = gaps.begin() + static_cast<long>(gaps.size() / 2);
  std::ranges::nth_element(gaps, middle);
  return *middle;
}

/// The few gaps of a last line say the same as others around.
bool ParagraphFinder::has_usual_gap(size_t last) const {
  constexpr double exact = 0.004;
  const double gap = word_gap_of(lines_[last], 1);
  return gap > 0 && std::abs(gap - natural_gap(last)) < exact * lines_[last].size;
}

/// The texts above and below go further to both sides.
bool ParagraphFinder::is_inside_column(const Line& line, double right) const {
  constexpr double around = 15;
  const auto lines = near(line.base, line.base, around * line.size);
  return std::ranges::count_if(lines, [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(line, other) && other.left < line.left - line.size &&
                  other.right > right && std::abs(other.size - line.size) < 0.01 * line.size;
         }) > 1;
}

/// Short lines that begin anew each, with room beside them.
bool ParagraphFinder::begins_anew(const Line& line, const Line& next,
                                  const Paragraph& paragraph) const {
  constexpr std::u32string_view open = U"-\u00ad,/";
  const bool goes_on = !u_isupper(static_cast<UChar32>(next.text[0])) &&
                       !u_isdigit(static_cast<UChar32>(next.text[0])) &&
                       next.left <= line.left + 0.5 * line.size;
  constexpr size_t a_few = 4;
  if (paragraph.has_edge || paragraph.alignment != Alignment::Left ||
      (goes_on && (paragraph.lines.size() > a_few || length_in_words(line.text) >= a_few)) ||
      open.find(line.text.back()) != open.npos)
    return false;
  constexpr double wide = 8, longest = 15, longest_verse = 25;
  const double width = (paragraph.right - line.left) / line.size;
  const double free = paragraph.right + wide * line.size;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  const bool has_room =
      width <= longest && free <= area.right - std::min(line.left - area.left, 0.2 * area.width());
  if (!has_room && (width > longest_verse || u_isULowercase(static_cast<UChar32>(next.text[0])) ||
                    !is_inside_column(line, free)))
    return false;
  // Nothing but the width of a frame or a picture would make prose so narrow.
  const pdf::Rect beside{paragraph.right, next.base, free, line.base + 0.5 * line.size};
  if (goes_on && std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
        const pdf::Rect box = content::bounds(turn, obstacle.box);
        return box.left < beside.right && box.right > beside.left && box.bottom < beside.top &&
               box.top > beside.bottom;
      }))
    return false;
  return std::ranges::none_of(near(next.base, line.base, line.size), [&](size_t i) {
    return same_frame(line, lines_[i]) && lines_[i].left > paragraph.right && lines_[i].left < free;
  });
}

/// "from  -4.9  to  2.8": several blanks, not behind a sentence, in a font whose letters are all
/// equally wide.
bool ParagraphFinder::has_typed_columns(const Line& line) const {
  constexpr double exact = 0.05;
  constexpr std::u32string_view stops = U".:;!?,";
  bool has_several = false;
  for (size_t i = 1; i + 1 < line.text.size(); ++i) {
    if (line.sources[i] != nothing || line.sources[i - 1] == nothing) continue;
    const double end = right_of(page_, line, line.sources[i - 1]);
    const double blanks = (left_of(page_, line, line.sources[i + 1]) - end) /
                          (end - left_of(page_, line, line.sources[i - 1]));
    if (std::abs(blanks - std::round(blanks)) > exact) return false;
    has_several |= blanks > 1.5 && !stops.contains(line.text[i - 1]);
  }
  return has_several;
}

/// Programs end their lines on purpose, however long the next one is.
bool ParagraphFinder::begins_code(const Paragraph& paragraph, size_t i) const {
  constexpr std::u32string_view signs = U"\\%#{}<@&$/|;";
  const size_t above = paragraph.lines[i - 1], line = paragraph.lines[i];
  const auto &upper = entries_[above], &lower = entries_[line];
  if (fills_column_with_squares(lines_[above], lines_[line], paragraph)) return false;
  if (upper.is_spread && lower.is_spread) return true;
  // A brace at the end of one line tells what all of them are.
  constexpr std::u32string_view braces = U"{}";
  if (upper.is_typewriter && lower.is_typewriter && upper.has_one_width && lower.has_one_width &&
      std::ranges::any_of(paragraph.lines, [&](size_t k) {
        return entries_[k].has_one_width && braces.contains(lines_[k].text.back());
      }))
    return true;
  // "else", "end if" and "done;" have lines of their own.
  constexpr std::u32string_view keywords[] = {U"begin", U"else", U"end",  U"endif",
                                              U"esac",  U"fi",   U"done", U"then"};
  constexpr double longest_end = 2;
  const std::u32string_view text = lines_[line].text;
  if (upper.has_one_width && lower.has_one_width && length_in_words(text) <= longest_end &&
      std::ranges::find(keywords, text.substr(0, text.find_first_of(U" ;"))) != std::end(keywords))
    return true;
  // Pieces of one long text in a program: "..." above "..."
  constexpr std::u32string_view quotes = U"\"'";
  if (upper.has_one_width && lower.has_one_width && quotes.contains(lines_[line].text[0]) &&
      lines_[above].text.back() == lines_[line].text[0] &&
      lines_[above].text[0] == lines_[line].text[0])
    return true;
  // Others end there where blanks were added to fill a column.
  if (upper.is_typewriter && upper.has_one_width && lower.has_one_width &&
      has_typed_columns(lines_[above]) && others_end_at(lines_[above].right, paragraph) == 0)
    return true;
  // Short lines hardly tell, but their font does.
  const bool is_same = upper.is_typewriter && lower.has_one_width && lower.font == upper.font;
  if (!lower.is_typewriter && !is_same) return false;
  // Full lines of a column may go on with a command.
  if (upper.is_typewriter && lines_[above].text.back() == U'\\') return true;
  const bool is_full = paragraph.has_edge && !lower.has_one_width &&
                       std::abs(lines_[above].right - paragraph.right) < 0.25 * lines_[above].size;
  constexpr std::u32string_view comments = U"#%";
  // "... instead of" above "/usr."
  const bool ends_sentence = !upper.is_typewriter && lines_[line].text.ends_with(U'.') &&
                             ends_in_sentence(lines_[above].text);
  if (ends_sentence) return false;
  const bool ends_comment = comments.find(lines_[above].text[0]) != comments.npos &&
                            lines_[line].text[0] != lines_[above].text[0];
  return (signs.find(lines_[line].text[0]) != signs.npos && !is_full) ||
         (upper.has_one_width && lower.has_one_width && ends_comment) ||
         (upper.is_typewriter && lower.has_one_width && (upper.is_code || lower.is_code));
}

/// "© 2010 Example", or a date below a title: "12 March 2014", "June 2014".
bool ParagraphFinder::is_imprint(std::u32string_view text) {
  if (text.starts_with(U"©") || text.starts_with(U"Copyright")) return true;
  constexpr size_t year = 4, longest = 20;
  if (text.size() > longest || text.size() < year || !u_isalnum(static_cast<UChar32>(text[0])) ||
      u_isULowercase(static_cast<UChar32>(text[0])))
    return false;
  const std::u32string_view last = text.substr(text.size() - year);
  return (last.starts_with(U"19") || last.starts_with(U"20")) &&
         last.find_first_not_of(U"0123456789") == last.npos &&
         (text.size() == year || text[text.size() - year - 1] == U' ') &&
         std::ranges::count(text, U' ') <= 2;
}

/// Nothing else tells where lines of a program end.
bool ParagraphFinder::is_code_line(const Line& line, const Line& next,
                                   const Paragraph& paragraph) const {
  const auto is_typewriter = [&](const Line& it) {
    return entries_[static_cast<size_t>(&it - lines_.data())].is_typewriter;
  };
  return !paragraph.has_edge && is_typewriter(line) && is_typewriter(next);
}

/// Other lines around go so much further, wherever they begin. One may have a long address.
bool ParagraphFinder::has_room_in_column(const Line& line, double room) const {
  constexpr double around = 30;
  constexpr long several = 2;
  const auto lines = near(line.base, line.base, around * line.size);
  return std::ranges::count_if(lines, [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(line, other) && other.left < line.right &&
                  other.right > line.right + room;
         }) >= several;
}

/// Others that begin where this long line does, or a little before, end there, too, and none goes
/// further.
bool ParagraphFinder::fills_column_around(const Line& line) const {
  constexpr double around = 30, shortest = 25, exact = 0.25, indent = 6, ragged = 1.5;
  constexpr int several = 2, many = 4;
  if (line.right - line.left < shortest * line.size) return false;
  int alike = 0, nearly = 0;
  for (const size_t i : near(line.base, line.base, around * line.size)) {
    const Line& other = lines_[i];
    if (&other == &line || !same_frame(line, other) || other.left > line.left + exact * line.size ||
        other.left < line.left - indent * line.size)
      continue;
    if (other.right > line.right + exact * line.size) return false;
    alike += other.right > line.right - exact * line.size;
    nearly += other.right > line.right - ragged * line.size;
  }
  return alike >= several || nearly >= many;
}

/// All lines that go on reach the edge: this one ends with its sentence, though the next word is
/// too long for what is left.
bool ParagraphFinder::ends_justified(const Line& line, const Line& next,
                                     const Paragraph& paragraph) const {
  constexpr std::u32string_view stops = U".:!?";
  constexpr double clearly = 0.4;
  return paragraph.alignment == Alignment::Justify && paragraph.has_edge &&
         paragraph.right - line.right > clearly * line.size && stops.contains(line.text.back()) &&
         begins_sentence(next.text) && !has_even_gaps(paragraph);
}

bool ParagraphFinder::begins_sentence(std::u32string_view text) {
  constexpr std::u32string_view quotes = U"\"'\u201c\u2018\u201e\u00ab(";
  if (quotes.contains(text.front()) && text.size() > 1) text.remove_prefix(1);
  return u_isUUppercase(static_cast<UChar32>(text.front())) != 0;
}

/// Below a short line of its own, as names are above what is said about them.
bool ParagraphFinder::hangs_out(const Line& line, const Line& next) const {
  constexpr double least = 0.7, exact = 0.1;
  return line.left > next.left + least * line.size &&
         std::ranges::any_of(near(line.base, line.base, 1.5 * line.size), [&](size_t i) {
           const Line& above = lines_[i];
           return same_frame(line, above) && above.base > line.base + 0.5 * line.size &&
                  std::abs(above.left - next.left) < exact * line.size && above.right < line.right;
         });
}

/// One word, and the texts below other such names are much shorter: they did not fill the column.
bool ParagraphFinder::is_name_below(const Line& line, const Line& next) const {
  constexpr double around = 12, much = 5, exact = 0.1;
  constexpr long several = 2;
  return !next.text.contains(U' ') &&
         std::ranges::count_if(near(line.base, line.base, around * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(line, other) && std::abs(other.left - line.left) < exact * line.size &&
                  other.right < line.right - much * line.size;
         }) >= several;
}

/// Names or addresses in the middle of a page, far from its edges: no column made them wrap.
bool ParagraphFinder::is_short_block(const Paragraph& paragraph, double needed) const {
  constexpr double much = 0.4;
  const Line& first = lines_[paragraph.lines[0]];
  const Matrix turn = first.turn();
  const double widest = much * content::bounds(turn, page_.area).width();
  return std::ranges::all_of(paragraph.lines, [&](size_t i) {
    const Line& line = lines_[i];
    const auto [left, right] = cell_of(line);
    return !u_isULowercase(static_cast<UChar32>(line.text[0])) && !std::isfinite(right - left) &&
           line.right - line.left + needed < widest &&
           std::ranges::none_of(near(line.base, line.base, 0.5 * line.size), [&](size_t k) {
             return k != i && same_frame(line, lines_[k]) && !lines_[k].hidden;
           });
  });
}

/// Authors, where they work, and what they wrote: no line needs the next one to be read.
bool ParagraphFinder::is_imprint_block(const Paragraph& paragraph) const {
  constexpr size_t fewest = 3, shortest_word = 5;
  constexpr std::u32string_view open = U",-(&:";
  for (const size_t i : paragraph.lines) {
    const std::u32string& text = lines_[i].text;
    if (u_isUUppercase(static_cast<UChar32>(text.front())) == 0) return false;
    const std::u32string_view last = std::u32string_view(text).substr(text.rfind(U' ') + 1);
    if (i != paragraph.lines.back() &&
        (open.contains(text.back()) ||
         (last.size() < shortest_word && u_isULowercase(static_cast<UChar32>(last.front())))))
      return false;
  }
  return paragraph.lines.size() >= fewest;
}

/// "aExtension  The extension", above "aClass      The class".
bool ParagraphFinder::stand_in_columns(const Line& line, const Line& next) const {
  constexpr double wide = 1.5, least = 0.4, exact = 0.05;
  if (std::abs(line.left - next.left) > exact * line.size) return false;
  const auto begins_behind_gap = [&](const Line& it, double gap, auto is_there) {
    for (size_t i = 1; i < it.glyphs.size(); ++i) {
      const double left = left_of(page_, it, it.glyphs[i]);
      if (left - right_of(page_, it, it.glyphs[i - 1]) > gap * it.size && is_there(left))
        return true;
    }
    return false;
  };
  return begins_behind_gap(next, wide, [&](double left) {
    return begins_behind_gap(
        line, least, [&](double other) { return std::abs(left - other) < exact * line.size; });
  });
}

/// Each line of a box begins anew, and left room for the first word of the next one: nothing but
/// their writer ended them.
bool ParagraphFinder::had_room_in_box(const Paragraph& paragraph) const {
  constexpr size_t most = 12;
  constexpr double clearly = 0.8, short_line = 15, of_box = 0.6;
  if (paragraph.lines.size() > most || paragraph.has_edge || paragraph.alignment != Alignment::Left)
    return false;
  for (size_t i = 1; i < paragraph.lines.size(); ++i) {
    const Line &line = lines_[paragraph.lines[i - 1]], &next = lines_[paragraph.lines[i]];
    const double edge = cell_right(line, next);
    constexpr std::u32string_view open = U"-\u00ad,/&";
    const double width = line.right - line.left;
    if (!std::isfinite(edge) ||
        (width > short_line * line.size && width > of_box * (edge - line.left)) ||
        u_isULowercase(static_cast<UChar32>(next.text[0])) || open.contains(line.text.back()) ||
        edge - line.right < width_of_first_word(next) + clearly * line.size ||
        std::ranges::any_of(near(next.base, line.base, 0.5 * line.size), [&](size_t k) {
          return same_frame(line, lines_[k]) && lines_[k].left > line.right &&
                 lines_[k].left < edge;
        }))
      return false;
  }
  return true;
}

/// Two lines that begin anew, and no sentence goes on from one to the other.
bool ParagraphFinder::are_two_titles(const Line& line, const Line& next) const {
  constexpr double exact = 0.1;
  constexpr std::u32string_view open = U",-\u00ad/&";
  const char32_t last = line.text[line.text.rfind(U' ') + 1];
  return std::abs(line.left - next.left) < exact * line.size && !open.contains(line.text.back()) &&
         begins_sentence(next.text) && !hangs_behind_marker(line, next) &&
         !pdf::fonts::may_go_on_between(line.text.back(), next.text.front()) &&
         (!u_isULowercase(static_cast<UChar32>(last)) || line.text.ends_with(U')'));
}

/// Nothing but white stands between a line and the margin of the page, which is as wide as the one
/// at the left: whatever made it end there, it was not the end of a column.
bool ParagraphFinder::is_free_to_margin(const Line& line, const Line& next, double needed) const {
  constexpr double more = 1, widest_margin = 0.2;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  const double right = std::max(line.right, next.right), end = right + needed + more * line.size;
  if (end > area.right - std::min(line.left - area.left, widest_margin * area.width()))
    return false;
  const pdf::Rect beside{right, next.base, end, line.base + 0.5 * line.size};
  return std::ranges::none_of(page_.obstacles,
                              [&](const Obstacle& obstacle) {
                                const pdf::Rect box = content::bounds(turn, obstacle.box);
                                return box.left < beside.right && box.right > beside.left &&
                                       box.bottom < beside.top && box.top > beside.bottom;
                              }) &&
         std::ranges::none_of(near(next.base, line.base, line.size), [&](size_t i) {
           return same_frame(line, lines_[i]) && lines_[i].right > right && lines_[i].left < end;
         });
}

/// "... and type:" above a command or a number, which is no sentence that goes on.
bool ParagraphFinder::begins_example(const Line& line, const Line& next,
                                     const Paragraph& paragraph) const {
  constexpr double clearly = 0.6;
  constexpr std::u32string_view stops = U".:?!", open = U"([{<\"'“”„‚‘’«»‹›$€£¥§";
  if (paragraph.alignment != Alignment::Left || !stops.contains(line.text.back()) ||
      next.text.starts_with(U"//"))
    return false;
  if (line.text.back() == U':' && next.left > line.left + clearly * line.size &&
      !hangs_behind_marker(line, next))
    return true;
  // "Art." above "5 of the law" is none.
  constexpr size_t longest = 4;  // with its stop
  constexpr double shortest = 20;
  const size_t last = line.text.rfind(U' ') + 1;
  if (line.text.ends_with(U'.') && line.text.size() - last <= longest &&
      is_letter(line.text[last]) && u_isdigit(static_cast<UChar32>(next.text.front())) &&
      line.right - line.left > shortest * line.size)
    return false;
  return paragraph.lines.size() == 2 && !is_letter(next.text.front()) &&
         !open.contains(next.text.front());
}

/// "... and Miller, “Basic" goes on.
bool leaves_quote_open(std::u32string_view text) {
  constexpr std::u32string_view quotes = U"\u201c\u201e\u00ab(", ends = U"\u201d\u201c\u00bb)";
  for (size_t i = 0; i < quotes.size(); ++i)
    if (const size_t last = text.rfind(quotes[i]);
        last != text.npos && text.find(ends[i], last + 1) == text.npos &&
        (quotes[i] != U'\u201c' || !text.contains(U'\u201e')))
      return true;
  return false;
}

/// A few lines with nothing but white beside them, and this one could be the first of its text: had
/// the one above gone on, its next word would stand there.
bool ParagraphFinder::begins_beside_white(const Line& line, const Line& next,
                                          const Paragraph& paragraph, double needed) const {
  constexpr size_t a_few = 3;
  constexpr double longest = 24;
  const auto is_small = [](char32_t c) { return u_isULowercase(static_cast<UChar32>(c)) != 0; };
  // Sentences below each other may be a paragraph. "version" above "1.0.5" goes on.
  constexpr std::u32string_view stops = U".:!?\\_=", quotes = U"\"\u201e\u201c\u00ab";
  constexpr char32_t first_square = 0x2e80;
  const bool is_open = ends_openly(line.text) && !line.text.ends_with(U')');
  const bool may_begin =
      !is_small(next.text.front()) && !is_open && !stops.contains(line.text.back()) &&
      !quotes.contains(next.text.front()) && line.text.back() < first_square &&
      !(u_isdigit(static_cast<UChar32>(next.text.front())) && is_small(line.text.back()));
  const Entry &upper = entries_[static_cast<size_t>(&line - lines_.data())],
              &lower = entries_[static_cast<size_t>(&next - lines_.data())];
  const bool is_heading = upper.font == font_of(line.glyphs.back()) &&
                          !lower.fonts.contains(upper.font) && begins_sentence(next.text);
  const bool is_prose =
      !is_heading && line.right - line.left > longest * line.size && is_letter(line.text.back());
  // A name above where it belongs, as in an index.
  constexpr double indent = 0.7;
  const bool is_indented = next.left > line.left + indent * line.size;
  const bool is_name = is_indented && !line.text.contains(U' ');
  // "Usage:"
  const bool is_label = begins_sentence(next.text) && !next.text.contains(U' ') &&
                        next.text.ends_with(U':') && !line.text.ends_with(U',');
  // Two lines hardly tell that they fill a column.
  const bool is_ragged = paragraph.alignment != Alignment::Justify || is_heading ||
                         (paragraph.lines.size() == 2 && is_indented && line.text.ends_with(U')'));
  return paragraph.lines.size() <= a_few && is_ragged &&
         ((may_begin && !is_prose && !leaves_quote_open(line.text)) || is_name || is_label) &&
         !pdf::fonts::may_go_on_between(line.text.back(), next.text.front()) &&
         is_free_to_margin(line, next, needed);
}

/// What a function does stands in front of its name, in each row.
bool ParagraphFinder::stand_before_names(const Line& line, const Line& next) const {
  constexpr double exact = 0.1;
  const auto name_behind = [&](const Line& it) {
    const Line* found = nullptr;
    for (const size_t i : near(it.base, it.base, exact * it.size))
      if (const Line& other = lines_[i];
          same_frame(it, other) && other.left > it.right && (!found || other.left < found->left))
        found = &other;
    const bool is_name = found && found->text.find(U'(') < found->text.find(U' ') &&
                         found->text.ends_with(U')') &&
                         entries_[static_cast<size_t>(found - lines_.data())].is_typewriter;
    return is_name ? found->left : INFINITY;
  };
  return !entries_[static_cast<size_t>(&line - lines_.data())].is_typewriter &&
         std::abs(name_behind(line) - name_behind(next)) < exact * line.size;
}

/// The word behind a wide gap belongs to the same line, so none from below goes in between.
bool ParagraphFinder::goes_on_behind_gap(const Line& line, const Line& next) const {
  constexpr double farthest = 2.5, exact = 0.02;
  // "Methods for" goes on with a name in another font.
  constexpr double closer = 1.3;
  const auto goes_on_with = [&](const Line& other) {
    return font_of(other.glyphs.front()) == font_of(line.glyphs.back())
               ? !other.text.contains(U' ') &&
                     u_isULowercase(static_cast<UChar32>(other.text.front()))
               : other.left < line.right + closer * line.size && is_letter(line.text.back()) &&
                     ends_openly(line.text) && is_letter(other.text.front());
  };
  const auto stands_behind = [&](size_t i) {
    const Line& other = lines_[i];
    return same_frame(line, other) && other.left > line.right &&
           other.left < line.right + farthest * line.size &&
           std::abs(other.size - line.size) < exact * line.size && goes_on_with(other);
  };
  return std::ranges::any_of(near(line.base, line.base, exact * line.size), [&](size_t i) {
    return stands_behind(i) &&
           std::ranges::none_of(near(next.base, next.base, 0.3 * next.size), [&](size_t k) {
             return same_frame(next, lines_[k]) && overlap(lines_[k], lines_[i]) > 0;
           });
  });
}

/// Hanging out below the end of another one, as the next line tells: it has the indent of that end.
bool ParagraphFinder::begins_reference(const Line& line, const Line& next) const {
  constexpr double least = 0.7, exact = 0.1;
  const double below = 2 * next.base - line.base;
  return line.text.ends_with(U'.') && begins_sentence(next.text) &&
         next.left < line.left - least * line.size && next.right > line.right - line.size &&
         std::ranges::any_of(near(below, below, exact * line.size), [&](size_t i) {
           return same_frame(line, lines_[i]) &&
                  std::abs(lines_[i].left - line.left) < exact * line.size;
         });
}

/// "2002  A prize" above "since 2009  Head of it".
bool ParagraphFinder::stand_behind_labels(const Line& line, const Line& next) const {
  constexpr double widest = 10, exact = 0.1;
  constexpr size_t shortest = 4;  // those of lines are less
  const Line *label = text_before(line), *below = text_before(next);
  const auto is_short = [&](const Line& it) {
    return it.text.size() >= shortest && it.right - it.left < widest * line.size;
  };
  return label && below && begins_sentence(next.text) && !ends_openly(line.text) &&
         std::abs(label->left - below->left) < exact * line.size &&
         std::abs(line.left - next.left) < exact * line.size && is_short(*label) &&
         is_short(*below);
}

/// Or behind other short lines, both at one place, as in the key of a chart.
bool ParagraphFinder::stand_behind_arrows(const Line& line, const Line& next) const {
  constexpr double shortest = 0.4, longest = 4, thickest = 0.3, farthest = 2.5, exact = 0.1;
  const Matrix turn = line.turn();
  const auto arrow_before = [&](const Line& it) -> double {
    for (const Obstacle& obstacle : page_.obstacles) {
      const pdf::Rect rule = content::bounds(turn, obstacle.box);
      if (obstacle.kind == Obstacle::Kind::Rule && rule.width() > shortest * it.size &&
          rule.width() < longest * it.size && rule.height() < thickest * it.size &&
          rule.right < it.left && rule.right > it.left - farthest * it.size &&
          rule.bottom > it.base && rule.top < it.base + it.size)
        return rule.left;
    }
    return INFINITY;
  };
  return std::abs(arrow_before(line) - arrow_before(next)) < exact * line.size;
}

/// Each has one colour for all of its letters.
bool ParagraphFinder::differ_in_colour(const Line& a, const Line& b) const {
  const auto colour = [&](size_t glyph) -> const std::string& {
    return page_.shown[page_.glyphs[glyph].shown].fill;
  };
  const auto has_one = [&](const Line& line) {
    return std::ranges::all_of(
        line.glyphs, [&](size_t glyph) { return colour(glyph) == colour(line.glyphs[0]); });
  };
  return colour(a.glyphs[0]) != colour(b.glyphs[0]) && has_one(a) && has_one(b);
}

/// "... one of the", "Names, ": something has to follow.
bool ParagraphFinder::ends_openly(std::u32string_view text) {
  constexpr size_t shortest_word = 5;
  constexpr std::u32string_view open = U",-\u00ad/&(:";
  const std::u32string_view last = text.substr(text.rfind(U' ') + 1);
  return open.contains(text.back()) ||
         (last.size() < shortest_word && u_isULowercase(static_cast<UChar32>(last.front())));
}

/// A title above an author, or one entry above another: the column of both goes further than the
/// first word of the lower one would have needed.
bool ParagraphFinder::begins_below_room(const Line& line, const Line& next, Alignment alignment,
                                        double needed) const {
  constexpr double around = 60, exact = 0.1, middle = 0.5, more = 2;
  constexpr long several = 2;
  if ((alignment != Alignment::Left && alignment != Alignment::Center) ||
      !begins_sentence(next.text) || ends_openly(line.text))
    return false;
  const auto [left, right] = cell_of(line);
  const bool stands_alone = std::ranges::none_of(near(next.base, line.base, 0), [&](size_t i) {
    return &lines_[i] != &line && &lines_[i] != &next && same_frame(line, lines_[i]);
  });
  if (std::isfinite(left) || std::isfinite(right) || !stands_alone) return false;
  const double width = line.right - line.left + needed + more * line.size;
  // No title page has so narrow a column.
  constexpr double narrowest = 0.6, nearly = 0.02;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  if (alignment == Alignment::Center && width < narrowest * area.width() &&
      std::abs(line.left + line.right - area.left - area.right) < 2 * nearly * area.width())
    return true;
  return std::ranges::count_if(near(line.base, line.base, around * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           const double off = alignment == Alignment::Left
                                  ? (other.left - line.left) / exact
                                  : (other.left + other.right - line.left - line.right) / middle;
           return same_frame(line, other) && other.right - other.left > width &&
                  std::abs(off) < line.size;
         }) >= several;
}

/// East Asian letters go on below wherever their line is full, in the middle of a word, too.
bool ParagraphFinder::fills_column_with_squares(const Line& line, const Line& next,
                                                const Paragraph& paragraph) const {
  constexpr char32_t first_letter = 0x3040, last_letter = 0x9fff;
  constexpr double shortest = 15;
  const auto is_square = [](char32_t c) { return c >= first_letter && c <= last_letter; };
  return is_square(line.text.back()) && is_square(next.text.front()) &&
         line.right - line.left > shortest * line.size && others_end_at(line.right, paragraph) > 0;
}

/// The next line's first word would still have fitted.
bool ParagraphFinder::ends_early(const Line& line, const Line& next,
                                 const Paragraph& paragraph) const {
  if (is_joinable_hyphen(line.text, next.text)) return false;
  if (fills_column_with_squares(line, next, paragraph)) return false;
  double letter =
      (next.right - next.left) / std::max<double>(1, static_cast<double>(next.text.size()));
  size_t word = end_of_first_word(next.text);
  double room = paragraph.right - line.right;
  if (paragraph.alignment == Alignment::Center || paragraph.alignment == Alignment::Right)
    room = paragraph.width - (line.right - line.left);
  const double needed = std::max(letter * (static_cast<double>(word) + 1.5),
                                 width_of_first_word(next) + 0.2 * line.size);
  // On a title page, or below what it is for, it has a line of its own.
  const bool is_vague = paragraph.lines.size() == 2 && !paragraph.has_edge;
  if ((paragraph.alignment == Alignment::Center || is_vague) &&
      (is_address(line.text) || is_address(next.text) || is_imprint(next.text)))
    return true;
  if (paragraph.alignment == Alignment::Center &&
      (is_short_block(paragraph, needed) || is_imprint_block(paragraph)))
    return true;
  // The names of two files.
  const auto is_file = [](std::u32string_view text) {
    return !text.contains(U' ') && text.find_first_of(U"_.", 1) < text.size() - 1;
  };
  if (is_vague && is_file(line.text) && is_file(next.text)) return true;
  // "house_id" above "garden", "barChart" above "pieChart"
  const auto has_line_inside = [](std::u32string_view text) {
    return text.find(U'_', 1) < text.size() - 1;
  };
  if (is_vague && !line.text.contains(U' ') && !next.text.contains(U' ') &&
      line.text.back() != U'_' &&
      (has_line_inside(line.text) || has_line_inside(next.text) ||
       (has_inner_capital(line.text) && has_inner_capital(next.text))))
    return true;
  if (line.text.contains(U" <- ") && next.text.contains(U" <- ")) return true;
  // The arguments of a function, and what it begins with.
  constexpr double longest_argument = 3;
  if (length_in_words(next.text) <= longest_argument &&
      ((next.text.ends_with(U");") && line.text.ends_with(U',') &&
        length_in_words(line.text) <= longest_argument) ||
       (is_vague && next.text.ends_with(U';') && line.text.ends_with(U')'))))
    return true;
  // "Number all[]," above "Number rest);", whatever their font is.
  if (is_vague && has_signs_of_code(line) && next.text.ends_with(U';')) return true;
  // "void f(int x)" above "{ g(x);"
  if (line.text.ends_with(U')') && next.text.starts_with(U"{ ")) return true;
  // Remarks in programs, and calls in those of Lisp.
  const auto is_in_brackets = [](std::u32string_view text) {
    return text.starts_with(U'(') && text.ends_with(U')');
  };
  // No address goes on so: "https:" above "//example.org".
  const bool is_remark =
      line.text.starts_with(U"// ") || (line.text.starts_with(U"//") && line.text.size() > 2 &&
                                        u_isUUppercase(static_cast<UChar32>(line.text[2])) != 0);
  if (line.text.ends_with(U"*/") || line.text.ends_with(U" *)") || line.text.ends_with(U" {") ||
      (is_remark && !next.text.starts_with(U"//")) ||
      // The same, with room between all letters.
      (line.text.starts_with(U"/ / ") && !next.text.starts_with(U"/ /")) ||
      (is_in_brackets(line.text) && is_in_brackets(next.text)))
    return true;
  // "name - what it is"
  const auto begins_with_dash = [](std::u32string_view text) {
    constexpr size_t longest = 16;
    const size_t dash = std::min(text.find(U" - "), text.find(U" \u2013 "));
    return dash < longest && std::ranges::count(text.substr(0, dash), U' ') < 2;
  };
  if (is_vague && begins_with_dash(line.text) && begins_with_dash(next.text)) return true;
  // "find(name : string)" in a font of its own, and below it what that does.
  const auto main_font = [&](const Line& it) {
    return entries_[static_cast<size_t>(&it - lines_.data())].font;
  };
  if (line.text.ends_with(U')') && main_font(line) != main_font(next) &&
      font_of(line.glyphs.back()) != font_of(next.glyphs.front()) && begins_sentence(next.text))
    return true;
  // No item goes on further out than it began.
  constexpr double out = 0.3;
  if (is_vague && has_marker(line) && next.left < line.left - out * line.size &&
      begins_sentence(next.text) && !ends_openly(line.text))
    return true;
  // "int main()" above "try": all of the next line would have fitted.
  const auto has_one_width = [&](const Line& it) {
    return entries_[static_cast<size_t>(&it - lines_.data())].has_one_width;
  };
  if (is_vague && has_one_width(line) && has_one_width(next) &&
      is_free_to_margin(line, next, next.right - next.left + line.size))
    return true;
  // Two texts in a box that had room for another word.
  const double in_box = cell_right(line, next) - line.right;
  if (is_vague && paragraph.alignment == Alignment::Left && std::isfinite(in_box) &&
      in_box > needed + 0.5 * line.size &&
      (begins_sentence(next.text) || u_isdigit(static_cast<UChar32>(next.text[0]))))
    return true;
  // No full line of justified text ends before its sentence does.
  constexpr std::u32string_view pauses = U".:;!?";
  const bool goes_on = paragraph.alignment == Alignment::Justify && paragraph.has_edge &&
                       std::abs(room) < 0.05 * line.size && !pauses.contains(line.text.back());
  if (had_room_in_box(paragraph)) return true;
  // Two people, and how to reach them.
  if (paragraph.alignment == Alignment::Center && line.text.contains(U'@') &&
      next.text.contains(U'@') && begins_sentence(next.text))
    return true;
  // Each with its own remark in brackets, or with room for more.
  if (paragraph.lines.size() == 2 && paragraph.alignment == Alignment::Left &&
      are_two_titles(line, next) &&
      ((line.text.ends_with(U')') && next.text.ends_with(U')')) ||
       (is_vague && is_free_to_margin(line, next, needed))))
    return true;
  // No last line begins so far from the left and ends where the first one does: both stand at the
  // right.
  constexpr double farther = 3, exact = 0.05;
  if (paragraph.alignment == Alignment::Left && next.left > line.left + farther * line.size &&
      std::abs(next.right - line.right) < exact * line.size &&
      next.right - next.left < (line.right - line.left) / 2)
    return true;
  if (begins_sentence(next.text) && !line.text.ends_with(U',') && differ_in_colour(line, next))
    return true;
  if (paragraph.lines.size() == 2 && begins_reference(line, next)) return true;
  if (begins_beside_white(line, next, paragraph, needed)) return true;
  if (paragraph.lines.size() == 2 && paragraph.alignment != Alignment::Center &&
      goes_on_behind_gap(line, next))
    return true;
  if (stand_before_names(line, next)) return true;
  // The rest of an entry would be indented.
  if (std::abs(line.left - next.left) < exact * line.size && !ends_openly(line.text) &&
      begins_sentence(next.text) && ends_with_page(next.text) && is_in_index(next))
    return true;
  if (is_vague && (stand_behind_labels(line, next) || stand_behind_arrows(line, next))) return true;
  // "Draw an axis" above "Draw several axes", and "Phone: 123" in the middle below an address.
  constexpr double longest_entry = 22;
  const std::u32string_view first_word = std::u32string_view(next.text).substr(0, word + 1);
  // "/usr/bin/python3 setup.py" above "/usr/bin/python3 test.py"
  constexpr size_t long_name = 12;
  if (first_word.size() > long_name && first_word.ends_with(U' ') && first_word.contains(U'/') &&
      line.text.starts_with(first_word))
    return true;
  // The rows of a grammar: "house ::=" or "|" stands in front.
  if (const Line* sign = text_before(next);
      sign && (sign->text.ends_with(U"::=") || sign->text == U"|"))
    return true;
  // "show all" above "show one"
  constexpr size_t shortest_word = 4;
  constexpr double longest_command = 12;
  if (is_vague && first_word.size() > shortest_word && first_word.ends_with(U' ') &&
      line.text.starts_with(first_word) && !ends_openly(line.text) && !next.text.ends_with(U'.') &&
      line.right - line.left < longest_command * line.size)
    return true;
  if (is_vague && begins_sentence(next.text) && !ends_openly(line.text) &&
      ((first_word.size() > 2 && first_word.ends_with(U' ') && line.text.starts_with(first_word) &&
        line.right - line.left < longest_entry * line.size) ||
       (paragraph.alignment == Alignment::Center && begins_with_label(next.text))))
    return true;
  if ((is_vague || paragraph.alignment == Alignment::Center) &&
      begins_below_room(line, next, paragraph.alignment, needed))
    return true;
  // Links have a colour of their own.
  const auto colour_of = [&](size_t glyph) -> const std::string& {
    return page_.shown[page_.glyphs[glyph].shown].fill;
  };
  if (!goes_on && is_address(next.text) &&
      colour_of(line.glyphs.back()) != colour_of(next.glyphs.front()))
    return true;
  // "More about it: https://example.org", and then something else.
  const auto ends_in_address = [](std::u32string_view text) {
    return is_address(text.substr(text.rfind(U' ') + 1));
  };
  if (is_vague && paragraph.alignment == Alignment::Left && ends_in_address(line.text) &&
      begins_sentence(next.text) &&
      (ends_in_address(next.text) || is_free_to_margin(line, next, needed)))
    return true;
  // Entries of an index, as the one above or below them.
  const auto ends_in_pages = [](std::u32string_view text) {
    const size_t last = text.rfind(U' ');
    return last != text.npos && last > 0 && is_letter(text[last - 1]) &&
           text.find_first_not_of(U"0123456789-–", last + 1) == text.npos;
  };
  constexpr double directly = 1.6, indent = 2;
  const auto are_entries = [&] {
    const auto entries = std::ranges::count_if(
        paragraph.lines, [&](size_t i) { return ends_in_pages(lines_[i].text); });
    return entries > 2 && 2 * entries > std::ssize(paragraph.lines);
  };
  const auto is_entry_around = [&](size_t i) {
    const Line& other = lines_[i];
    return &other != &line && &other != &next && same_frame(line, other) &&
           std::abs(other.left - line.left) < indent * line.size && ends_in_pages(other.text);
  };
  if (paragraph.alignment == Alignment::Left && ends_in_pages(line.text) &&
      ends_in_pages(next.text) &&
      (is_vague
           ? std::ranges::any_of(near(next.base, line.base, directly * line.size), is_entry_around)
           : are_entries()))
    return true;
  // A command stands by itself, further in than the sentence that tells of it.
  constexpr double further = 0.6;
  if (entries_[static_cast<size_t>(&next - lines_.data())].has_one_width &&
      entries_[static_cast<size_t>(&next - lines_.data())].is_typewriter &&
      !entries_[static_cast<size_t>(&line - lines_.data())].is_typewriter &&
      paragraph.alignment == Alignment::Left && next.left > line.left + further * line.size)
    return true;
  // So do the steps of a program below what they belong to.
  const auto is_program = [&](const Line& it) {
    const Entry& entry = entries_[static_cast<size_t>(&it - lines_.data())];
    return entry.has_one_width && entry.is_typewriter;
  };
  if (paragraph.alignment == Alignment::Left && next.left > line.left + further * line.size &&
      is_program(line) && is_program(next) &&
      !(has_marker(line) && hangs_behind_marker(line, next)))
    return true;
  // Behind the first, only a line that begins on purpose is indented.
  const bool is_first = &line == &lines_[paragraph.lines[0]];
  // What was typed behind a prompt, whatever its font.
  constexpr std::u32string_view prompts[] = {U"> ", U">>> ", U"$ "};
  const auto has_prompt_first = [&](const Line& it) {
    return is_program(it) && std::ranges::any_of(prompts, [&](std::u32string_view prompt) {
             return it.text.starts_with(prompt);
           });
  };
  if (has_prompt_first(next) && (has_prompt_first(line) || !is_program(line))) return true;
  // And what came of it.
  if (has_prompt_first(line) && begins_sentence(next.text) && !line.text.ends_with(U'\\'))
    return true;
  // "int a;  // a number" above "// of them"
  if (next.text.starts_with(U"// ") && line.text.contains(U"//") && !line.text.contains(U"://"))
    return true;
  // A row of names, and what is said about them.
  const Entry& upper = entries_[static_cast<size_t>(&line - lines_.data())];
  if (upper.is_typewriter && upper.fonts.size() == 1 &&
      !pdf::fonts::may_go_on_between(line.text.back(), next.text.front()) &&
      font_of(next.glyphs.front()) != upper.font &&
      !entries_[static_cast<size_t>(&next - lines_.data())].is_typewriter &&
      begins_sentence(next.text) && !ends_openly(line.text))
    return true;
  if ((!goes_on && begin_alike(line.text, next.text)) || stand_in_columns(line, next) ||
      (!is_first && paragraph.alignment == Alignment::Left &&
       next.left > line.left + 0.6 * line.size))
    return true;
  if (room > needed || (is_code_line(line, next, paragraph) && has_room_in_column(line, needed)) ||
      ends_justified(line, next, paragraph) ||
      (is_vague && hangs_out(line, next) &&
       (has_room_in_column(line, needed) || is_name_below(line, next))))
    return true;
  constexpr double longest_equation = 15;
  const auto equations =
      std::min(std::ranges::count(line.text, U'='), std::ranges::count(next.text, U'='));
  const bool are_equations =
      equations > 0 && (line.right - line.left < longest_equation * line.size ||
                        (paragraph.lines.size() == 2 && equations > 1));
  // "mail: " above "web: ", or "a : b" above "c : d"
  const auto begins_with_name = [](std::u32string_view text) {
    const size_t colon = text.find(U": "), blank = text.find(U' ');
    return (colon > 0 && colon < blank) || (blank != text.npos && colon == blank + 1);
  };
  // What began in brackets goes on below.
  const bool is_in_bracket =
      std::ranges::count(line.text, U'(') > std::ranges::count(line.text, U')');
  const bool have_labels =
      (!goes_on && !is_in_bracket && begins_with_name(line.text) && begins_with_name(next.text)) ||
      (!paragraph.has_edge && begins_with_label(next.text) &&
       // The first one may be the second line of its entry.
       (begins_with_label(line.text) || line.left > next.left + 0.7 * line.size ||
        std::ranges::count_if(paragraph.lines,
                              [&](size_t i) { return begins_with_label(lines_[i].text); }) > 2 ||
        font_of(line.glyphs.back()) != font_of(next.glyphs.front())));
  // "E. Conrad" below a full line that ends with a comma is no item.
  const bool is_name =
      goes_on && next.text.size() > 2 && next.text[1] == U'.' && begins_sentence(next.text);
  const auto has_round_bullet = [](const Line& it) {
    constexpr std::u32string_view bullets = U"•▪●■➢✓◦○▫□";
    return it.text.size() > 2 && it.text[1] == U' ' && bullets.contains(it.text[0]);
  };
  // "— Another one" below the second line of "— One of them ..."
  const Line& top = lines_[paragraph.lines[0]];
  constexpr std::u32string_view pauses_of_items = U".:;,!?…";
  const bool is_next_item =
      next.text.size() > 2 && next.text[1] == U' ' && is_bullet(next.text[0]) &&
      top.text.starts_with(next.text.substr(0, 2)) && pauses_of_items.contains(line.text.back());
  const bool are_items = is_next_item ||
                         (!is_name && has_marker(line) && has_marker(next) &&
                          std::abs(line.left - next.left) <= 0.5 * line.size) ||
                         (has_round_bullet(line) && has_round_bullet(next)) ||
                         has_picture_before(next) ||
                         (has_colour_before(line) && has_colour_before(next)) ||
                         (has_circle_before(line) && has_circle_before(next));
  const bool are_figures = is_figure(line) && is_figure(next);
  constexpr double longest_statement = 6;
  // Some end at one place by accident.
  const bool is_statement =
      line.text.back() == U';' &&
      (paragraph.has_edge ? next.text.back() == U';' && has_signs_of_code(line)
                          : length_in_words(line.text) <= longest_statement);
  // "x;" below "f(a, b, c); y;"
  const bool are_steps = !paragraph.has_edge && line.text.back() == U';' &&
                         next.text.back() == U';' && !next.text.contains(U' ');
  // "(a) The first of them"
  const bool is_lettered = is_vague && next.text.size() > 4 && next.text[0] == U'(' &&
                           next.text[2] == U')' && next.text[3] == U' ' &&
                           u_isalnum(static_cast<UChar32>(next.text[1])) &&
                           u_isUUppercase(static_cast<UChar32>(next.text[4]));
  // Two sentences below each other, and nothing says where their column ends.
  constexpr std::u32string_view stops = U".!?", halves = U";:";
  const bool are_sentences =
      paragraph.lines.size() == 2 && !paragraph.has_edge &&
      ((stops.contains(line.text.back()) && !fills_column_around(line)) ||
       (halves.contains(line.text.back()) && has_room_in_column(line, needed))) &&
      u_isUUppercase(static_cast<UChar32>(next.text[0]));
  if (begins_example(line, next, paragraph) || are_statements(line.text, next.text)) return true;
  if (are_equations || have_labels || are_items || are_figures || is_statement || are_steps ||
      is_lettered || are_sentences || begins_anew(line, next, paragraph))
    return true;
  constexpr std::u32string_view ends = U".,:;!?", marks = U"*-";
  if (is_name || line.text.empty() || ends.find(line.text.back()) == ends.npos) return false;
  std::u32string_view first = std::u32string_view(next.text).substr(0, word);
  if (first.size() == 1) return marks.find(first[0]) != marks.npos || is_bullet(first[0]);
  if (first.size() < 2 || first.size() > 4 || (first.back() != '.' && first.back() != ')'))
    return false;
  first.remove_suffix(1);
  return std::ranges::all_of(first, [](char32_t c) { return c >= '0' && c <= '9'; }) ||
         (first.size() == 1 && u_isalpha(static_cast<UChar32>(first[0])));
}

}  // namespace pdf_editor::text_edit
