#include "pdf_engine/text_edit/paragraph_finder.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/font_names.h"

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

}  // namespace pdf_editor::text_edit
