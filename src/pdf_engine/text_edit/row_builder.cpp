#include "pdf_engine/text_edit/paragraph_text.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/fonts/composed_text.h"
#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/line_breaks.h"
#include "pdf_engine/text_edit/row_words.h"

namespace pdf_editor::text_edit {

RowBuilder::RowBuilder(const PageText& page, const std::vector<Line>& lines,
                       const Paragraph& paragraph, const ParagraphText& text, LetterCase& letters,
                       const Style& style)
    : page_(page),
      lines_(lines),
      paragraph_(paragraph),
      text_(text),
      letters_(letters),
      style_(style),
      hyphens_(text.hyphens),
      wraps_(std::ranges::count(paragraph.ends_early, false) > 0) {
  const auto mirrored = mirrored_letters(page, lines, paragraph.lines);
  for (size_t number = 0; number < paragraph.lines.size(); ++number) {
    const Line& line = lines[paragraph.lines[number]];
    auto& words = old_words_.emplace_back();
    std::vector<size_t> last_letters;  // of each word
    const std::vector<bool> starts = pdf::fonts::word_starts(line.text);
    for (size_t i = 0; i < line.text.size(); ++i) {
      size_t glyph = line.sources[i];
      if (glyph == nothing) continue;
      const bool follows = i > 0 && line.sources[i - 1] != nothing;
      const bool joined = follows && line.sources[i - 1] != glyph && starts[i];
      if (!follows || joined) {
        Word& word = words.emplace_back();
        last_letters.push_back(glyph);
        word.joined = joined;
        word.left = left_of(page, line, glyph);
        word.letters.push_back({.glyph = glyph});
        if (words.size() > 1) {
          const Word& before = words[words.size() - 2];
          word.gap = word.left - before.left - before.width;
          const size_t last = last_letters[words.size() - 2];
          word.bound =
              has_underscore(line, word.left - word.gap, word.left) ||
              std::ranges::find(mirrored, last, &MirroredLetter::before) != mirrored.end() ||
              is_exponent(line, before.letters.back().glyph, glyph, word.gap);
        }
      }
      words.back().text += line.text[i];
      last_letters.back() = glyph;
      words.back().width =
          std::max(words.back().width, right_of(page, line, glyph) - words.back().left);
    }
    add_underscores(words, line, last_letters);
    const bool fills = !paragraph.ends_early[number] ||
                       (paragraph.has_edge && std::abs(line.right - paragraph.right) < line.size);
    mark_gaps(words, line.size, fills);
    find_columns(words, line, !paragraph.ends_early[number],
                 number > 0 && !paragraph.ends_early[number - 1]);
    if (paragraph.lines.size() == 1) find_cells(words, line);
  }
}

/// Where other words of the line have a blank between them, a wide gap without one leads to another
/// cell, whose text stays where it is.
void RowBuilder::find_cells(std::vector<Word>& words, const Line& line) const {
  constexpr double wide = 0.8;
  const auto is_blank_glyph = [&](size_t glyph) {
    return glyph < page_.glyphs.size() && page_.glyphs[glyph].is_blank();
  };
  bool has_blanks = false;
  std::vector<double> cells;
  for (size_t i = 1; i + 1 < line.text.size(); ++i) {
    const size_t before = line.sources[i - 1], next = line.sources[i + 1];
    if (line.sources[i] != nothing || before == nothing || next == nothing) continue;
    if (is_blank_glyph(before + 1) || is_blank_glyph(next - 1))
      has_blanks = true;
    else if (left_of(page_, line, next) - right_of(page_, line, before) > wide * line.size)
      cells.push_back(left_of(page_, line, next));
  }
  for (size_t i = 1; i < words.size() && has_blanks; ++i)
    if (std::ranges::find(cells, words[i].left) != cells.end() && !is_number(words[i - 1]) &&
        !is_number(words[i]))
      words[i].tab = words[i].in_column = true;
}

/// "m ⁻¹": some writers put a blank in front of it.
bool RowBuilder::is_exponent(const Line& line, size_t before, size_t glyph, double gap) const {
  constexpr double widest = 0.4, small = 0.8, raised = 0.2;
  const auto lift = [&](size_t it) { return line.y(page_.glyphs[it].origin) - line.base; };
  return gap < widest * line.size && lift(glyph) > raised * line.size &&
         std::abs(lift(before)) < 0.1 * line.size &&
         page_.shown[page_.glyphs[glyph].shown].size < small * line.size;
}

/// "a_b", where the line was drawn.
bool RowBuilder::has_underscore(const Line& line, double from, double to) const {
  constexpr double widest = 0.8, shortest = 0.2, near = 0.2;
  const Matrix turn = line.turn();
  if (to - from > widest * line.size) return false;
  return std::ranges::any_of(page_.rules, [&](const ShownRule& rule) {
    const pdf::Rect box = content::bounds(turn, rule.box);
    return rule.ground.empty() && box.width() > shortest * line.size &&
           box.left > from - near * line.size && box.right < to + near * line.size &&
           box.top < line.base + 0.1 * line.size && box.top > line.base - 0.35 * line.size;
  });
}

/// Those that a word begins or ends with, as "__init__" does, take room with it.
void RowBuilder::add_underscores(std::vector<Word>& words, const Line& line,
                                 const std::vector<size_t>& last_letters) {
  constexpr double widest = 0.8, shortest = 0.2, near = 0.15, thickest = 0.12;
  const Matrix turn = line.turn();
  std::vector<pdf::Rect> drawn;
  for (const ShownRule& rule : page_.rules) {
    const pdf::Rect box = content::bounds(turn, rule.box);
    if (rule.ground.empty() && box.width() > shortest * line.size &&
        box.width() < widest * line.size && box.height() < thickest * line.size &&
        box.top < line.base + 0.1 * line.size && box.top > line.base - 0.35 * line.size)
      drawn.push_back(box);
  }
  if (drawn.empty()) return;
  const auto touch = [&](double a, double b) { return std::abs(a - b) < near * line.size; };
  for (size_t i = 0; i < words.size(); ++i) {
    Word& word = words[i];
    if (word.joined || word.bound) continue;
    double from = i > 0 ? words[i - 1].left + words[i - 1].width : -INFINITY, to = word.left;
    const double end = from;
    for (bool is_more = true; is_more;) {
      is_more = false;
      for (const pdf::Rect& box : drawn)
        if (touch(box.right, to) && box.left < to && box.left > end - near * line.size)
          to = box.left, is_more = true;
    }
    if (i > 0 && to < word.left && touch(from, to)) {
      word.bound = true;  // "a__b"
      continue;
    }
    for (bool is_more = i > 0; is_more;) {
      is_more = false;
      for (const pdf::Rect& box : drawn)
        if (touch(box.left, from) && box.right > from && box.right < to)
          from = box.right, is_more = true;
    }
    word.front = word.left - to;
    word.left = to, word.width += word.front;
    if (i == 0) continue;
    word.gap = to - from;
    if (from > end) words[i - 1].width += from - end, tails_[last_letters[i - 1]] = from - end;
  }
}

/// Texts between wide gaps in the lines around.
template <class Use>
void RowBuilder::for_each_cell_near(const Line& line, double gap, Use use) const {
  constexpr double around = 12;
  for (const Line& other : lines_) {
    if (&other == &line || (other.along - line.along).length() > 0.01 ||
        std::abs(other.base - line.base) > around * line.size)
      continue;
    double start = other.left, end = other.left;
    for (const size_t glyph : other.glyphs) {
      const double next = left_of(page_, other, glyph);
      if (next - end > gap * line.size) use(std::exchange(start, next), end);
      end = std::max(end, right_of(page_, other, glyph));
    }
    use(start, end);
  }
}

namespace {

/// "−2.5 0.0 2.5 5.0" below the marks of an axis, or the names below a row of pictures.
bool is_scale(const std::vector<Word>& words, double size) {
  constexpr size_t fewest = 4;
  constexpr std::u32string_view signs = U".-\u2212", letters = U"0123456789.-\u2212";
  if (words.size() < fewest) return false;
  const auto middle = [&](size_t i) { return words[i].left + words[i].width / 2; };
  const double step =
      (middle(words.size() - 1) - middle(0)) / static_cast<double>(words.size() - 1);
  bool has_signs = false, are_figures = true, are_apart = true;
  double farthest = 0;  // from where it would be if all were equally far apart
  for (size_t i = 0; i < words.size(); ++i) {
    has_signs |= words[i].text.find_first_of(signs) != words[i].text.npos;
    are_figures &= words[i].text.find_first_not_of(letters) == words[i].text.npos;
    are_apart &= i == 0 || words[i].gap > 0.8 * size;
    farthest = std::max(farthest, std::abs(middle(i) - middle(0) - static_cast<double>(i) * step));
  }
  return (are_figures && has_signs && farthest <= 0.4 * size) ||
         (are_apart && farthest <= 0.1 * size);
}

double end_of(const Word& word) {
  return word.left + word.width;
}

/// Where the words behind a tab end.
double right_of_part(const std::vector<Word>& words, size_t first) {
  size_t last = first;
  while (last + 1 < words.size() && !words[last + 1].tab) ++last;
  return end_of(words[last]);
}

}  // namespace

/// Letters of one width end below each other by accident: only wide gaps make columns of words.
bool RowBuilder::has_even_letters(const Line& line) const {
  const auto [narrowest, widest] =
      std::ranges::minmax(line.glyphs, {}, [&](size_t glyph) { return page_.glyphs[glyph].width; });
  return page_.glyphs[widest].width < 1.01 * page_.glyphs[narrowest].width;
}

bool RowBuilder::ends_with_others(const LineWords& all, size_t first, double right) const {
  constexpr double one_blank = 0.8, usual = 0.4;
  const Word& word = all.words[first];
  return ends_column(all.line, word.left, right,
                     all.is_even && !is_number(word) ? one_blank : usual);
}

/// What follows the number of an item, or a line of a table, keeps its place.
bool RowBuilder::is_item(const LineWords& all, size_t i) const {
  const Word &last = all.words[i - 1], &word = all.words[i];
  const bool is_behind_number = i == 1 && is_number(last);
  const bool is_numbered = is_behind_number && last.text.size() > 1 &&
                           (last.text.ends_with(U')') || last.text.ends_with(U'.'));
  return (is_numbered && word.tab && !all.goes_on) ||
         (is_behind_number && begins_below(all.line, word.left)) ||
         follows_label(all.words, i, all.line);
}

bool RowBuilder::is_cell(const LineWords& all, size_t i) const {
  const double from = end_of(all.words[i - 1]), to = all.words[i].left;
  return all.is_axis || is_divided(all.line, from, to) || holds_picture(all.line, from, to);
}

/// Behind a full stop many writers leave more room, and what follows may stand below others.
/// `first`: of the words since the last tab.
bool RowBuilder::begins_sentence(const LineWords& all, size_t first, size_t i) {
  constexpr size_t a_few = 3;
  const Word& last = all.words[i - 1];
  const bool has_capital = u_isUUppercase(static_cast<UChar32>(all.words[i].text.front())) != 0;
  return last.text.ends_with(U'.') &&
         (i - first >= a_few
              ? all.flows || has_capital
              : all.flows && all.goes_on && i - first > 1 && has_capital && !is_number(last));
}

/// A wide gap that is no tab.
bool RowBuilder::is_wide_blank(const LineWords& all, size_t first, size_t i) const {
  const Word &last = all.words[i - 1], &word = all.words[i];
  // Programs write two blanks here and there, too.
  const bool is_in_sentence = i == 1 && all.goes_on && is_number(last);
  const bool may_be_blank =
      all.flows || ((i > 1 || is_in_sentence) && word.gap < 1.5 * all.line.size);
  return word.tab && may_be_blank &&
         (begins_sentence(all, first, i) ||
          (!begins_column(all.line, word.left) &&
           (all.flows || is_in_sentence || !ends_with_others(all, i, all.line.right))));
}

/// "def f(a, b, c):" or "1134 Budapest", unless other rows have their words there.
bool RowBuilder::is_even_blank(const LineWords& all, size_t i) const {
  constexpr double one_blank = 0.8;
  const Word &last = all.words[i - 1], &word = all.words[i];
  return all.is_even && word.gap < one_blank * all.line.size && !is_number(word) &&
         (!is_number(last) || !has_numbered_rows(all.line, word.left));
}

/// The entries of a menu are all equally far apart. Those of "ls;  cd;  cat" are a sentence.
std::vector<bool> RowBuilder::find_menu_gaps(const LineWords& all) const {
  constexpr double exact = 0.02;
  std::vector<bool> found(all.words.size(), false);
  if (all.flows || paragraph_.alignment == Alignment::Justify) return found;
  for (size_t i = 1; i < all.words.size(); ++i) {
    const Word &last = all.words[i - 1], &word = all.words[i];
    found[i] = word.tab && !word.leader && !last.text.ends_with(U';') &&
               !last.text.ends_with(U',') &&
               std::ranges::count_if(all.words, [&](const Word& other) {
                 return other.tab && std::abs(other.gap - word.gap) < exact * all.line.size;
               }) > 1;
  }
  return found;
}

/// See Row. `first`: of the words behind the last tab.
bool RowBuilder::ends_cell(const LineWords& all, size_t first) const {
  const std::vector<Word>& words = all.words;
  const Line& line = all.line;
  const bool is_numbered = first == 1 && !is_number(words[1]) &&
                           (is_number(words[0]) || is_bracketed(words[0].text) ||
                            std::ranges::all_of(words[0].text, is_bullet));
  if (first == 0 || words[first].leader || is_numbered) return false;
  if (words[first - 1].leader || runs_across_page(page_, line)) return true;
  if (!ends_with_others(all, first, line.right)) return false;
  // Several numbers, below others: the first one stays when the last one goes.
  bool begins_with_others = false;
  for_each_cell_near(line, 0.4, [&](double start, double) {
    begins_with_others |= std::abs(start - words[first].left) < 0.05 * line.size;
  });
  return !begins_with_others || first + 1 == words.size();
}

/// A wide gap in a line that flows on, or one that is not so wide, is a tab only where other texts
/// begin at the same place. And amounts and numbers often end at one edge, whatever they begin
/// with.
void RowBuilder::find_columns(std::vector<Word>& words, const Line& line, bool flows,
                              bool goes_on) {
  const bool is_single = paragraph_.lines.size() == 1;
  if (is_single) sign_ = find_aligned_sign(page_, lines_, line);
  const LineWords all{.words = words,
                      .line = line,
                      .flows = flows,
                      .goes_on = goes_on,
                      .is_even = has_even_letters(line),
                      .is_axis = is_single && is_scale(words, line.size)};
  const std::vector<bool> menu_gaps = find_menu_gaps(all);
  size_t first = 0;
  for (size_t i = 1; i < words.size(); ++i) {
    Word& word = words[i];
    const Word& last = words[i - 1];
    if (line.number_follows && i + 1 == words.size()) {
      word.tab = false, word.keeps_gap = true;
      continue;
    }
    const double right = end_of(last);
    // One equation below the other.
    if (sign_ != nothing && word.letters.front().glyph == sign_) {
      word.tab = true;
      word.column_end = right;
      first = i;
      continue;
    }
    const bool stays = is_item(all, i) || is_cell(all, i), has_leader = word.leader || last.leader;
    if (stays)
      word.tab = true;
    else if (!has_leader &&
             ((!menu_gaps[i] && is_wide_blank(all, first, i)) || is_even_blank(all, i)))
      word.tab = false;
    if (!word.tab) continue;
    word.in_column = stays || has_leader || meets_others(line, word.left, right_of_part(words, i));
    // Titles may end where others do, but dots lead on from wherever that is.
    if (!has_leader && ends_with_others(all, first, right)) word.column_end = right;
    first = i;
  }
  ends_cell_.push_back(ends_cell(all, first));
}

/// Whether the next line of the paragraph begins there.
bool RowBuilder::begins_below(const Line& line, double left) const {
  const size_t number = static_cast<size_t>(&line - lines_.data());
  const auto it = std::ranges::find(paragraph_.lines, number);
  return it != paragraph_.lines.end() && it + 1 != paragraph_.lines.end() &&
         std::abs(lines_[it[1]].left - left) < 0.2 * line.size;
}

/// A label hangs out into the margin, and the text stands exactly above its next line.
bool RowBuilder::follows_label(const std::vector<Word>& words, size_t i, const Line& line) const {
  constexpr double farthest = 2, narrowest = 0.42, exact = 0.02;
  if (&line != &lines_[paragraph_.lines[0]] || paragraph_.lines.size() < 2 ||
      words[i].gap < narrowest * line.size || words[i].left - line.left < farthest * line.size ||
      std::abs(lines_[paragraph_.lines[1]].left - words[i].left) > exact * line.size)
    return false;
  return std::ranges::all_of(words.begin() + 1, words.begin() + static_cast<long>(i),
                             [&](const Word& it) { return it.gap < words[i].gap; });
}

/// A line stands between two words.
bool RowBuilder::is_divided(const Line& line, double from, double to) const {
  const Matrix turn = line.turn();
  const double slack = 0.05 * line.size;
  return std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
    if (obstacle.unseen ||
        (obstacle.kind != Obstacle::Kind::Rule && obstacle.kind != Obstacle::Kind::Edge))
      return false;
    const pdf::Rect box = content::bounds(turn, obstacle.box);
    // The colour behind a word begins and ends with it, that of a cell has room for more.
    const double exact = 0.02 * line.size;
    if (obstacle.kind == Obstacle::Kind::Edge &&
        (std::abs(box.left - to) < exact || std::abs(box.right - from) < exact))
      return false;
    return box.height() > line.size && box.left > from - slack && box.right < to + slack &&
           box.bottom < line.base + slack && box.top > line.base + 0.6 * line.size &&
           !crosses_letters(box, line);
  });
}

