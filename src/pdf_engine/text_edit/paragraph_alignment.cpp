#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <ranges>

#include "pdf_engine/text_edit/paragraph_finder.h"

namespace pdf_editor::text_edit {

/// What two or more lines that follow each other have in common: where they begin, their middle or
/// where they end.
class ParagraphFinder::CommonEdge {
 public:
  CommonEdge(const ParagraphFinder& finder, const Paragraph& paragraph, double size)
      : finder_(finder),
        lines_(finder.lines_),
        numbers_(paragraph.lines),
        count_(numbers_.size()),
        size_(size),
        first_(lines_[numbers_[0]]),
        second_(lines_[numbers_[1]]),
        apart_(std::abs(first_.left - second_.left)) {}
  Alignment alignment() const;

 private:
  using Edge = double (*)(const Line&);
  static double left(const Line& line) { return line.left; }
  static double right(const Line& line) { return line.right; }
  static double centre(const Line& line) { return (line.left + line.right) / 2; }

  /// The first line may be indented.
  bool agree_below_first(Edge edge) const;
  bool agree(Edge edge) const;
  bool all(auto is_wanted) const { return std::ranges::all_of(numbers_, is_wanted); }
  double off_centre() const { return std::abs(centre(first_) - centre(second_)); }

  bool must_begin_alike() const;
  bool are_typed_rows() const;
  bool stand_at_right() const;
  bool stand_in_middle() const;
  bool have_middle_by_accident() const;
  bool are_among_names() const;
  bool have_one_middle() const;
  bool are_centred_nearly_at_left() const;
  bool is_as_typed(const Line& line) const;
  bool end_exactly() const;
  bool is_one_indented() const;
  bool are_full_lines() const;

