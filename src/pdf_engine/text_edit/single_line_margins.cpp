#include "pdf_engine/text_edit/paragraph_finder.h"

#include <algorithm>
#include <cmath>

namespace pdf_editor::text_edit {

/// The rule above or below a text, such as that of a header or of a picture's frame, tells what
/// it is to be in line with.
Alignment ParagraphFinder::alignment_at_rule(const Line& line) const {
  constexpr double farthest = 4.7, exact = 0.06, shortest = 5;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  const double near = 2.5 * line.size;
  double nearest = farthest * line.size;
  Alignment found = Alignment::Left;
  bool is_below_axis = false;
  for (const Obstacle& obstacle : page_.obstacles) {
    if (obstacle.kind != Obstacle::Kind::Rule && obstacle.kind != Obstacle::Kind::Edge) continue;
    const pdf::Rect rule = content::bounds(turn, obstacle.box);
    const double distance = std::abs((rule.bottom + rule.top) / 2 - line.base);
    // Charts paint all of their page.
    constexpr double edge = 0.5;
    if (rule.bottom < area.bottom + edge || rule.top > area.top - edge) continue;
    // Some of its words are underlined.
    const bool is_own =
        rule.left > line.left + exact * line.size && rule.right < line.right + exact * line.size;
    if (rule.width() < shortest * line.size || rule.height() > rule.width() || is_own ||
        rule.right < line.left || rule.left > line.right)
      continue;
    // The frame around all of a chart may be nearer than its axis.
    constexpr double hardly = 0.01;
    is_below_axis |=
        distance < farthest * line.size && rule.bottom > line.base &&
        line.left - rule.left > line.size &&
        std::abs(rule.left + rule.right - line.left - line.right) < 2 * hardly * line.size;
    const double before = line.left - rule.left, after = rule.right - line.right;
    const bool is_in_middle = std::abs(before - after) < 2 * exact * line.size;
    // The axis may end before the frame that it lies on.
    const bool is_frame = is_in_middle && distance > near && distance < nearest + exact * line.size;
    if (distance >= nearest && !is_frame) continue;
    nearest = distance;
    // The name of an axis stands below its numbers.
    if (distance > near && !is_in_middle) continue;
    // What begins far behind the left end may stand a little off the right one.
    constexpr double far = 5, little = 0.25;
    const double slack = before > far * line.size && after > 0 ? little : exact;
    found = std::abs(before) < line.size                                      ? Alignment::Left
            : std::abs(after) < slack * line.size                             ? Alignment::Right
            : is_in_middle || is_middle_of_frame(line, rule.left, rule.right) ? Alignment::Center
                                                                              : Alignment::Left;
  }
  return found == Alignment::Left && is_below_axis ? Alignment::Center : found;
}

/// As far from the right edge of the page as other texts begin from the left one.
bool ParagraphFinder::is_at_right_margin(const Line& line, const pdf::Rect& area,
                                         double tolerance) const {
  if (line.left < (area.left + area.right) / 2 || is_drawing(page_, line)) return false;
  // The next lines go further.
  constexpr double directly = 1.5, clearly = 0.2;
  if (std::ranges::any_of(near(line.base, line.base, directly * line.size), [&](size_t i) {
        return same_frame(line, lines_[i]) && overlap(line, lines_[i]) > 0 &&
               lines_[i].right > line.right + clearly * line.size;
      }))
    return false;
  double left = INFINITY, right = -INFINITY;
  std::vector<double> ends;
  const auto all = near(line.base, line.base, INFINITY);
  for (const size_t i : all) {
    const Line& other = lines_[i];
    if (!same_frame(line, other) || other.hidden) continue;
    left = std::min(left, other.left), right = std::max(right, other.right);
    if (&other != &line) ends.push_back(other.right);
  }
  if (std::abs(area.right - line.right - (left - area.left)) <= tolerance) return true;
  // An address may begin further left than the letter, whose date ends at the other margin.
  constexpr double very_exact = 0.005;
  if (line.right >= right && std::ranges::any_of(lines_, [&](const Line& other) {
        return same_frame(line, other) && !other.hidden &&
               std::abs(other.left - area.left - (area.right - line.right)) <
                   very_exact * line.size;
      }))
    return true;
  // The header of a print may begin further left than all of the page.
  constexpr double exact = 0.03, apart = 2;
  constexpr long many = 5;
  const Line* before = text_before(line);
  if ((!before || line.left - before->right > apart * line.size) &&
      std::ranges::count_if(all, [&](size_t i) {
        const Line& other = lines_[i];
        return std::abs(other.left - area.left - (area.right - line.right)) < exact * line.size &&
               !other.hidden && same_frame(line, other);
      }) >= many)
    return true;
  // The only text of a page.
  constexpr double widest_margin = 0.12;
  if (ends.empty() && area.right - line.right < widest_margin * area.width()) return true;
  // On a title page, all may begin anywhere and end at one place.
  constexpr long several = 2;
  const auto at_edge = std::ranges::count_if(
      ends, [&](double end) { return std::abs(end - right) < 0.05 * line.size; });
  return at_edge >= several && 2 * at_edge >= static_cast<long>(ends.size()) &&
         right - line.right <= tolerance;
}

/// By itself, a little further right than the longest lines of the texts around, which never quite
/// reach the edge of their column.
bool ParagraphFinder::ends_behind_ragged(const Line& line, const pdf::Rect& area) const {
  constexpr double ragged = 1.2, long_line = 20, apart = 8;
  const Line* before = text_before(line);
  if (line.left < (area.left + area.right) / 2 ||
      (before && line.left - before->right < apart * line.size))
    return false;
  double right = -INFINITY;
  int long_ones = 0;
  for (const Line& other : lines_) {
    if (&other == &line || !same_frame(line, other) || other.hidden) continue;
    right = std::max(right, other.right);
    long_ones += other.right - other.left > long_line * line.size &&
                 other.right > line.right - 4 * ragged * line.size;
  }
  return long_ones > 1 && line.right >= right && line.right - right < ragged * line.size;
}

/// The texts of its row begin at equal distances, as cells do. `at_left`: and end anywhere.
bool ParagraphFinder::is_in_even_columns(const Line& line, bool at_left) const {
  constexpr size_t fewest = 3;
  constexpr double exact = 0.02;
  constexpr double clearly = 0.3;
  std::vector<double> lefts;
  double least = INFINITY, most = 0;
  for (const size_t i : near(line.base, line.base, 0.05 * line.size))
    if (const Line& other = lines_[i]; same_frame(line, other)) {
      lefts.push_back(other.left);
      least = std::min(least, other.right - other.left);
      most = std::max(most, other.right - other.left);
    }
  if (lefts.size() < fewest || (at_left && most - least < clearly * line.size)) return false;
  std::ranges::sort(lefts);
  const double step = lefts[1] - lefts[0];
  for (size_t i = 2; i < lefts.size(); ++i)
    if (std::abs(lefts[i] - lefts[i - 1] - step) > exact * line.size) return false;
  return true;
}

/// Two texts in one row: the first begins further left than all others, the second ends further
/// right.
bool ParagraphFinder::ends_header(const Line& line) const {
  if (is_in_even_columns(line)) return false;
  const Line* first = &line;
  constexpr size_t a_few = 2;
  size_t above = 0, below = 0;
  for (const Line& other : lines_) {
    if (!same_frame(line, other) || other.hidden) continue;
    above += other.base > line.base + line.size, below += other.base < line.base - line.size;
    // In the middle of a drawing.
    if (above > a_few && below > a_few) return false;
    if (other.right > line.right) return false;
    if (other.left < first->left) first = &other;
  }
  // The number of the page, and the title of its chapter.
  constexpr double far = 8;
  const bool is_beside_number = first->text.find_first_not_of(U"0123456789") == line.text.npos;
  // The names of drawings stand nearly side by side, too.
  return std::abs(first->base - line.base) < 0.03 * line.size &&
         line.left - first->right > (is_beside_number ? far * line.size : line.right - line.left);
}

/// The numbers of a list of contents: the title above, or the page's number below, stands in the
/// middle between their end and where the page's texts begin.
bool ParagraphFinder::ends_opposite_margin(const Line& line) const {
  constexpr double exact = 0.02, far = 5;
  double left = line.left;
  for (const Line& other : lines_) {
    if (!same_frame(line, other) || other.hidden) continue;
    if (other.right > line.right + exact * line.size) return false;
    left = std::min(left, other.left);
  }
  return std::ranges::any_of(lines_, [&](const Line& other) {
    return same_frame(line, other) && !other.hidden && other.left > left + far * line.size &&
           std::abs(other.left + other.right - left - line.right) < 2 * exact * line.size;
  });
}

/// The last of three in the first or the last row of a page, where the second stands in the middle
/// between the others. What stands in the margins tells nothing.
bool ParagraphFinder::ends_header_of_three(const Line& line) const {
  if (is_drawing(page_, line)) return false;
  constexpr double exact = 0.03, apart = 3, middle = 0.25;
  std::vector<const Line*> row;
  bool is_below = false, is_above = false;
  for (const Line& other : lines_) {
    if (!same_frame(line, other) || other.hidden) continue;
    is_below |= other.base > line.base + line.size;
    is_above |= other.base < line.base - line.size;
    if (std::abs(other.base - line.base) < exact * line.size) row.push_back(&other);
  }
  if (row.size() != 3 || is_below == is_above) return false;
  std::ranges::sort(row, {}, &Line::left);
  const double between = (row[0]->left + row[2]->right) / 2;
  return row[2] == &line && row[1]->left > row[0]->right + apart * line.size &&
         line.left > row[1]->right + apart * line.size &&
         std::abs((row[1]->left + row[1]->right) / 2 - between) < middle * line.size;
}

/// "The title  7" at the end of a header, far from the rest of it.
bool ParagraphFinder::is_before_page_number(const Line& line) const {
  constexpr double exact = 0.2, closest = 2.5, times = 3;
  const Line *before = nullptr, *number = nullptr;
  bool is_below = false, is_above = false, has_others = false;
  for (const Line& other : lines_) {
    if (&other == &line || !same_frame(line, other) || other.hidden) continue;
    is_below |= other.base > line.base + line.size;
    is_above |= other.base < line.base - line.size;
    if (std::abs(other.base - line.base) > exact * line.size) continue;
    if (other.left > line.right)
      has_others |= std::exchange(number, &other) != nullptr;
    else if (!before || other.right > before->right)
      before = &other;
  }
  if (is_below == is_above || has_others || !before || !number ||
      number->text.find_first_not_of(U"0123456789") != number->text.npos)
    return false;
  const double gap = number->left - line.right;
  return gap < closest * line.size && line.left - before->right > times * gap;
}

/// At the foot or the head of a page, behind a text in its very middle; the page's number behind
/// any.
bool ParagraphFinder::ends_row_of_three(const Line& line, const pdf::Rect& area) const {
  if (is_in_even_columns(line)) return false;
  const bool is_number = line.text.find_first_not_of(U"0123456789") == line.text.npos;
  const double middle = (area.left + area.right) / 2;
  bool is_behind_middle = false, is_below = false, is_above = false;
  for (const Line& other : lines_) {
    if (&other == &line || !same_frame(line, other) || other.hidden) continue;
    if (other.right > line.right) return false;
    is_below |= other.base > line.base + line.size;
    is_above |= other.base < line.base - line.size;
    is_behind_middle |=
        std::abs(other.base - line.base) < 0.03 * line.size &&
        other.right + 2 * line.size < line.left &&
        (is_number || std::abs((other.left + other.right) / 2 - middle) < 0.05 * line.size);
  }
  return is_behind_middle && is_below != is_above;
}

}  // namespace pdf_editor::text_edit