/// A drawing behind the text passes between two words of one line, and through those of others.
bool RowBuilder::crosses_letters(const pdf::Rect& box, const Line& line) const {
  const double slack = 0.1 * line.size, middle = (box.left + box.right) / 2;
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    const Line& other = lines_[i];
    if (&other == &line || box.bottom > other.base + slack ||
        box.top < other.base + 0.6 * line.size)
      return false;
    for (size_t k = 1; k < other.glyphs.size(); ++k) {
      const size_t first = other.glyphs[k - 1], second = other.glyphs[k];
      if (!page_.glyphs[first].is_blank() && !page_.glyphs[second].is_blank() &&
          left_of(page_, other, first) < middle && right_of(page_, other, second) > middle &&
          left_of(page_, other, second) - right_of(page_, other, first) < slack)
        return true;
    }
    return false;
  });
}

/// An icon stands between two words, and stays there.
bool RowBuilder::holds_picture(const Line& line, double from, double to) const {
  const Matrix turn = line.turn();
  constexpr double least = 0.3, highest = 3;
  const double slack = 0.1 * line.size, middle = line.base + 0.35 * line.size;
  if (to - from < least * line.size) return false;
  const auto stands_there = [&](const pdf::Rect& on_page) {
    const pdf::Rect box = content::bounds(turn, on_page);
    return box.left > from - slack && box.right < to + slack && box.bottom < middle + slack &&
           box.top > middle - slack && box.height() < highest * line.size;
  };
  // The letters of a watermark cross the words as well.
  const auto crosses_words = [&](const pdf::Rect& on_page) {
    const pdf::Rect box = content::bounds(turn, on_page);
    return box.bottom < line.base + 0.6 * line.size && box.top > line.base &&
           ((box.left < from - slack && box.right > from - line.size) ||
            (box.right > to + slack && box.left < to + line.size));
  };
  return (std::ranges::any_of(page_.drawings, stands_there) &&
          std::ranges::none_of(page_.drawings, crosses_words)) ||
         std::ranges::any_of(page_.pictures,
                             [&](const ShownPicture& it) { return stands_there(it.box()); });
}