  const ParagraphFinder& finder_;
  const std::vector<Line>& lines_;
  const std::vector<size_t>& numbers_;
  const size_t count_;
  const double size_;
  const Line &first_, &second_;
  const double apart_;  // where the first two begin
  static constexpr double long_line = 15;
};

Alignment ParagraphFinder::alignment_of(const Paragraph& paragraph, double size) const {
  return CommonEdge(*this, paragraph, size).alignment();
}

Alignment ParagraphFinder::CommonEdge::alignment() const {
  if (must_begin_alike()) return Alignment::Left;
  const bool is_accident = have_middle_by_accident();
  if (have_one_middle() && !is_accident) return Alignment::Center;
  const bool are_at_right = end_exactly();
  // So have two amounts with their names, which begin nearly at one place.
  if (count_ == 2 && are_at_right && apart_ > 0.1 * size_) return Alignment::Right;
  if (count_ > 2 ? agree_below_first(left) : agree(left)) return Alignment::Left;
  if (count_ > 2 && are_at_right) return Alignment::Right;
  if (is_one_indented()) return Alignment::Left;
  if (agree(centre) && !is_accident) return Alignment::Center;
  if (!agree(right) || are_full_lines() || finder_.begins_column(second_, numbers_))
    return Alignment::Left;
  return Alignment::Right;
}

bool ParagraphFinder::CommonEdge::agree_below_first(Edge edge) const {
  return std::all_of(numbers_.begin() + 2, numbers_.end(), [&](size_t i) {
    return std::abs(edge(lines_[i]) - edge(second_)) <= 0.25 * size_;
  });
}

bool ParagraphFinder::CommonEdge::agree(Edge edge) const {
  return agree_below_first(edge) && std::abs(edge(first_) - edge(second_)) <= 0.25 * size_;
}

bool ParagraphFinder::CommonEdge::must_begin_alike() const {
  return are_typed_rows() || (has_marker(first_) && !stand_at_right() && !stand_in_middle()) ||
         finder_.hangs_behind_marker(first_, second_) || finder_.hangs_behind_term(first_, second_);
}

/// Rows of equally many letters have any edge in common.
bool ParagraphFinder::CommonEdge::are_typed_rows() const {
  const auto is_code = [&](size_t i) { return finder_.entries_[i].is_code; };
  const auto has_one_width = [&](size_t i) { return finder_.entries_[i].has_one_width; };
  const auto is_as_long = [&](size_t i) { return lines_[i].glyphs.size() == first_.glyphs.size(); };
  return all(has_one_width) && (std::ranges::any_of(numbers_, is_code) || all(is_as_long));
}

/// The rest of "7.2. Title" begins so far behind only where both end at one place on purpose.
bool ParagraphFinder::CommonEdge::stand_at_right() const {
  constexpr double far = 4, same_end = 0.02;
  return second_.left > first_.left + far * size_ &&
         all([&](size_t i) { return std::abs(lines_[i].right - first_.right) < same_end * size_; });
}

/// Nor have three lines one middle exactly by accident, or two of which the first begins as "W. D.
/// Smith" does.
bool ParagraphFinder::CommonEdge::stand_in_middle() const {
  constexpr double same_middle = 0.01, clearly = 0.05;
  const std::u32string& begin = first_.text;
  const bool may_be_name =
      begin.size() > 2 && begin[1] == U'.' && u_isUUppercase(static_cast<UChar32>(begin[0]));
  return (count_ > 2 || may_be_name) && all([&](size_t i) {
           const Line& other = lines_[i];
           return std::abs(other.left + other.right - second_.left - second_.right) <
                      2 * same_middle * size_ &&
                  (&other == &second_ || std::abs(other.left - second_.left) > clearly * size_);
         });
}

/// Two have one middle by accident, where the first begins as others do that go further. Or where
/// both do, as in a bibliography.
bool ParagraphFinder::CommonEdge::have_middle_by_accident() const {
  return count_ == 2 && !are_among_names() &&
         ((finder_.begins_column(first_) && finder_.has_room_in_column(first_, 2 * size_)) ||
          (finder_.begins_column(first_, numbers_) && finder_.begins_column(second_, numbers_)));
}

/// Names in a chart, where more lines above or below have the same middle.
bool ParagraphFinder::CommonEdge::are_among_names() const {
  constexpr long several = 3;
  const auto has_middle = [&](size_t i) {
    const Line& other = lines_[i];
    return same_frame(first_, other) && std::abs(other.left - first_.left) > 0.25 * size_ &&
           std::abs(other.left - second_.left) > 0.25 * size_ &&
           std::abs(centre(other) - centre(first_)) < 0.02 * size_;
  };
  return std::ranges::count_if(finder_.near(second_.base, first_.base, 15 * size_), has_middle) >=
         several;
}

bool ParagraphFinder::CommonEdge::have_one_middle() const {
  return agree_below_first(centre) && off_centre() < 0.02 * size_ &&
         (apart_ > 0.1 * size_ || are_centred_nearly_at_left());
}

/// Lines that begin at one place do so exactly. A short line above or below that has the same
/// middle tells that they are centred, too.
bool ParagraphFinder::CommonEdge::are_centred_nearly_at_left() const {
  const auto is_centred = [&](size_t i) {
    const Line& other = lines_[i];
    return same_frame(first_, other) && other.left > first_.left + size_ &&
           std::abs(centre(other) - centre(first_)) < 0.02 * size_;
  };
  return apart_ > 0.015 * size_ && apart_ <= 0.1 * size_ && count_ == 2 &&
         (off_centre() < 0.1 * apart_ ||
          std::ranges::any_of(finder_.near(second_.base, first_.base, 1.5 * size_), is_centred));
}

/// Nothing has made it fill a column.
bool ParagraphFinder::CommonEdge::is_as_typed(const Line& line) const {
  const double blank = finder_.blank_in(line);
  if (blank <= 0) return false;
  for (size_t i = 1; i + 1 < line.text.size(); ++i)
    if (line.sources[i] == nothing &&
        std::abs(left_of(finder_.page_, line, line.sources[i + 1]) -
                 right_of(finder_.page_, line, line.sources[i - 1]) - blank) > 0.0065 * size_)
      return false;
  return true;
}

/// Short lines of nearly one length have nearly one middle, but hardly the very same end. Nor have
/// long ones, as they were typed.
bool ParagraphFinder::CommonEdge::end_exactly() const {
  const auto ends_exactly = [&](size_t i) {
    const Line& line = lines_[i];
    return std::abs(line.right - first_.right) < 0.02 * size_ &&
           (line.right - line.left < long_line * size_ || is_as_typed(line));
  };
  return off_centre() > 0.02 * size_ && all(ends_exactly) &&
         !finder_.begins_column(second_, numbers_, false);
}

/// Full lines have nearly one middle, too, where a row begins with a blank.
bool ParagraphFinder::CommonEdge::is_one_indented() const {
  const auto begins_exactly = [&](size_t i) {
    return std::abs(lines_[i].left - first_.left) < 0.02 * size_;
  };
  return count_ > 3 &&
         static_cast<size_t>(std::ranges::count_if(numbers_, begins_exactly)) + 1 == count_;
}

/// They end at the same place, too, whichever of them are indented.
bool ParagraphFinder::CommonEdge::are_full_lines() const {
  constexpr double deepest = 3.5;
  const auto [leftmost, rightmost] = std::ranges::minmax(
      numbers_ | std::views::transform([&](size_t i) { return lines_[i].left; }));
  // But the last one seldom does: two lines of a title stand at the right.
  const bool is_title = count_ == 2 && second_.left > first_.left + 0.7 * size_ &&
                        !finder_.begins_column(first_, numbers_) &&
                        !finder_.begins_column(second_, numbers_);
  return rightmost - leftmost < deepest * size_ && first_.right - rightmost > long_line * size_ &&
         !is_title;
}

}  // namespace pdf_editor::text_edit
