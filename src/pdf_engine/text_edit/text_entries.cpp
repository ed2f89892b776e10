#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/font_names.h"

namespace pdf_editor::text_edit {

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

}  // namespace pdf_editor::text_edit