/// Whether another text above or below begins at the same place, or ends there.
bool RowBuilder::meets_others(const Line& line, double left, double right) const {
  bool found = false;
  const double slack = 0.3 * line.size;
  for_each_cell_near(line, tab_gap, [&](double start, double end) {
    found |= std::abs(start - left) < slack || std::abs(end - right) < slack;
  });
  return found;
}

bool RowBuilder::begins_column(const Line& line, double left) const {
  bool found = false;
  for_each_cell_near(line, tab_gap, [&](double start, double) {
    found |= std::abs(start - left) < 0.1 * line.size;
  });
  return found;
}

/// "12 name" above "13 other".
bool RowBuilder::has_numbered_rows(const Line& line, double left) const {
  constexpr double farthest = 3, exact = 0.1;
  return std::ranges::any_of(lines_, [&](const Line& other) {
    const size_t blank = other.text.find(U' ');
    return &other != &line && (other.along - line.along).length() < 0.01 &&
           std::abs(other.base - line.base) < farthest * line.size && blank != other.text.npos &&
           std::ranges::all_of(other.text.substr(0, blank),
                               [](char32_t c) { return c >= U'0' && c <= U'9'; }) &&
           std::abs(left_of(page_, other, other.sources[blank + 1]) - left) < exact * line.size;
  });
}

