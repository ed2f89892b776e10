#include "pdf_engine/text_edit/flow.h"

#include <algorithm>
#include <ranges>

#include "pdf_engine/text_edit/layout.h"
#include "pdf_engine/text_edit/rows.h"

namespace pdf_editor::text_edit {

Flow::Flow(std::vector<Row>& rows, const Setting& setting, const Room& room, Way way)
    : rows_(rows), setting_(setting), room_(room), way_(way), blank_(setting.blank) {
  remember_bases();
  find_widest_gaps();
  find_gap_of_scripts();
  // "b) Do it": the text of an item begins where that of the others does.
  for (Row& row : rows)
    if (row.index != nothing && row.words.size() > 1 && !row.words[1].is_new &&
        is_behind_marker(row, 1))
      row.words[1].keeps_gap = true;
  find_usual_gaps();
  if (way.still_front)
    for (Row& row : rows)
      for (size_t i = 1; i < row.words.size() && row.edited && !row.words[i].is_new; ++i)
        if (!row.words[0].is_new) row.words[i].keeps_gap = true;
}

bool Flow::has(const Rows& rows, size_t row) {
  return row < rows.size() && rows[row];
}

/// How far the gaps of full rows are from those that nothing stretched.
double Flow::unevenness() const {
  double sum = 0;
  for (const Row& row : rows_) {
    if (row.ends_early || !row.changed) continue;
    // As bad as gaps that are wider by 0.4 of a blank, and worse below another one.
    constexpr double of_hyphen = 0.16, of_second = 0.32;
    const long number = &row - rows_.data();
    if (ends_divided(number)) sum += ends_divided(number - 1) ? of_second : of_hyphen;
    double gaps = 0, between_letters = 0;
    size_t count = 0, letters = 0;
    for (size_t i = 1; i < row.words.size(); ++i) {
      const Word &word = row.words[i], &before = row.words[i - 1];
      const double gap = word.left - before.left - before.width;
      if (has_blank(word)) gaps += gap, ++count;
      if (is_square(word)) between_letters += gap - word.gap, ++letters;
    }
    constexpr double of_narrow = 2.5;
    // A ragged one was too loose to fill.
    const double end = row.words.back().left + row.words.back().width;
    gaps += std::max(setting_.right - end, 0.);
    // East Asian letters fill their line, whatever a few blanks do.
    if (letters > count) {
      const double off = (between_letters + std::max(setting_.right - end, 0.)) /
                         (static_cast<double>(letters) * blank_);
      sum += off * off;
      continue;
    }
    if (count == 0 && gaps <= blank_) continue;
    count = std::max<size_t>(count, 1);
    const double off = gaps / (static_cast<double>(count) * blank_) - 1;
    sum += off > 0 ? off * off : of_narrow * of_narrow * off * off;
  }
  return sum;
}

Result<void, LayoutError> Flow::run() {
  for (size_t i = 0; i < rows_.size(); ++i) {
    if (!carried_.empty()) take_carried(rows_[i]);
    if (rows_[i].words.empty() && rows_.size() > 1 && !is_empty_line(i)) {
      if (i > 0 && rows_[i].ends_early) rows_[i - 1].ends_early = true;
      rows_.erase(rows_.begin() + static_cast<long>(i--));
      continue;
    }
    place(i);
    if (has(way_.loose, i) && !rows_[i].ends_early && !has_tabs(i)) rows_[i].edited = true;
    if (rows_[i].words.empty())
      rows_[i].edited = false, rows_[i].changed = true;
    else if (rows_[i].edited)
      TRY(set_edited(i));
  }
  const auto is_bad = [&](size_t i) {
    return has_touching_words(rows_[i]) || ends_like_last(i) ||
           (way_.still_front && has_uneven_gaps(rows_[i]));
  };
  if (has_doubt_ || !has_room_below() || covers_others() || leaves_others_behind() ||
      std::ranges::any_of(std::views::iota(size_t{0}, rows_.size()), is_bad))
    return Err(LayoutError::NoRoom);
  return {};
}

void Flow::remember_bases() {
  for (const Row& row : rows_)
    if (row.index != nothing) old_bases_.resize(std::max(old_bases_.size(), row.index + 1));
  for (const Row& row : rows_)
    if (row.index != nothing) old_bases_[row.index] = row.base;
  // These lines may have gone.
  if (!old_bases_.empty()) {
    old_bases_.resize(std::max(old_bases_.size(), setting_.lines));
    old_bases_.back() = setting_.bottom;
    old_bases_[0] = setting_.top;
  }
}

void Flow::find_widest_gaps() {
  for (size_t i = 0; i + 1 < rows_.size(); ++i)
    if (const Row& row = rows_[i]; !row.ends_early && row.index != nothing) {
      widest_hole_ = std::max(widest_hole_, setting_.right - row.right);
      if (setting_.alignment == Alignment::Justify && row.words.size() > 2)
        stretched_ = std::max(stretched_, usual_gap_in(row, true));
      for (size_t k = 1; k < row.words.size(); ++k)
        if (const Word& word = row.words[k];
            !word.tab && !word.is_new && (k > 1 || !is_number(row.words[0])))
          widest_gap_ = std::max(widest_gap_, word.gap);
    }
}

/// As long as no word has left its row.
void Flow::find_gap_of_scripts() {
  std::vector<double> gaps;
  for (const Row& row : rows_)
    for (size_t i = 1; i < row.words.size(); ++i)
      if (row.words[i].joined && meet_two_scripts(row.words[i - 1], row.words[i]))
        gaps.push_back(row.words[i].gap);
  gap_of_scripts_ = median(gaps, 0);
}

/// The last line of a text tells it better than its font.
void Flow::find_usual_gaps() {
  constexpr size_t fewest = 3;
  constexpr double narrowest = 0.5, widest = 1.5;
  for (Row& row : rows_) {
    std::vector<double> gaps;
    for (size_t k = 1; k < row.words.size(); ++k)
      if (const Word& word = row.words[k]; !word.is_new && has_blank(word))
        gaps.push_back(word.gap);
    if (gaps.size() < fewest) continue;
    const double gap = median(gaps, 0);
    // The thin white inside of formulas stays as it is.
    constexpr double thin = 0.7;
    for (size_t k = 1; k < row.words.size(); ++k)
      if (Word& word = row.words[k];
          !word.is_new && !word.joined && !has_blank(word) && word.gap < thin * gap)
        word.keeps_gap = true;
    tightest_ = std::min(tightest_, gap);
    if (row.ends_early && gap > narrowest * blank_ && gap < widest * blank_) blank_ = gap;
  }
}

/// In front of the word.
bool Flow::has_blank(const Word& word) const {
  return !word.tab && !word.joined && !word.bound && word.gap > thin_gap * setting_.size;
}

/// Each row keeps its distance to the one above it; new ones get the usual one.
void Flow::place(size_t i) {
  Row& row = rows_[i];
  double base = rows_[i].base;
  if (i == 0) {
    if (!old_bases_.empty()) base = old_bases_[0];
  } else {
    const Row& above = rows_[i - 1];
    bool neighbours =
        row.index != nothing && above.index != nothing && row.index == above.index + 1;
    double old_step = neighbours ? old_bases_[above.index] - old_bases_[row.index] : 0;
    if (above.index == 0) old_step -= setting_.raised;
    // Smaller letters do not bring the rows of a table closer together.
    bool keeps_step =
        neighbours &&
        (!setting_.anew || ((has_tabs(i) || has_tabs(i - 1)) && old_step > setting_.leading));
    base = above.base - (keeps_step ? old_step : setting_.leading);
  }
  if (std::abs(base - row.base) > 1e-6 || row.index == nothing) row.changed = true;
  row.base = base;
}

/// Most words of a full line are so close together that nobody can tell them apart, but were not.
bool Flow::has_touching_words(const Row& row) const {
  constexpr double closest = 0.16, usual = 0.2, half = 0.6;
  if (setting_.alignment != Alignment::Justify || setting_.anew || !row.changed) return false;
  size_t touching = 0, gaps = 0;
  for (size_t i = 1; i < row.words.size(); ++i) {
    const Word &word = row.words[i], &before = row.words[i - 1];
    if (word.tab || word.joined || word.bound || word.gap < usual * setting_.size) continue;
    ++gaps;
    touching +=
        word.left - before.left - before.width < std::min(closest * setting_.size, half * word.gap);
  }
  return 2 * touching > gaps;
}

/// Those behind the new words differ from those in front of them, as anybody would see.
bool Flow::has_uneven_gaps(const Row& row) const {
  constexpr double narrow = 0.65, wide = 1.6;
  if (!row.changed || row.words.empty()) return false;
  std::vector<double> gaps;
  for (size_t i = 1; i < row.words.size(); ++i)
    if (const Word &word = row.words[i], &before = row.words[i - 1]; has_blank(word))
      gaps.push_back(word.left - before.left - before.width);
  const double usual = median(gaps, blank_);
  const double end = row.words.back().left + row.words.back().width;
  return std::ranges::any_of(gaps,
                             [&](double it) { return it < narrow * usual || it > wide * usual; }) ||
         (!row.ends_early && end < setting_.right - wide * blank_);
}

/// A full line became so short that the text seems to end there.
bool Flow::ends_like_last(size_t i) const {
  const Row& row = rows_[i];
  constexpr double most = 0.25;
  if (setting_.alignment != Alignment::Justify || !setting_.wraps || setting_.anew ||
      setting_.may_overlap || setting_.moves || !row.changed || row.ends_early ||
      row.words.empty() || i + 1 == rows_.size() || rows_[i + 1].words.empty() ||
      row.right < setting_.right - setting_.size)
    return false;
  const double hole = setting_.right - row.words.back().left - row.words.back().width;
  return hole > most * (setting_.right - row.left) &&
         hole > rows_[i + 1].words.front().width + blank_;
}

bool Flow::flows_in_column() const {
  return setting_.wraps && setting_.has_edge && !setting_.anew &&
         (setting_.alignment == Alignment::Left || setting_.alignment == Alignment::Justify);
}

/// What lies below the paragraph stays where it is. A text that is dragged away leaves that
/// alone.
bool Flow::has_room_below() const {
  if (rows_.empty() || old_bases_.empty()) return true;
  const auto lowest = std::ranges::find_if(rows_.rbegin(), rows_.rend(),
                                           [](const Row& row) { return !row.words.empty(); });
  if (lowest == rows_.rend()) return true;
  double last = lowest->base, old = old_bases_.back();
  if (last > old - 0.1 * setting_.size || setting_.may_overlap || setting_.moves) return true;
  // The second row of a line has all of its width, or is none.
  const bool takes_full_width =
      !setting_.wraps && !setting_.anew && setting_.alignment == Alignment::Center;
  double left = INFINITY, right = -INFINITY;
  for (const Row& row : rows_) {
    const bool is_new = row.base <= old - 0.1 * setting_.size;
    if (row.words.empty() || !(is_new || takes_full_width)) continue;
    left = std::min(left, row.words.front().left);
    right = std::max(right, row.words.back().left + row.words.back().width);
  }
  // A header would look like the first line of the text below it. The parts of one have one line.
  if (setting_.lines == 1 && !setting_.anew &&
      (room_.is_header_above(left, last, setting_.leading) || room_.is_part_of_header()))
    return false;
  // The white between two paragraphs is all that parts them.
  const double left_edge = setting_.rest_left.value_or(rows_.front().left);
  if (!setting_.anew && room_.runs_into_next(left_edge, last, setting_.leading) &&
      !room_.runs_into_next(left_edge, old, setting_.leading))
    return false;
  // Where nothing else helps, a short last line parts them, too.
  constexpr double half_full = 0.7;
  const double end = lowest->words.back().left + lowest->words.back().width;
  const bool ends_short =
      setting_.wraps && end < left_edge + half_full * (setting_.right - left_edge);
  if (!setting_.anew &&
      room_.takes_white(left, right, old, last, setting_.leading, way_.close && ends_short))
    return false;
  // Nearly as far from what follows as the lines are from each other: their boxes are 0.9 high.
  constexpr double close = 0.95, height = 0.9, closest = 0.33;
  double below = std::max(close * setting_.leading - height * setting_.size, 0.);
  if (way_.close) below = std::min(below, closest * setting_.size);
  // A second row in a box stays off its edge.
  constexpr double letters_below = 0.4;
  if (setting_.alignment == Alignment::Center && rows_.size() > setting_.lines)
    below = std::max(below, letters_below * setting_.size);
  // Lines that stand by themselves, as those of a program, go on beside no other.
  const double farthest = setting_.wraps || setting_.anew ? 2.5 : 12;
  const double before = room_.gap_before(last, left, farthest);
  // The rest of a remark would stand behind the next statement of a program.
  if (setting_.is_program && !setting_.wraps && !setting_.anew && std::isfinite(before))
    return false;
  // However short it is, a line of prose has its column for itself.
  if (flows_in_column() && room_.has_text_below(left_edge, setting_.right, old, last - below))
    return false;
  return room_.is_free(left, right, last - below, old - 0.25 * setting_.size) &&
         before >= room_.gap_before(old, left, farthest) - 0.2 * setting_.size;
}

/// Whatever was thought of above: new letters must not lie over something else.
bool Flow::covers_others() const {
  if (setting_.may_overlap || setting_.moves) return false;
  return std::ranges::any_of(rows_, [&](const Row& row) {
    const bool has_moved =
        row.index == nothing || row.base < old_bases_[row.index] - 0.1 * setting_.size;
    if (has_moved && !setting_.anew && !row.words.empty() &&
        room_.is_beside_text(row.words.back().left + row.words.back().width, row.base))
      return true;
    if (row.index == nothing && !setting_.anew && !setting_.wraps && !row.words.empty() &&
        room_.is_labelled(row.base, row.words.front().left))
      return true;
    if (row.changed && !setting_.anew && room_.breaks_bracket(row)) return true;
    if (setting_.anew && grows_into_words(row)) return true;
    return row.changed && std::ranges::any_of(row.words, [&](const Word& word) {
             const double right = word.left + word.width;
             return !word.leader && !is_where_it_was(word, row) &&
                    (room_.is_taken(word.left, right, row.base, word.text) ||
                     room_.is_outside(word.left, right, row.base));
           });
  });
}

/// It touches what it touched before.
bool Flow::is_where_it_was(const Word& word, const Row& row) const {
  constexpr double exact = 0.01;
  return row.index != nothing && std::abs(row.base - old_bases_[row.index]) < exact &&
         std::ranges::all_of(word.letters, [&](const Letter& it) {
           return it.glyph != nothing && !it.fresh &&
                  std::abs(word.left + it.x - room_.left_of(it.glyph)) < exact * setting_.size;
         });
}

/// In a wider look it would be one word with that of another text beside it.
bool Flow::grows_into_words(const Row& row) const {
  constexpr double legible = 0.17, of_blank = 0.8;
  if (row.words.empty()) return false;
  const Word &first = row.words.front(), &last = row.words.back();
  // A new row would be one with what stands beside it.
  if (row.index == nothing) {
    const double end = last.left + last.width;
    return room_.has_words(end, end + of_blank * setting_.size, row.base);
  }
  const size_t begin = first.letters.front().anchor, end = last.letters.back().anchor;
  if (begin == nothing || end == nothing || first.leader || last.leader) return false;
  const double left = first.left, right = last.left + last.width, gap = legible * setting_.size;
  return (left < room_.left_of(begin) && room_.has_words(left - gap, left, row.base)) ||
         (right > room_.right_of(end) && room_.has_words(right, right + gap, row.base));
}

/// Parts of a formula stay where they are when the letters beside them move.
bool Flow::leaves_others_behind() const {
  if (setting_.may_overlap || setting_.moves) return false;
  constexpr double slack = 0.05;
  return std::ranges::any_of(rows_, [&](const Row& row) {
    // The rows of a table have something in front of them.
    if (!setting_.anew && row.index != nothing && !row.words.empty() &&
        row.base < old_bases_[row.index] - slack * setting_.size &&
        room_.is_preceded(old_bases_[row.index], row.words.front().left))
      return true;
    // The rest of a formula would stand behind a hole.
    constexpr double hole = 0.3;
    if (row.changed && row.index != nothing && !row.words.empty() &&
        row.right - row.words.back().left - row.words.back().width > hole * setting_.size &&
        room_.touches_next(row.right, old_bases_[row.index]))
      return true;
    // So would an icon among the words.
    if (row.changed && !setting_.anew && row.index != nothing)
      for (size_t i = 0; i < row.words.size(); ++i)
        if (const bool is_last = i + 1 == row.words.size();
            is_last || (setting_.wraps && row.words[i + 1].tab))
          if (room_.leaves_icon(row.words[i].left + row.words[i].width,
                                is_last ? INFINITY : row.words[i + 1].left, old_bases_[row.index]))
            return true;
    if (row.changed && row.index != nothing) {
      double left = INFINITY, right = -INFINITY;  // of what has moved, where it was
      for (const Word& word : row.words)
        for (const Letter& letter : word.letters)
          if (letter.glyph != nothing)
            if (const double was = room_.left_of(letter.glyph);
                std::abs(word.left + letter.x - was) > slack * setting_.size)
              left = std::min(left, was), right = std::max(right, was + letter.width);
      // And of new words beside it, where the old ones were.
      if (left < right && row.words.front().is_new) left = std::min(left, row.left);
      if (left < right && row.words.back().is_new) right = std::max(right, row.right);
      if (room_.parts_formula(left, right, old_bases_[row.index])) return true;
    }
    return row.changed && std::ranges::any_of(row.words, [&](const Word& word) {
             const auto letter = std::ranges::find_if(
                 word.letters, [](const Letter& it) { return it.glyph != nothing; });
             if (letter == word.letters.end()) return false;
             if (std::abs(row.base + letter->lift - room_.base_of(letter->glyph)) >
                     0.5 * setting_.size &&
                 room_.has_neighbours(letter->glyph))
               return true;
             const double by = word.left + letter->x - room_.left_of(letter->glyph);
             return (std::abs(by) > slack * setting_.size ||
                     (row.index != nothing && row.base != old_bases_[row.index])) &&
                    std::ranges::any_of(word.letters, [&](const Letter& it) {
                      return it.glyph != nothing && room_.holds(it.glyph);
                    });
           });
  });
}

}  // namespace pdf_editor::text_edit
