#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/font_names.h"

namespace pdf_editor::text_edit {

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

}  // namespace pdf_editor::text_edit