/// More texts above and below end at the same place than begin there.
bool RowBuilder::ends_column(const Line& line, double left, double right, double gap) const {
  const double exact = 0.05 * line.size, apart = 0.3 * line.size;
  int begin = 0, end = 0;
  for_each_cell_near(line, gap, [&](double other_left, double other_right) {
    const double from = std::abs(other_left - left), to = std::abs(other_right - right);
    // All of a line that is as long as this one: "[1] 2.29" above "[1] 6.93".
    if (from > apart && std::abs(other_left - line.left) < exact) return;
    begin += from < exact && to > apart;
    end += to < exact && from > apart;
  });
  return end > begin;
}

const Line& RowBuilder::line_of(size_t character) const {
  return lines_[paragraph_.lines[text_.sources[character].line]];
}

/// Where a dictionary lets lines begin in the new text.
void RowBuilder::find_known_words(const std::vector<Change>& changes) {
  std::u32string text;
  size_t next = 0;
  for (const Change& change : changes) {
    text += text_.text.substr(next, change.start - next) + change.text;
    next = change.end;
  }
  text += text_.text.substr(next);
  if (std::ranges::any_of(text, pdf::fonts::needs_dictionary))
    known_starts_ = pdf::fonts::word_starts(text);
}

namespace {

/// "4.2" or "A.1" in front of a heading.
bool is_section(std::u32string_view word) {
  if (!word.empty() && word[0] >= U'A' && word[0] <= U'Z') word.remove_prefix(1);
  return word.find(U'.') != word.npos && word.find_first_not_of(U"0123456789.") == word.npos;
}

}  // namespace

