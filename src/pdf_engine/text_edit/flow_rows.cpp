#include "pdf_engine/text_edit/flow.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/text_edit/layout.h"
#include "pdf_engine/text_edit/rows.h"
#include "pdf_engine/text_edit/word_division.h"

namespace pdf_editor::text_edit {

/// Nothing stands between two line breaks: others keep their distance.
bool Flow::is_empty_line(size_t i) const {
  return !setting_.is_label && rows_[i].ends_early && (i == 0 || rows_[i - 1].ends_early);
}

double Flow::width_of_carried() const {
  double width = 0;
  for (const Word& word : carried_) width += word.gap + word.width;
  return width;
}

/// All that came in went on to the next row.
bool Flow::is_as_before(const Row& row) const {
  size_t letters = 0;
  for (const Word& word : row.words) {
    if (word.is_new) return false;
    letters += word.letters.size();
  }
  return row.index != nothing && !setting_.anew && letters == row.old_letters;
}

Result<void, LayoutError> Flow::set_edited(size_t i) {
  const bool has_moved = std::exchange(rows_[i].changed, true);
  size_t gone = 0, done = 0;
  for (Part part : edited_parts(i)) {
    Row& row = rows_[i];
    // Some of its dots may have made room for what stands in front of them.
    part.first = std::max(part.first, gone + done);
    if (part.first >= part.end) continue;
    part.first -= gone, part.end -= gone;
    bool is_last = part.end == row.words.size();
    double left = start_of(row, part);
    // Short centred rows may become as wide as the others.
    if (part.first == 0 && setting_.wraps && setting_.alignment == Alignment::Center)
      left = std::min(left, setting_.left);
    double end = end_of(row, part, left);
    size_t fitting = count_fitting(row, part, end - left, has(way_.tight, i));
    constexpr size_t a_few = 3;
    if (const size_t next = part.first + fitting - 1;
        has(way_.loose, i) && is_last && !row.ends_early && fitting > a_few &&
        !are_one(row.words[next - 1], row.words[next]))
      --fitting;
    const bool outgrows = !is_last && part.first + fitting < part.end;
    // In another look, a number or a mark makes room for itself.
    if (setting_.anew && !is_last && part.end - part.first == 1)
      end = std::max(end, push_next_column(row, part, left));
    if (fitting == 0 && setting_.may_overlap) fitting = 1;
    if (fitting == 0 || is_beside_something(row, end)) return Err(LayoutError::NoRoom);
    if (outgrows) {
      if (!setting_.may_overlap) return Err(LayoutError::NoRoom);
      fitting = part.end - part.first;
      end = std::max(end, push_next_column(row, part, left));
    }
    if (part.first + fitting < part.end) {
      if (const size_t next = part.first + fitting;
          divide_word(row, part.first, next, row.words, next, end - left,
                      row.ends_early && next + 1 == row.words.size()))
        ++fitting, ++part.end;
      auto from = row.words.begin() + static_cast<long>(part.first + fitting);
      carried_.assign(std::make_move_iterator(from), std::make_move_iterator(row.words.end()));
      row.words.erase(from, row.words.end());
      part.end = row.words.size();
      if (!may_go_on_below(row, part.first, end - left) || (row.ends_early && is_cut_short(end)))
        return Err(LayoutError::NoRoom);
      const bool needs_row = row.ends_early || (has_tabs(i + 1) && !takes_carried(rows_[i + 1]));
      // Half a word would stand by itself.
      const Word& last = carried_.back();
      if (!row.ends_early && needs_row &&
          (last.goes_on || last.letters.back().character == nothing))
        return Err(LayoutError::NoRoom);
      // So would a word or two in the middle of a paragraph.
      if (!row.ends_early && needs_row && !setting_.may_overlap && setting_.wraps &&
          width_of_carried() < 0.5 * (end - left))
        return Err(LayoutError::NoRoom);
      if (needs_row) insert_row(i, part.first);
      rows_[i].ends_early = false;
    } else if (is_last) {
      pull_up(i, part.first, end - left);
      part.end = rows_[i].words.size();
    }
    if (is_as_before(rows_[i])) {
      rows_[i].changed = has_moved;
      break;
    }
    set_words(rows_[i], part, left, end);
    const size_t words = rows_[i].words.size();
    // Behind words that were moved, too; new ones there do the same when it is their turn.
    size_t next = part.end;
    while (outgrows && next < words && !rows_[i].words[next].leader && !rows_[i].words[next].is_new)
      ++next;
    drop_leader(rows_[i], next);
    const size_t left_over = rows_[i].words.size();
    if (part.first > 0) shorten_leader(rows_[i], part.first);
    gone += words - rows_[i].words.size();
    done = part.end + rows_[i].words.size() - left_over;
  }
  rows_[i].edited = false;
  return {};
}

namespace {

/// Whether the next row may go on behind this sign of a word: "Total-" and "Ion-Current", "either/"
/// and "or", "www.example.org/" and "list", "/usr/local/" and "lib".
bool may_end_behind(std::u32string_view word, size_t sign) {
  const auto are_letters = [](std::u32string_view text) {
    return std::ranges::all_of(text,
                               [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
  };
  constexpr size_t shortest = 3;
  // "co-refinement"
  const size_t before = word[sign] == U'-' ? shortest - 1 : shortest;
  if (sign < before || sign + shortest > word.size()) return false;
  const auto next = static_cast<UChar32>(word[sign + 1]);
  constexpr std::u32string_view signs_of_address = U"/._?=&",
                                signs_of_names = U"/_=@\\<>0123456789";
  if (word.contains(U"://") || word.contains(U"www."))
    return signs_of_address.contains(word[sign]) && (u_islower(next) || u_isdigit(next));
  if (word[sign] == U'/')
    return std::ranges::count(word, U'/') > 1
               ? are_letters(word.substr(sign - 1, 1)) && are_letters(word.substr(sign + 1, 1))
               : are_letters(word.substr(0, sign)) && sign + shortest < word.size() &&
                     are_letters(word.substr(sign + 1, word.size() - sign - 2));
  return word[sign] == U'-' && word.find_first_of(signs_of_names) == word.npos &&
         are_letters(word.substr(sign - before, before)) &&
         are_letters(word.substr(sign + 1, shortest - 1));
}

}  // namespace

/// "Total-Ion-Current" goes on below behind a hyphen of its own, where the line would have holes,
/// and an address behind one of its parts. Other words are divided, but not at the end of a text.
/// `at`: in `words`, the first word that has no room behind those of `row` from `first` to `end`.
bool Flow::divide_word(const Row& row, size_t first, size_t end, std::vector<Word>& words,
                       size_t at, double width, bool ends_text) const {
  if (setting_.alignment != Alignment::Justify || first == end) return false;
  double used = 0, gaps = 0;
  for (size_t i = first; i < end; ++i) {
    const double gap = i > first ? stretch_of(row.words[i]) : 0;
    used += row.words[i].width + (i > first ? row.words[i].gap - gap : 0), gaps += gap;
  }
  constexpr double wide = 1.3, too_wide = 1.5;
  gaps = std::min(gaps, static_cast<double>(end - first - 1) * blank_);
  if (used + wide * gaps > width) return false;
  Word& word = words[at];
  const double free = width - used - gaps - blank_;
  const auto place_of = [&](size_t letter) {
    return word.letters[letter].character - word.letters[0].character;
  };
  for (size_t last = word.letters.size() - 1; last-- > 0;)
    if (const size_t sign = place_of(last);
        sign < word.text.size() && may_end_behind(word.text, sign) &&
        word.letters[last].x + word.letters[last].width <= free) {
      divide(words, at, last, sign + 1);
      return true;
    }
  const long number = &row - rows_.data();
  // "non-realtime" has a hyphen already.
  if (!setting_.division || ends_text || row.words[end - 1].goes_on ||
      used + too_wide * gaps > width || has(way_.whole, static_cast<size_t>(number)) ||
      (ends_divided(number - 1) && ends_divided(number - 2)))
    return false;
  const std::vector<size_t> places = setting_.division->places_in(word.text);
  for (size_t last = word.letters.size() - 1; last-- > 0;) {
    const size_t place = place_of(last + 1);
    if (std::ranges::find(places, place) == places.end() ||
        word.letters[last].x + word.letters[last].width > free)
      continue;
    const auto hyphen = setting_.division->hyphen_behind(word.letters[last]);
    if (!hyphen || hyphen->x + hyphen->width > free) continue;
    divide(words, at, last, place);
    Word& head = words[at];
    head.letters.push_back(*hyphen);
    head.text += U'-';
    head.width = hyphen->x + hyphen->width, head.goes_on = false;
    return true;
  }
  return false;
}

/// A third hyphen below two others would be seen.
bool Flow::ends_divided(long number) const {
  return number >= 0 && is_divided_at_end(rows_[static_cast<size_t>(number)]);
}

/// Behind its letter `last`, in front of the character `place`.
void Flow::divide(std::vector<Word>& words, size_t at, size_t last, size_t place) {
  Word& word = words[at];
  const double from = word.letters[last + 1].x;
  Word rest{.text = word.text.substr(place),
            .width = word.width - from,
            .is_new = true,
            .goes_on = word.goes_on};
  rest.letters.assign(word.letters.begin() + static_cast<long>(last) + 1, word.letters.end());
  for (Letter& letter : rest.letters) letter.x -= from;
  word.letters.resize(last + 1);
  word.text.resize(place);
  word.width = word.letters[last].x + word.letters[last].width;
  word.is_new = true, word.goes_on = true;
  words.insert(words.begin() + static_cast<long>(at) + 1, std::move(rest));
}

/// A line by itself gets a second row, but not numbers, nor words between others, in a figure or
/// in a menu. `first` is the first word of its part.
bool Flow::may_go_on_below(const Row& row, size_t first, double width) const {
  if (setting_.wraps || setting_.anew || setting_.may_overlap) return true;
  constexpr double widest_entry = 10;
  if (first > 0 && first < row.words.size() && !row.words[first].in_column &&
      width < widest_entry * setting_.size)
    return false;
  if (setting_.is_formula ||
      (setting_.alignment == Alignment::Right && is_number(row.words.front())) ||
      (setting_.lines == 1 && room_.goes_on()))
    return false;
  // The only word behind "comments : " would stand below its label.
  if (carried_.size() == 1 && !row.words.empty() && row.words.back().text == U":") return false;
  constexpr double narrowest = 4;
  // "906FD62C" is a number, too, "anna53@example.org" is none.
  const auto has_letters = [](const Word& word) {
    const auto is = [&](auto kind) {
      return std::ranges::any_of(word.text,
                                 [&](char32_t c) { return kind(static_cast<UChar32>(c)) != 0; });
    };
    return is(u_isUAlphabetic) && (!is(u_isdigit) || word.text.contains(U'@'));
  };
  // Where nothing drawn tells of a narrow cell, a few narrow rows are no text that anyone wants.
  constexpr double narrowest_by_itself = 8;
  const bool is_in_cell = room_.margin_in_frame(row.left) < INFINITY;
  if (setting_.lines == 1 && !is_in_cell && width < narrowest_by_itself * setting_.size)
    return false;
  return width >= narrowest * setting_.size && std::ranges::any_of(carried_, has_letters) &&
         !room_.is_followed(row.base, row.right);
}

/// The last line of a text may have a tab, with room in front of it: "years.     file.txt".
bool Flow::takes_carried(const Row& row) const {
  if (!setting_.wraps || setting_.anew || row.words.empty() || is_behind_marker(row, 1))
    return false;
  const auto tab = std::ranges::find_if(row.words, &Word::tab);
  if (tab == row.words.end() || tab == row.words.begin() || tab->leader || tab->column_end)
    return false;
  double width = width_of_carried();
  for (auto word = row.words.begin(); word != tab; ++word) width += word->width + word->gap;
  return row.left + width + setting_.size < tab->left;
}

/// `first` is the first of the words that had no room.
void Flow::insert_row(size_t above, size_t first) {
  Row row{.ends_early = rows_[above].ends_early, .edited = true};
  const Row& like = rows_[above + 1 < rows_.size() ? above + 1 : above];
  if (&like != &rows_[above])
    first = 0;
  else if (first == 0 && like.words.size() > 1 && is_behind_marker(like, 1))
    first = 1;
  const bool is_item = first == 1 && is_behind_marker(like, 1);
  row.left = row.right = setting_.rest_left.value_or(setting_.anew && !is_item ? setting_.left
                                                     : first > 0 ? like.words[first].left
                                                                 : like.left);
  // It has the same room on both sides.
  if (((setting_.alignment == Alignment::Center && !setting_.wraps) ||
       setting_.alignment == Alignment::Right) &&
      !setting_.anew)
    row.left = rows_[above].left, row.right = rows_[above].right;
  rows_.insert(rows_.begin() + static_cast<long>(above) + 1, std::move(row));
}

void Flow::take_carried(Row& row) {
  adapt_gaps(carried_, row.words, row.ends_early);
  if (!row.words.empty()) {
    double& gap = row.words.front().gap;
    gap = usual_gap(row, row.words.front(), carried_.back(), &carried_.back());
    // That of a full line is too wide for two words on the last one.
    constexpr double wide = 1.3;
    if (setting_.alignment == Alignment::Justify && row.ends_early && row.words.size() == 1 &&
        blank_ > 0 && gap > wide * blank_)
      gap = blank_;
    // Words on a ground of their own are farther apart than others.
    std::vector<double> others;
    for (size_t i = 1; i < carried_.size(); ++i)
      if (const Word& word = carried_[i];
          !word.tab && !word.joined && !word.bound && word.gap > thin_gap * setting_.size)
        others.push_back(word.gap);
    if (const double usual = median(others, gap);
        setting_.alignment == Alignment::Left && gap > wide * usual)
      gap = usual;
    join_word(carried_.back(), row);
  }
  for (Word& word : carried_) word.is_new = true;  // on this row
  row.words.insert(row.words.begin(), std::make_move_iterator(carried_.begin()),
                   std::make_move_iterator(carried_.end()));
  carried_.clear();
  row.edited = true;
}

/// Full lines have gaps of their own: words from another one take those of the words beside them.
void Flow::adapt_gaps(std::vector<Word>& words, const std::vector<Word>& others,
                      bool is_last) const {
  if (setting_.alignment != Alignment::Justify) return;
  // Those inside of formulas stay as they are.
  const auto counts = [&](const std::vector<Word>& all, size_t i) {
    const Word& word = all[i];
    const bool are_words = word.text.size() > 1 && all[i - 1].text.size() > 1;
    return !word.tab && !word.joined && !word.bound &&
           (are_words || word.gap > thin_gap * setting_.size);
  };
  const auto usual = [&](const std::vector<Word>& all) {
    std::vector<double> gaps;
    for (size_t i = 1; i < all.size(); ++i)
      if (counts(all, i)) gaps.push_back(all[i].gap);
    return median(gaps, 0);
  };
  const double own = usual(words);
  double wanted = usual(others);
  constexpr double wide = 1.3;
  if (wanted <= 0 && is_last && own > wide * blank_) wanted = blank_;
  if (own <= 0 || wanted <= 0) return;
  for (size_t i = 1; i < words.size(); ++i)
    if (counts(words, i)) words[i].gap *= wanted / own;
}

/// A hole that is no wider than those of other lines, or that the gaps can fill, moves nothing.
bool Flow::fills_like_others(const Row& row, size_t first, double width) const {
  if (setting_.anew || row.index == nothing || first + 1 >= row.words.size()) return false;
  // Between East Asian letters, white is seen at once.
  constexpr double between_letters = 0.12, widest_gap = 0.45, of_blank = 1.5;
  const double widest_of_words = blank_ > 0
                                     ? std::min(widest_gap * setting_.size, of_blank * blank_)
                                     : widest_gap * setting_.size;
  double words = row.words[first].width, gaps = 0, widest = 0;
  for (size_t i = first + 1; i < row.words.size(); ++i) {
    const Word& word = row.words[i];
    words += word.width + word.gap - stretch_of(word), gaps += stretch_of(word);
    if (is_square(word))
      widest += between_letters * setting_.size;
    else if (!word.joined)
      widest += widest_of_words;
  }
  const double hole = width - words - gaps;
  if (setting_.alignment == Alignment::Left) return hole <= widest_hole_;
  // Gaps that were wide already, and are less so now, may stay.
  return setting_.alignment == Alignment::Justify && (hole <= 0 || gaps + hole <= widest);
}

/// How much wider the gaps of a full line are than a blank, if they are as wide as holes.
double Flow::stretch_in(const Row& row, size_t first) const {
  constexpr double hole = 0.8, wide_blank = 0.33;
  if (setting_.alignment != Alignment::Justify || setting_.anew || blank_ <= 0) return 1;
  std::vector<double> gaps;
  for (size_t i = first + 1; i < row.words.size(); ++i) {
    const Word& word = row.words[i];
    if (word.tab || is_square(word) || word.bound || word.keeps_gap) return 1;
    if (!word.joined) gaps.push_back(word.gap);
  }
  const double usual = median(gaps, 0);
  return std::max(
      1., usual / (usual > hole * setting_.size ? std::max(blank_, wide_blank * setting_.size)
                                                : blank_));
}

/// Words of the next row that fit into the hole that shorter words have left.
void Flow::pull_up(size_t i, size_t first, double width) {
  const bool flows = setting_.wraps || setting_.anew;
  // Nothing may be left of the rows below: then this one is the last.
  while (i + 1 < rows_.size() && !rows_[i].ends_early && rows_[i + 1].words.empty()) {
    rows_[i].ends_early = rows_[i + 1].ends_early;
    rows_.erase(rows_.begin() + static_cast<long>(i) + 1);
  }
  if (!flows || !way_.pulls || fills_like_others(rows_[i], first, width)) return;
  while (i + 1 < rows_.size() && i + 1 < way_.still_row && !rows_[i].ends_early &&
         !has_cells(i + 1) && !has_cells(i)) {
    Row &row = rows_[i], &next = rows_[i + 1];
    if (next.words.empty()) {
      row.ends_early = next.ends_early;
      rows_.erase(rows_.begin() + static_cast<long>(i) + 1);
      continue;
    }
    const double stretched = stretch_in(row, first);
    double used = 0;
    for (size_t k = first; k < row.words.size(); ++k)
      used += row.words[k].width + (k == first ? 0 : row.words[k].gap / stretched);
    double gap = usual_gap(row, next.words.front(), next.words.front(),
                           row.words.empty() ? nullptr : &row.words.back());
    // All words behind its bullet have gone.
    const bool is_first =
        row.words.size() == 1 && row.behind_marker > 0 && is_behind_marker(row, 1);
    if (is_first) gap = row.behind_marker;
    double needed = next.words.front().width;
    for (size_t k = 1; k < next.words.size() && are_one(next.words[k - 1], next.words[k]); ++k)
      needed += next.words[k].gap + next.words[k].width;
    if (next.words.front().bound) gap = next.words.front().gap;
    // Its gap is one like the others, which all become narrower together.
    if (used + (is_first ? gap : gap / stretched) + needed > width - 0.2 * setting_.size &&
        !divide_word(row, first, row.words.size(), next.words, 0, width,
                     next.ends_early && next.words.size() == 1))
      return;
    Word word = std::move(next.words.front());
    next.words.erase(next.words.begin());
    next.edited = true;
    word.gap = gap, word.keeps_gap = is_first;
    word.is_new = true;  // on this row
    Row rest;
    rest.words.push_back(std::move(word));
    if (!row.words.empty()) join_word(row.words.back(), rest);
    if (!rest.words.empty()) row.words.push_back(std::move(rest.words.front()));
  }
}

namespace {

/// Nobody can tell whether the hyphen of "INNO-" and "VATIVE" belongs there, as that of "HOME-MADE"
/// does.
bool has_doubtful_hyphen(std::u32string_view first, std::u32string_view second) {
  const auto is_capital = [](char32_t c) { return u_isUUppercase(static_cast<UChar32>(c)) != 0; };
  if (first.ends_with(U'-') && !second.empty() && ends_name(first, second[0])) return true;
  // "&column-" and "Unit=" are one name in a program.
  if (first.ends_with(U'-') && !second.empty() && is_capital(second[0]) &&
      second.find_first_of(U"=(_") != second.npos)
    return true;
  return first.size() > 2 && first.back() == U'-' && is_capital(first[first.size() - 2]) &&
         is_capital(first[first.size() - 3]) && second.size() > 1 && is_capital(second[0]) &&
         is_capital(second[1]);
}

}  // namespace

/// A word that was divided at the end of a row is whole again inside one.
void Flow::join_word(Word& first, Row& row) {
  Word& second = row.words.front();
  if (first.letters.size() < 2 && !first.goes_on) return;
  const Letter& hyphen = first.letters.back();
  if (!first.goes_on) {
    if (hyphen.character != nothing || (hyphen.fresh && hyphen.fresh->character != U'-')) return;
    if (hyphen.glyph != nothing) dropped.push_back(hyphen.glyph);
    first.width -= first.letters.back().width;
    first.letters.pop_back();
    first.text.pop_back();
    // An arrow has two halves.
    if (const Letter& other = first.letters.back();
        first.letters.size() > 1 && other.character == nothing && other.glyph != nothing) {
      dropped.push_back(other.glyph);
      first.letters.pop_back();
      first.text.pop_back();
      first.width = first.letters.back().x + first.letters.back().width;
    }
  }
  has_doubt_ |= first.goes_on && has_doubtful_hyphen(first.text, second.text);
  first.goes_on = second.goes_on;
  for (Letter& letter : second.letters) {
    letter.x += first.width;
    first.letters.push_back(std::move(letter));
  }
  first.width += second.width;
  first.text += second.text;
  first.is_new = true;
  const Word joined = std::move(second);
  row.words.erase(row.words.begin());
  if (!row.words.empty() && row.words.front().gap == 0)
    row.words.front().gap = usual_gap(row, row.words.front(), joined);
}

/// Takes out the dots that a longer text has reached.
void Flow::drop_leader(Row& row, size_t next) {
  auto word = row.words.begin() + static_cast<long>(next);
  if (next == 0 || word == row.words.end() || !word->leader) return;
  constexpr double exact = 0.01;
  const double end = std::prev(word)->left + std::prev(word)->width +
                     std::clamp(word->gap, 0., 0.2 * setting_.size);
  while (word != row.words.end() && word->leader && word->left < end) {
    auto& letters = word->letters;
    auto kept = std::ranges::find_if(
        letters, [&](const Letter& letter) { return word->left + letter.x > end - exact; });
    for (auto letter = letters.begin(); letter != kept; ++letter)
      if (letter->glyph != nothing) dropped.push_back(letter->glyph);
    letters.erase(letters.begin(), kept);
    if (!letters.empty()) return;
    const bool tab = word->tab;
    word = row.words.erase(word);
    if (word != row.words.end()) word->tab |= tab;
  }
}

/// The same for a longer number behind them.
void Flow::shorten_leader(Row& row, size_t next) {
  if (next >= row.words.size()) return;  // it was deleted
  constexpr double exact = 0.01;
  const double start =
      row.words[next].left - std::clamp(row.words[next].gap, 0., 0.2 * setting_.size);
  while (next > 0 && row.words[next - 1].leader) {
    Word& word = row.words[next - 1];
    while (!word.letters.empty() &&
           word.left + word.letters.back().x + word.letters.back().width > start + exact) {
      if (const size_t glyph = word.letters.back().glyph; glyph != nothing)
        dropped.push_back(glyph);
      word.letters.pop_back();
    }
    if (!word.letters.empty()) return;
    row.words.erase(row.words.begin() + static_cast<long>(--next));
  }
}

/// New rows of a paragraph have all of its width, or are none.
bool Flow::is_beside_something(const Row& row, double end) const {
  // A title does not go on in what is left beside the next text.
  constexpr double half = 0.5;
  const bool is_alone = !setting_.wraps && !setting_.anew && !setting_.may_overlap &&
                        setting_.alignment == Alignment::Left && rows_.front().index != nothing;
  if (row.index == nothing && is_alone &&
      end - row.left < half * (rows_.front().right - rows_.front().left))
    return true;
  return row.index == nothing && is_cut_short(end);
}

bool Flow::is_cut_short(double end) const {
  return setting_.wraps && !setting_.anew && !setting_.may_overlap &&
         setting_.alignment != Alignment::Right && end < setting_.right - 2 * setting_.size;
}

}  // namespace pdf_editor::text_edit