/// Bullets come from fonts of signs.
bool RowBuilder::keeps_own_font(const std::u32string& text, size_t shown) {
  return (text.size() == 1 && (is_bullet(text[0]) || is_mark(text[0]))) ||
         letters_.says_other_letters(*page_.shown[shown].state.font) ||
         !has_letters(page_.shown[shown]) || !letters_.word(text, shown, style_);
}

/// What the old text has from `next` to `end`, in pieces that looked alike.
void RowBuilder::add_pieces(size_t next, size_t end, std::vector<Change>& all) {
  while (next < end) {
    const size_t glyph = text_.sources[next].glyph, start = next++;
    // Pictures may have names, but no letters.
    constexpr size_t longest_ligature = 4;
    if (glyph == nothing || page_.glyphs[glyph].text.size() > longest_ligature) continue;
    const size_t shown = page_.glyphs[glyph].shown;
    // The accent of a capital may be drawn by itself.
    const auto goes_on = [&](size_t i) {
      return text_.sources[i].glyph != nothing &&
             (page_.glyphs[text_.sources[i].glyph].shown == shown ||
              pdf::fonts::ComposedText::of(text_.text.substr(i - 1, 2)).letters.size() == 1);
    };
    while (next < end && goes_on(next)) ++next;
    const std::u32string text = text_.text.substr(start, next - start);
    all.push_back({.start = start,
                   .end = next,
                   .text = text,
                   .keeps_font = keeps_own_font(text, shown),
                   .is_old = true});
  }
}

/// Every word is written anew.
std::vector<Change> RowBuilder::with_old_words(std::vector<Change> changes) {
  std::vector<Change> all;
  size_t next = 0;
  for (Change& change : changes) {
    add_pieces(next, change.start, all);
    next = change.end;
    all.push_back(std::move(change));
  }
  add_pieces(next, text_.text.size(), all);
  return all;
}

void RowBuilder::open_row_for(const Change& change) {
  if (rows_.empty())
    open_row(text_.sources[std::min(change.start, text_.sources.size() - 1)].line);
  else if (replaces_first_word(change))
    open_row(text_.sources[change.start].line);
  if (change.start < text_.sources.size()) follow_divided_word(change);
}

void RowBuilder::drop_old(const Change& change) {
  for (size_t i = change.start; i < change.end; ++i) {
    const auto [glyph, line] = text_.sources[i];
    if (glyph != nothing && (dropped.empty() || dropped.back() != glyph)) dropped.push_back(glyph);
    touched_.insert(line);
    // What was divided here is gone, unless the rest of it stays.
    const bool is_end = i + 1 == change.end;
    const bool goes_on =
        is_end &&
        (change.text.empty() ? change.start > 0 && text_.sources[change.start - 1].glyph != nothing
                             : !is_blank(change.text.back()));
    if (i + 1 < text_.sources.size() && text_.sources[i + 1].line != line && !goes_on)
      drop_hyphen(line);
  }
}

void RowBuilder::remember_replaced(const Change& change) {
  replaced_ = change.start < change.end ? text_.sources[change.start].glyph : nothing;
  replaced_capitals_ = replaced_ == nothing ? std::nullopt : sizes_in_word(change.start);
  passage_ = {letter_at(change, 1. / 3), letter_at(change, 2. / 3)};
}

Style RowBuilder::style_of(const Change& change, const Anchor& anchor) {
  Style style = style_;
  if (change.keeps_font) {
    style = {.scale = style_.scale, .colour = style_.colour};
    const bool is_marker = change.start == 0 && change.end == 1 && change.end < text_.text.size();
    if (style_.bold && !(is_marker && is_bullet(change.text[0])))
      style.outline = outline_for(*style_.bold, page_.glyphs[anchor.glyph].shown);
  }
  style.is_whole = change.is_whole, style.is_old = change.is_old;
  style.is_plain_case =
      !change.is_old && letters_.lacks_some_small_capitals(change.text, anchor.shown);
  return style;
}

/// Returns whether some font has all of their letters.
bool RowBuilder::add_new(const Change& change, const Anchor& anchor) {
  Style style = style_of(change, anchor);
  const std::vector<size_t> replaced = letters_replaced_by(change);
  const std::u32string& text = change.text;
  for (size_t start = 0; start < text.size();) {
    if (is_blank(text[start])) {
      add_new_blank(text[start] == U'\n');
      ++start;
      continue;
    }
    size_t end = start;
    while (end < text.size() && !is_blank(text[end])) ++end;
    const bool blank_follows = end < text.size() && text[end] != U'\n';
    if (!has_row_) begin_row(change, start);
    style.is_inside_word = start == 0 && change.start > 0 &&
                           u_isalpha(static_cast<UChar32>(text_.text[change.start - 1])) != 0;
    if (!add_text({.text = text.substr(start, end - start),
                   .anchor = anchor,
                   .style = style,
                   .same_as = change.is_old ? change.start + start : nothing,
                   .replaced = replaced.empty() ? std::span<const size_t>()
                                                : std::span(replaced).subspan(start)},
                  blank_follows))
      return false;
    start = end;
  }
  return true;
}

std::optional<std::vector<Row>> RowBuilder::build(std::vector<Change> changes) {
  changes = around_figures(whole_passages(std::move(changes)));
  if (!style_.is_plain()) changes = with_old_words(std::move(changes));
  find_known_words(changes);
  size_t next = 0;
  for (Change& change : changes) {
    if (change.like == nothing && style_.is_plain() && !is_passage(change))
      keep_other_looks(change);
    widen_to_glyphs(change);
    for (; next < change.start; ++next) add_old(next);
    const Anchor anchor = anchor_of(change);
    if (anchor.glyph == nothing) return std::nullopt;
    change.is_whole |= replaces_squares(change, anchor);
    open_row_for(change);
    drop_old(change);
    take_place(change);
    remember_replaced(change);
    rows_.back().edited = true;
    if (!add_new(change, anchor)) return std::nullopt;
    next = change.end;
    is_changed_ = true;
    was_deletion_ = change.text.empty();
  }
  for (; next < text_.text.size(); ++next) add_old(next);
  if (!rows_.empty()) {
    if (!has_row_) add_row();
    rows_.back().ends_early = true;
  }
  for (Row& row : rows_) {
    if (!row.edited) continue;
    part_from_leaders(row);
    close_gap_behind_marker(row);
  }
  return std::move(rows_);
}

/// Another text in place of "2.   Title" or "3   Title" has no hole behind its first word.
bool RowBuilder::replaces_marker(const Row& row) const {
  if (row.words.size() < 2 || !row.words[0].is_new || !row.words[1].is_new) return false;
  const bool had_gap = row.behind_marker > 0 && row.words[1].gap == row.behind_marker;
  const bool had_number = row.words[1].tab && row.index != nothing &&
                          !old_words_[row.index].empty() && is_number(old_words_[row.index][0]);
  return (had_gap || had_number) && !is_behind_marker(row, 1) && !is_section(row.words[0].text) &&
         !is_number(row.words[0]);
}

void RowBuilder::close_gap_behind_marker(Row& row) {
  const auto close = [&](size_t shown) {
    row.words[1].gap = letters_.blank(shown, style_), row.words[1].tab = false;
  };
  if (replaces_marker(row)) close(shown_);
  if (replaces_bullet(row)) close(shown_of(row.words[0].letters.back()));
}

/// A word in its place is one with the text behind it.
bool RowBuilder::replaces_bullet(const Row& row) const {
  if (row.words.size() < 2 || !row.words[0].is_new || row.index == nothing ||
      old_words_[row.index].empty())
    return false;
  const std::u32string &old = old_words_[row.index][0].text, &text = row.words[0].text;
  return old.size() == 1 && is_bullet(old[0]) && text.size() > 1 &&
         std::ranges::all_of(text, is_letter);
}

/// Words among dots that lead over to a page number take the place of some.
void RowBuilder::part_from_leaders(Row& row) const {
  for (size_t i = 1; i < row.words.size(); ++i) {
    Word& word = row.words[i];
    if (word.is_new && word.text.find_first_not_of(leader_signs) != word.text.npos)
      word.leader = false;
    word.tab |= word.leader != row.words[i - 1].leader;
  }
  constexpr long fewest = 3;
  const auto is_dot = [](char32_t c) { return leader_signs.contains(c); };
  if (!row.ends_cell || row.index == nothing || row.words.size() < 2 ||
      std::ranges::any_of(row.words, &Word::leader) ||
      std::ranges::count_if(lines_[paragraph_.lines[row.index]].text, is_dot) <= fewest)
    return;
  // Without its dots, the number of the page stays where it is. A new title in the place of them
  // all begins where the old one did.
  if (is_number(row.words.back()))
    row.words.back().tab = true;
  else if (row.words.back().is_new)
    row.ends_cell = false;
}

/// New text stands where the old did, or where the word stood in front of which it comes in.
void RowBuilder::take_place(const Change& change) {
  const size_t at = change.start;
  if (at >= text_.sources.size() || text_.sources[at].glyph == nothing) return;
  const auto [glyph, line] = text_.sources[at];
  const bool comes_in = at == change.end;
  // Dots make room for a longer title, and stay where they are.
  if (comes_in && before_leader(at) != at) return;
  if (comes_in && (glyph == sign_ || change.text.empty() || !is_blank(change.text.back()))) return;
  remember_gap(glyph, line);
  // A sign may stand so close to what is in front that a word in its place would be one with it.
  const auto is_sign = [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) == 0; };
  const bool is_in_place_of_sign = !comes_in && is_sign(text_.text[at]);
  const double legible = is_in_place_of_sign ? thin_beside_sign : 0.17;
  const auto ends_word = [&] {
    const auto& words = rows_.back().words;
    return !words.empty() && words.back().text.size() > 1 && is_letter(words.back().text.back());
  };
  if (!comes_in && last_ == 0 && !tab_ && !touches_ && !bound_ && !rows_.empty() &&
      (is_in_place_of_sign || ends_word()) &&
      gap_ < legible * lines_[paragraph_.lines[line]].size && change.text.size() > 1 &&
      is_letter(change.text[0]) && is_letter(change.text[1]))
    gap_ = 0, left_.reset();
  if (comes_in && tab_)
    follower_ = glyph;
  else if (comes_in)
    forget_gap();
}

/// Of a row: the new one shall not stand in the row above.
bool RowBuilder::replaces_first_word(const Change& change) const {
  if (change.start == change.end || change.text.empty() || is_blank(change.text[0])) return false;
  const auto& source = text_.sources[change.start];
  return source.glyph != nothing && source.line != line_ && opens_word(change.text[0], position_);
}

/// New words begin a line: the one that goes on behind them, or one of their own.
void RowBuilder::begin_row(const Change& change, size_t start) {
  const bool goes_on = change.text.find(U'\n', start) == change.text.npos;
  const bool has_line = change.end < text_.sources.size() && text_.text[change.end] != U'\n';
  if (const size_t line = has_line ? text_.sources[change.end].line : line_;
      goes_on && line != line_)
    open_row(line).edited = true;
  else
    add_row();
}

/// One that the page did not have. Lines of an item stand below its words, not below the bullet.
void RowBuilder::add_row() {
  const Row& above = rows_.back();
  const double left =
      above.words.size() > 1 && is_behind_marker(above, 1) ? above.words[1].left : above.left;
  rows_.push_back({.left = left, .right = left, .ends_early = false, .edited = true});
  has_row_ = true;
}

Row& RowBuilder::open_row(size_t line) {
  has_row_ = true;
  Row& row = rows_.emplace_back();
  row.ends_early = false;
  row.index = line;
  const Line& old = lines_[paragraph_.lines[line]];
  row.left = old.left, row.right = old.right, row.base = old.base;
  // What ran off the page does not say how long a line may be.
  const Matrix turn = old.turn();
  if (paragraph_.lines.size() > 1 && row.right > content::bounds(turn, page_.area).right)
    row.right = std::min(row.right, paragraph_.right);
  if (!old_words_[line].empty()) row.left -= old_words_[line].front().front;
  // What hangs out of the column leaves no room there for letters.
  if (ends_with_square_stop(old) && paragraph_.lines.size() > 1 &&
      old.right < paragraph_.right + 1.1 * old.size)
    row.right = std::min(old.right, paragraph_.right), row.hangs = old.right - row.right;
  row.old_letters = old.glyphs.size();
  row.ends_cell = ends_cell_[line];
  if (const auto& words = old_words_[line]; words.size() > 1)
    if (const Row marker{.words = {words[0], words[1]}};
        is_behind_marker(marker, 1) || is_section(words[0].text))
      row.behind_marker = words[1].gap;
  row.edited = touched_.contains(line);
  line_ = line;
  opens_word_ = true;
  return row;
}

}  // namespace pdf_editor::text_edit
