#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/paragraph_finder.h"

namespace pdf_editor::text_edit {
namespace {

/// "3.14 -56.3089": cells of a sheet that nearly touch tell nothing about words above them.
bool are_several_figures(std::u32string_view text) {
  constexpr std::u32string_view figures = U"0123456789.,-% ";
  return text.contains(U' ') && text.contains(U'.') && text.find_first_not_of(figures) == text.npos;
}

/// "Total:431.01"
bool is_named_value(std::u32string_view text) {
  const size_t end = text.find(U':');
  return is_letter(text.front()) && end != text.npos && text.find(U' ') > end + 1;
}

constexpr double shortest_full = 20;
constexpr int one_neighbour = 6, several_begin = 4;

}  // namespace

/// A line by itself goes by the edges that it shares with others. Equal places are no accident
/// where they are exact; lines of the same length say nothing.
class ParagraphFinder::SingleLine {
 public:
  SingleLine(const ParagraphFinder& finder, const Paragraph& paragraph);
  Alignment alignment();

 private:
  // What it is tells enough.
  std::optional<Alignment> alignment_of_its_kind() const;
  bool has_dots() const;
  bool is_ticked_in_middle() const;
  bool fills_border() const;
  bool is_in_middle_of_page() const;
  bool begins_on_purpose() const;
  bool is_behind_prompt() const;
  bool is_in_middle_of_mark() const;

  // What stands around it, one after another.
  void compare_with(size_t number);
  bool ends_paragraph(const Entry& entry, const Line& line) const;
  bool begins_with_next(size_t number) const;
  void weigh_walls();
  void weigh_middle();
  bool is_at_centre(double middle, double tolerance) const;
  bool is_between(double left, double right, double tolerance) const;
  double off_middle_of_page() const { return (area_.left + area_.right) / 2 - centre_; }
  int votes() const { return lefts_.sum() + rights_.sum() + centres_.sum(); }
  double width() const { return line_.right - line_.left; }
  bool is_leftmost() const { return line_.left <= column_left_ + exact_; }

  // Why it stands so, the surest reason first.
  Alignment alignment_among_others() const;
  bool is_indented_sentence() const;
  bool is_name_below_greeting() const;
  bool is_amount() const;
  bool is_in_middle_of_column() const;
  bool heads_page() const;
  bool is_behind_label() const;
  bool begins_below_same_word() const;
  bool begins_with_reference() const;
  bool is_repeated_word() const;
  bool begins_alone() const;
  bool ends_with_figures() const;
  bool ends_column_of_equals() const;
  bool is_title_below_rule() const;
  bool ends_at_rule() const;
  bool begins_with_others() const;
  bool ends_at_margin() const;
  bool has_middle_by_accident() const;
  bool ends_by_accident() const;
  bool ends_with_others() const;
  Alignment alignment_without_others() const;
  bool is_at_left_wall() const;

  const ParagraphFinder& finder_;
  const size_t number_;
  const Line& line_;
  const Alignment at_left_;  // or justified, as the texts around it
  const bool is_typewriter_, is_code_, is_number_;
  const double exact_, apart_, centre_;
  const pdf::Rect area_;
  double cell_left_ = 0, cell_right_ = 0;  // of its cell
  double before_ = 0, behind_ = 0;         // free there
  double blank_ = 0, indent_ = 0, gap_ = 0;
  double hangs_left_ = 0, hangs_right_ = 0;
  double slant_ = 0;                  // the white behind slanted letters, at most
  std::pair<double, double> equals_;  // from the lowest to the highest

  Votes lefts_, rights_, centres_;
  bool has_very_middle_ = false;  // of another line
  bool is_centred_ = false;       // in the page, its column or its cell
  bool is_weak_ = false;          // one neighbour at most tells anything
  bool begins_block_ = false, begins_address_ = false;
  bool begins_below_ = false;  // at the same place as a line not far above
  size_t figures_end_ = 0, figures_differ_ = 0;
  bool is_repeated_ = false;       // the same word stands above or below
  bool has_twin_ = false;          // another number is as long as this one
  bool begins_as_number_ = false;  // which is longer or shorter
  size_t begin_close_ = 0;         // to the same place, but begin with other signs
  bool heads_figures_ = false;
  bool ends_as_alike_ = false;  // not only a smaller text
  bool ends_as_next_ = false;   // at the very same place as a line like it right above or below
  double column_left_ = INFINITY, column_right_ = -INFINITY;  // of the texts above and below
  bool fills_column_ = false;
};

ParagraphFinder::SingleLine::SingleLine(const ParagraphFinder& finder, const Paragraph& paragraph)
    : finder_(finder),
      number_(paragraph.lines[0]),
      line_(finder.lines_[number_]),
      at_left_(paragraph.alignment),
      is_typewriter_(finder.entries_[number_].is_typewriter),
      is_code_(finder.entries_[number_].is_code),
      // Formulas consist of signs, too, but are longer. So does "a[i] = b[j]".
      is_number_(is_value(line_) && width() < 15 * line_.size &&
                 !(is_code_ && is_letter(line_.text[0])) && !is_named_value(line_.text)),
      exact_(std::clamp(0.05 * line_.size, 0.3, 0.7)),
      apart_(0.2 * line_.size),
      centre_((line_.left + line_.right) / 2),
      area_(content::bounds(line_.turn(), finder.page_.area)) {
  std::tie(cell_left_, cell_right_) = finder_.cell_of(line_);
  before_ = line_.left - cell_left_, behind_ = cell_right_ - line_.right;
}

void ParagraphFinder::align_single(Paragraph& paragraph) const {
  // Longer or shorter than it was, it may not look so any more.
  if (const std::string& noted = noted_alignment(lines_[paragraph.lines[0]]); !noted.empty())
    paragraph.alignment = alignment_noted(noted);
  else
    paragraph.alignment = SingleLine(*this, paragraph).alignment();
  const Line& line = lines_[paragraph.lines[0]];
  if (paragraph.alignment == Alignment::Left && !entries_[paragraph.lines[0]].is_typewriter &&
      has_wide_even_gaps(line) && others_end_at(line.right, paragraph) > 0)
    paragraph.alignment = Alignment::Justify, paragraph.right = line.right,
    paragraph.has_edge = true;
}

/// Words much farther apart than blanks are wide, and all of them equally far: they fill a column.
bool ParagraphFinder::has_wide_even_gaps(const Line& line) const {
  constexpr double narrowest = 0.6, exact = 0.04;
  constexpr size_t fewest = 2;
  const std::vector<double> gaps = word_gaps(line);
  if (gaps.size() < fewest) return false;
  const auto [least, most] = std::ranges::minmax(gaps);
  return least > narrowest * line.size && most - least < exact * line.size;
}

Alignment ParagraphFinder::SingleLine::alignment() {
  if (const auto alignment = alignment_of_its_kind()) return *alignment;
  if (finder_.is_title_of_column(line_)) return Alignment::Center;

  // Some programs count a blank at the end, or one before the first word.
  const auto& glyphs = finder_.page_.glyphs;
  const size_t first = line_.glyphs.front();
  blank_ = finder_.blank_behind(line_);
  if (first > 0 && glyphs[first - 1].is_blank() && glyphs[first - 1].shown == glyphs[first].shown &&
      std::abs(line_.y(glyphs[first - 1].origin) - line_.base) < 0.1 * line_.size)
    indent_ = glyphs[first - 1].width;
  gap_ = finder_.word_gap_of(line_, 1);
  if (gap_ == 0) gap_ = finder_.word_gap_of(line_, 1, true);
  // Others let quotation marks hang out of the line by up to half their width.
  constexpr std::u32string_view quotes = U"\"„“”«»";
  if (quotes.contains(line_.text.front())) hangs_left_ = glyphs[first].width / 2;
  if (quotes.contains(line_.text.back())) hangs_right_ = glyphs[line_.glyphs.back()].width / 2;
  // TeX adds some behind slanted letters, as if it were a part of them.
  constexpr double most_slanted = 0.14;
  if (const ShownFont* font = finder_.font_of(line_.glyphs.back());
      font && !pdf::fonts::tex_design(font->name()).name.empty() &&
      pdf::fonts::generic_look({.base_name = font->name()}).italic)
    slant_ = most_slanted * line_.size;

  constexpr double farthest = 80;
  equals_ = finder_.equals_around(line_);
  for (const size_t i : finder_.near(line_.base, line_.base, farthest * line_.size))
    compare_with(i);

  is_centred_ = (!(is_typewriter_ && finder_.cells_[number_]) &&  // beside program code by accident
                 (is_between(area_.left, area_.right, 2 * exact_) ||
                  is_between(column_left_, column_right_, exact_))) ||
                is_between(cell_left_, cell_right_, exact_) ||
                is_middle_of_frame(line_, cell_left_, cell_right_) ||
                finder_.is_middle_of_picture(line_);
  weigh_walls();
  if (is_indented_sentence()) return at_left_;
  // With nothing to compare, a long line goes from margin to margin.
  constexpr double most_of_page = 0.7;
  fills_column_ |= votes() == 0 &&
                   width() > std::max(most_of_page * area_.width(), shortest_full * line_.size) &&
                   finder_.alignment_at_rule(line_) != Alignment::Center;
  if (is_name_below_greeting()) return Alignment::Left;
  weigh_middle();
  // A text far away begins or ends there by accident.
  constexpr int one_far_away = 2;
  const bool is_in_block = is_typewriter_ && equals_.first < equals_.second;
  if (votes() <= one_far_away && !is_in_block &&
      (finder_.is_middle_of_shape(line_) || finder_.is_between_equal_rules(line_)))
    return Alignment::Center;
  if (!is_centred_ && finder_.is_middle_of_figure(line_)) is_centred_ = true, weigh_middle();
  is_weak_ = !is_centred_ && std::max(rights_.sum(), centres_.sum()) <= one_neighbour;

  const Alignment found = alignment_among_others();
  return found == Alignment::Right && is_at_left_wall() ? Alignment::Left : found;
}

std::optional<Alignment> ParagraphFinder::SingleLine::alignment_of_its_kind() const {
  // Nobody lets a text begin before the page.
  if (line_.left < area_.left && std::ranges::any_of(finder_.lines_, [&](const Line& other) {
        return same_frame(line_, other) && std::abs(other.right - line_.right) <= exact_ &&
               std::abs(other.left - line_.left) > apart_;
      }))
    return Alignment::Right;
  if (finder_.ends_header_of_three(line_) || finder_.is_before_page_number(line_))
    return Alignment::Right;
  if (finder_.begins_at_edge_of_print(line_)) return at_left_;
  if (finder_.is_alone_in_round_shape(line_) || finder_.is_in_badge(line_) ||
      finder_.is_on_disc(line_))
    return Alignment::Center;
  if (has_dots()) return at_left_;
  if (begins_below_same_word()) return Alignment::Left;
  if (is_typewriter_ && (finder_.ends_block(line_) || finder_.ends_names(line_)))
    return Alignment::Right;
  if (is_typewriter_ && finder_.is_middle_of_page(line_)) return Alignment::Center;
  if (finder_.heads_entries(line_)) return at_left_;
  if (finder_.ends_with_page_number(line_))
    return is_in_middle_of_page() ? Alignment::Center : Alignment::Right;
  if (finder_.is_page_number(line_) || is_ticked_in_middle() || fills_border())
    return Alignment::Center;
  // Equally long numbers of an axis are equally far apart at their left ends, too.
  if (is_number_ && (is_in_middle_of_mark() || finder_.is_below_disc(line_)))
    return Alignment::Center;
  if (begins_on_purpose()) return at_left_;
  if (is_number_ && (finder_.has_unit_behind(line_) || finder_.is_number_of_line(line_)))
    return Alignment::Right;
  if (is_in_middle_of_mark() || finder_.is_in_even_row(line_, 4) ||
      finder_.is_middle_of_bars(line_) ||
      (!finder_.begins_column(line_) && finder_.is_pointed_at(line_)) || finder_.is_led_to(line_))
    return Alignment::Center;
  if (is_number_ && finder_.is_before_mark(line_)) return Alignment::Right;
  return {};
}

/// They lead to the number of a page, or are to be filled in.
bool ParagraphFinder::SingleLine::has_dots() const {
  return line_.text.contains(U"....") || line_.text.contains(U". . . .") ||
         line_.text.contains(U"____");
}

/// A tick may stand before words in the middle of their cell.
bool ParagraphFinder::SingleLine::is_ticked_in_middle() const {
  return line_.text[0] == U'✓' && std::abs(before_ - behind_) < 0.05 * line_.size &&
         before_ > 0.3 * line_.size;
}

/// The border around a word has no margin at all.
bool ParagraphFinder::SingleLine::fills_border() const {
  constexpr double longest_word = 10;
  return std::max(std::abs(before_), std::abs(behind_)) < 0.1 * line_.size &&
         width() < longest_word * line_.size && !finder_.begins_column(line_);
}

bool ParagraphFinder::SingleLine::is_in_middle_of_page() const {
  return std::abs(off_middle_of_page()) < 0.02 * line_.size;
}

bool ParagraphFinder::SingleLine::begins_on_purpose() const {
  return is_behind_prompt() || begins_with_reference() || finder_.is_indented_code(line_) ||
         finder_.is_indented(line_) || finder_.is_item(line_) ||
         finder_.has_picture_before(line_) || finder_.heads_key(line_) ||
         find_aligned_sign(finder_.page_, finder_.lines_, line_) != nothing ||
         runs_across_page(finder_.page_, line_) || finder_.is_in_even_columns(line_, true);
}

/// "[But93] A. Butler", whose label may end where those below do.
bool ParagraphFinder::SingleLine::begins_with_reference() const {
  constexpr size_t longest = 12;
  constexpr double several_words = 15;
  return line_.text.starts_with(U'[') && line_.text.find(U"] ") < longest &&
         width() > several_words * line_.size;
}

/// A program goes on behind "+", however far in. Where its lines end is an accident.
bool ParagraphFinder::SingleLine::is_behind_prompt() const {
  const Line* before = is_typewriter_ ? finder_.text_before(line_) : nullptr;
  return before && (before->text == U"+" || before->text == U">");
}

/// The mark of an axis stands above or below the number with its sign.
bool ParagraphFinder::SingleLine::is_in_middle_of_mark() const {
  Line signed_number = line_;
  const size_t minus = is_number_ ? find_minus(finder_.page_, finder_.lines_, line_) : nothing;
  if (minus != nothing)
    signed_number.left = content::bounds(line_.turn(), finder_.page_.rules[minus].box).left;
  if (finder_.is_at_mark(signed_number) && (is_number_ || finder_.is_name_on_axis(line_)))
    return true;
  if (!is_number_) return false;
  constexpr double exact = 0.02;
  constexpr long several = 2;
  const auto others = [&](const auto& stands) {
    return std::ranges::count_if(
        finder_.near(line_.base, line_.base, exact * line_.size), [&](size_t i) {
          const Line& other = finder_.lines_[i];
          return i != number_ && same_frame(line_, other) && is_value(other) && stands(i);
        });
  };
  // At its end, the frame of the chart may stand in the place of a mark.
  return others([&](size_t i) { return finder_.values_at_mark_[i]; }) >= several ||
         (finder_.is_below_grid(line_) &&
          others([&](size_t i) { return finder_.is_below_grid(finder_.lines_[i]); }) >= several);
}

bool ParagraphFinder::SingleLine::is_at_centre(double middle, double tolerance) const {
  const double off = middle - centre_;
  return (off >= -hangs_right_ / 2 && off <= hangs_left_ / 2) || std::abs(off) <= tolerance ||
         (gap_ > 0 && std::abs(off - gap_ / 2) <= 0.01 * line_.size) ||
         (blank_ != 0 && std::abs(off - blank_ / 2) <= tolerance) ||
         (indent_ > 0 && std::abs(off + indent_ / 2) <= 0.01 * line_.size) ||
         (off > 0 && off <= slant_ / 2);
}

bool ParagraphFinder::SingleLine::is_between(double left, double right, double tolerance) const {
  return is_at_centre((left + right) / 2, tolerance) && line_.left - left > apart_;
}

void ParagraphFinder::SingleLine::compare_with(size_t number) {
  const Line& other = finder_.lines_[number];
  const Entry& entry = finder_.entries_[number];
  if (number == number_ || !same_frame(line_, other)) return;
  // How a word is read stands above it.
  constexpr double reading = 0.6;
  if (other.size < reading * line_.size && other.base > line_.base &&
      other.base < line_.base + 1.6 * line_.size)
    return;
  const double left = std::abs(other.left - line_.left),
               right = std::abs(other.right - line_.right);
  const auto [lowest, highest] = equals_;
  const double distance = std::max({other.base - highest, lowest - other.base, 0.}) / line_.size;
  // Large letters stand a little further in.
  const double in = 0.08 * std::abs(line_.size - other.size);
  // Of lines with one middle, no two that differ begin at the very same place.
  const bool begin_exactly = left < 0.003 * line_.size && right > 0.05 * line_.size;
  // Single letters of a drawing stand anywhere.
  constexpr double other_size = 0.1;
  const bool is_loose =
      other.glyphs.size() == 1 && !is_number_ && std::abs(other.size / line_.size - 1) > other_size;
  if (((left <= exact_ + in && right > apart_) || begin_exactly) && !is_loose) lefts_.add(distance);
  begin_close_ += left < 0.3 * line_.size && std::abs(other.base - line_.base) < 12 * line_.size;
  // Bold letters of a block may begin a little further left.
  const bool is_next = std::abs(other.base - line_.base) < 2 * line_.size;
  begins_block_ |= left < 0.1 * line_.size && is_next;
  begins_address_ |= left < 0.1 * line_.size && is_next && right > apart_ && right > 2 * left;
  begins_below_ |= left < 0.01 * line_.size && right > apart_ && other.base > line_.base &&
                   other.base < line_.base + 4 * line_.size;
  if (overlap(line_, other) <= 0 || (!is_number_ && are_several_figures(other.text))) return;

  // Both lines fill the column. A large title is as long by accident.
  constexpr double large = 1.5;
  is_repeated_ |= left <= exact_ && right <= exact_ && line_.text == other.text && is_next;
  fills_column_ |= left <= exact_ && right <= exact_ && line_.text != other.text &&
                   other.size < large * line_.size && width() > shortest_full * line_.size;
  // A large name farther away ends there by accident.
  constexpr double alike = 0.15, close = 3;
  const bool is_akin = std::abs(other.size / line_.size - 1) < alike ||
                       std::abs(other.base - line_.base) < close * line_.size;
  // Or they differ a little at the left, and not at all at the right.
  const bool is_exact = left > 0.08 * line_.size && right < 0.005 * line_.size;
  // Program code ends anywhere.
  const bool ends_there = right <= exact_ && (left > apart_ || is_exact) && is_akin &&
                          !(entry.is_code && other.text.contains(U'{')) &&
                          !ends_paragraph(entry, other);
  heads_figures_ |= ends_there && is_value(other);
  if (ends_there && entry.is_typewriter == is_typewriter_)
    rights_.add(distance), ends_as_alike_ |= std::abs(other.size / line_.size - 1) < alike;
  ends_as_next_ |= is_next && right < 0.002 * line_.size && left > line_.size &&
                   other.size == line_.size && entry.font == finder_.entries_[number_].font;
  // Numbers below each other tell more than the head of their column, and than what goes on in
  // the next one.
  const bool goes_on = other.right > line_.right + 2 * line_.size;
  if (is_number_ && is_value(other) && left > apart_ && !goes_on)
    ++(right <= exact_ ? figures_end_ : figures_differ_);
  has_twin_ |= left <= exact_ && right <= exact_ && is_value(other);
  begins_as_number_ |= left <= exact_ && right > apart_ && is_value(other);
  // Bullets of inner items stand anywhere.
  constexpr double small = 0.8;
  const bool is_sign = other.glyphs.size() == 1 && other.size < small * line_.size &&
                       !u_isalnum(static_cast<UChar32>(other.text[0]));
  // Two that are nearly as long as each other have one middle exactly.
  const double middle = (other.left + other.right) / 2;
  const bool is_alike = left > 0.005 * line_.size && std::abs(middle - centre_) < 0.1 * left;
  // A command among prose shares it by accident.
  const bool is_prose = is_typewriter_ && !entry.is_typewriter &&
                        other.right - other.left > shortest_full * line_.size;
  constexpr double very_exact = 0.003;
  if (is_at_centre(middle, exact_) && (left > apart_ || is_alike) && !is_sign && !is_prose &&
      !finder_.is_item(other) && !finder_.has_picture_before(other) &&
      (std::abs(middle - centre_) < very_exact * line_.size || !begins_with_next(number))) {
    centres_.add(distance);
    has_very_middle_ |= std::abs(middle - centre_) < very_exact * line_.size;
  }
  column_left_ = std::min(column_left_, other.left);
  column_right_ = std::max(column_right_, other.right);
}

/// The last line of a paragraph does that anywhere.
bool ParagraphFinder::SingleLine::ends_paragraph(const Entry& entry, const Line& line) const {
  if (!entry.previous || (entry.next && entry.next.line != number_)) return false;
  const Line& above = finder_.lines_[entry.previous.line];
  return std::abs(above.left - line.left) < exact_ && above.right > line.right + 2 * line.size;
}

/// Its middle is an accident: another line ends elsewhere, but begins at the very same place. So is
/// that of a program below prose. But long lines show the middle of their column.
bool ParagraphFinder::SingleLine::begins_with_next(size_t number) const {
  constexpr double around = 6, exact = 0.003, clearly = 0.05;
  const Line& line = finder_.lines_[number];
  constexpr size_t shortest = 3;
  if (is_number_ || line_.text.size() < shortest ||
      line.right - line.left > shortest_full * line.size)
    return false;
  if (!is_typewriter_ && finder_.entries_[number].is_typewriter && line.text.contains(U' '))
    return true;
  return std::ranges::any_of(finder_.near(line.base, line.base, around * line.size), [&](size_t i) {
    const Line& other = finder_.lines_[i];
    return i != number_ && same_frame(line, other) &&
           std::abs(other.left - line.left) < exact * line.size &&
           std::abs(other.right - line.right) > clearly * line.size;
  });
}

void ParagraphFinder::SingleLine::weigh_walls() {
  // The rule that it begins at was drawn for it, others have its middle by accident.
  if (!is_centred_ && lefts_.sum() == 0 && finder_.begins_at_rule(line_)) lefts_.next += 9;
  // It keeps to one wall of its cell, unless that is the frame of a chart, whose numbers end at
  // their axis.
  constexpr double closest = 1.1, farther = 1.2;
  const bool is_on_axis = before_ < behind_ && figures_end_ > 2 * figures_differ_;
  // Or it fills its column, and the other wall is that of another table.
  const bool is_full = before_ > behind_ && lefts_.next > 0 && lefts_.others > 0 &&
                       rights_.sum() + centres_.sum() == 0;
  if (std::isfinite(before_ + behind_) && std::min(before_, behind_) < closest * line_.size &&
      !is_on_axis && !is_full && std::abs(before_ - behind_) > farther * line_.size)
    (before_ < behind_ ? lefts_ : rights_).next += 12;
}

/// Or it is there by accident, where several begin at the same place. But hardly at the very middle
/// of the page.
void ParagraphFinder::SingleLine::weigh_middle() {
  const bool is_exact = std::abs(off_middle_of_page()) < 0.01 * line_.size && lefts_.next == 0;
  if (is_centred_) centres_.next += lefts_.sum() >= several_begin && !is_exact ? 3 : 6;
}

Alignment ParagraphFinder::SingleLine::alignment_among_others() const {
  if (is_amount()) return Alignment::Right;
  if ((fills_column_ && !is_in_middle_of_column()) || heads_page() || is_behind_label() ||
      is_repeated_word() || begins_alone())
    return Alignment::Left;
  if (ends_with_figures() || ends_column_of_equals()) return Alignment::Right;
  if (is_title_below_rule()) return Alignment::Center;
  if (ends_at_rule()) return Alignment::Right;
  if (begins_with_others()) return Alignment::Left;
  if (ends_at_margin()) return Alignment::Right;
  if (has_middle_by_accident() || ends_by_accident()) return Alignment::Left;
  if (ends_with_others()) return Alignment::Right;
  // One far away has the middle of words by accident, unless it has exactly that.
  constexpr int one_far_away = 2;
  const bool has_digits = line_.text.find_first_of(U"0123456789") != line_.text.npos;
  if (centres_.sum() > (has_very_middle_ || (is_number_ && has_digits) ? 1 : one_far_away))
    return Alignment::Center;
  return alignment_without_others();
}

/// It stands in the middle of the page by accident.
bool ParagraphFinder::SingleLine::is_indented_sentence() const {
  constexpr std::u32string_view stops = U".:!?。．";
  return stops.contains(line_.text.back()) && !is_between(column_left_, column_right_, exact_) &&
         finder_.is_indented_from_column(line_);
}

/// The name below "Yours sincerely," is near the middle by accident.
bool ParagraphFinder::SingleLine::is_name_below_greeting() const {
  return is_centred_ && begins_below_ && centres_.next == 0 && rights_.sum() == 0 &&
         std::abs(off_middle_of_page()) > 0.01 * line_.size;
}

/// At the end of its box, or in a column of equal ones. Short numbers are marks of charts.
bool ParagraphFinder::SingleLine::is_amount() const {
  constexpr size_t shortest = 5;
  constexpr double widest_margin = 1.2, much = 8;
  if (!is_number_) return false;
  if (line_.text.size() >= shortest && lefts_.sum() + centres_.sum() == 0 &&
      (ends_cell(line_, cell_left_, cell_right_, 2) ||
       (std::ranges::none_of(line_.text, is_letter) && behind_ > 0 &&
        behind_ < widest_margin * line_.size && std::isfinite(cell_left_) &&
        before_ > much * std::max(behind_, line_.size))))
    return true;
  return has_twin_ && votes() == 0 && !is_centred_ && finder_.is_among_numbers_at_right(line_);
}

/// Another line there is as long as this one, but both are shorter than those around.
bool ParagraphFinder::SingleLine::is_in_middle_of_column() const {
  return (is_in_middle_of_page() || is_between(column_left_, column_right_, exact_)) &&
         lefts_.sum() + rights_.sum() == 0 && centres_.next > 0 &&
         line_.left - column_left_ > 2 * line_.size && column_right_ - line_.right > 2 * line_.size;
}

/// A heading begins further left than all below it.
bool ParagraphFinder::SingleLine::heads_page() const {
  return !is_centred_ && centres_.sum() > 0 && is_leftmost() && centres_.next == 0 &&
         centres_.others <= 2 && rights_.sum() == 0 && finder_.begins_at_rule(line_);
}

/// "Fig. 3.  What it shows": the text behind a label fills the rest of the line.
bool ParagraphFinder::SingleLine::is_behind_label() const {
  if (width() <= shortest_full * line_.size) return false;
  const Line* label = finder_.text_before(line_);
  return label && line_.left - label->right < 1.5 * line_.size;
}

/// "IE:  TOKEN 36" right above or below "Type: TOKEN 28", in letters of one width.
bool ParagraphFinder::SingleLine::begins_below_same_word() const {
  constexpr double around = 2, exact = 0.05;
  const size_t end = line_.text.find(U' ');
  if (!is_typewriter_ || end == line_.text.npos || !is_letter(line_.text[0])) return false;
  const std::u32string word = U" " + line_.text.substr(0, end + 1);
  return std::ranges::any_of(
      finder_.near(line_.base, line_.base, around * line_.size), [&](size_t i) {
        const Line& other = finder_.lines_[i];
        const size_t at = other.text.find(word);
        return at != other.text.npos && finder_.entries_[i].is_typewriter &&
               same_frame(line_, other) &&
               std::abs(left_of(finder_.page_, other, other.sources[at + 1]) - line_.left) <
                   exact * line_.size;
      });
}

bool ParagraphFinder::SingleLine::is_repeated_word() const {
  return is_repeated_ && !is_number_ && centres_.sum() == 0 && rights_.next <= one_neighbour &&
         rights_.others < several_begin && !finder_.is_middle_as_its_row(line_);
}

/// Where no other does, but the first line of an address or the title of a slide, which has the
/// middle of one other line by accident.
bool ParagraphFinder::SingleLine::begins_alone() const {
  if (!is_weak_ || lefts_.sum() > 0) return false;
  if (begins_address_) return true;
  if (ends_as_next_) return false;
  const auto& lines = finder_.lines_;
  const auto heads_all = [&] {
    return lines.size() > 1 && std::ranges::none_of(lines, [&](const Line& other) {
             return &other != &line_ && (other.size > 0.9 * line_.size || other.base > line_.base);
           });
  };
  return figures_end_ == 0 && ((!is_number_ && rights_.sum() > centres_.sum()) || heads_all()) &&
         finder_.begins_page(line_);
}

bool ParagraphFinder::SingleLine::ends_with_figures() const {
  return figures_end_ > 2 * figures_differ_ && lefts_.sum() == 0 &&
         (rights_.next > 0 || figures_end_ > 1);
}

/// Where texts far away begin by accident.
bool ParagraphFinder::SingleLine::ends_column_of_equals() const {
  return is_number_ && has_twin_ && !begins_as_number_ && centres_.next == 0 &&
         ends_cell(line_, cell_left_, cell_right_);
}

/// That of a chart: one line far away begins there by accident. Or that of a table.
bool ParagraphFinder::SingleLine::is_title_below_rule() const {
  return (width() > shortest_full * line_.size || votes() == 0) && lefts_.next == 0 &&
         lefts_.sum() <= 1 && rights_.sum() == 0 &&
         finder_.alignment_at_rule(line_) == Alignment::Center;
}

/// The title of a letter, above the line of its sender: one text far away begins there by accident.
bool ParagraphFinder::SingleLine::ends_at_rule() const {
  constexpr int one_far_away = 2;
  return votes() <= one_far_away && lefts_.next == 0 && !is_leftmost() &&
         finder_.alignment_at_rule(line_) == Alignment::Right;
}

bool ParagraphFinder::SingleLine::begins_with_others() const {
  if (lefts_.sum() == 0) return false;
  // One neighbour has the same centre by accident, where others begin at the column's edge, too.
  // But not the title of a frame.
  const bool is_title = lefts_.next == 0 && is_between(cell_left_, cell_right_, exact_);
  const bool begins_column = is_leftmost() && centres_.next <= 6 && !is_title;
  if (lefts_.sum() < centres_.sum() && !begins_column) return false;
  // At the very left, as others, one line above or below ends at the same place by accident.
  constexpr int a_few = 3;
  const bool is_heading = is_leftmost() && rights_.next <= one_neighbour &&
                          lefts_.sum() >= (ends_as_alike_ ? a_few : 1);
  // Or several others begin there, too, and none but that one ends at this place.
  constexpr int several_around = 5, one_far_away = 2;
  const bool is_entry = !is_number_ && lefts_.sum() >= several_around &&
                        rights_.next <= one_neighbour && rights_.others <= one_far_away;
  return lefts_.sum() >= rights_.sum() || width() > shortest_full * line_.size || is_heading ||
         is_entry;
}

bool ParagraphFinder::SingleLine::ends_at_margin() const {
  if (lefts_.sum() > 0 || begins_block_ || is_code_ || finder_.is_in_even_row(line_, 3))
    return false;
  if (is_weak_ && (finder_.is_at_right_margin(line_, area_, exact_) || finder_.ends_header(line_) ||
                   finder_.ends_row_of_three(line_, area_)))
    return true;
  // The middle of one other line may be there by accident.
  return !is_centred_ && centres_.next <= one_neighbour && centres_.others <= 1 &&
         finder_.is_at_right_margin(line_, area_, exact_);
}

bool ParagraphFinder::SingleLine::has_middle_by_accident() const {
  // A title of a chart has that of its axis, too.
  const bool is_title =
      lefts_.sum() + rights_.sum() == 0 && finder_.alignment_at_rule(line_) == Alignment::Center;
  // But hardly between two others that are equally far away, as in a header.
  return is_weak_ && !(lefts_.sum() == 0 && finder_.is_middle_of_texts(line_)) &&
         ((centres_.sum() > rights_.sum() &&
           ((is_typewriter_ && !is_title) || lefts_.sum() >= several_begin ||
            finder_.stands_behind_number(line_))) ||
          finder_.is_indented_from_column(line_));
}

bool ParagraphFinder::SingleLine::ends_by_accident() const {
  if (finder_.begins_paragraph(line_)) return true;
  // Words of a program do, and several have cells of their own.
  if (rights_.sum() > 0 && rights_.sum() >= centres_.sum() && is_typewriter_ && !is_number_ &&
      (rights_.next <= one_neighbour || line_.text.contains(U' ')))
    return true;
  // Or one far away ends there.
  constexpr size_t several_close = 3;
  constexpr int one_far_away = 2;
  return !is_number_ && begin_close_ >= several_close && rights_.next == 0 &&
         rights_.others <= one_far_away && centres_.sum() <= rights_.sum();
}

/// At the very left, a few texts end at one place by accident, but not the names of fields.
bool ParagraphFinder::SingleLine::ends_with_others() const {
  constexpr double middle = 0.5, at_left = 0.25;
  const double from_edge = (line_.left - area_.left) / area_.width();
  const int by_accident = from_edge > middle ? 0
                          : from_edge > at_left || is_number_ || line_.text.ends_with(U':')
                              ? 1
                              : several_begin;
  // In the middle of the page, or of its column, one neighbour may end there, too.
  return rights_.sum() > by_accident && rights_.sum() >= centres_.sum() + (is_centred_ ? 1 : 0);
}

Alignment ParagraphFinder::SingleLine::alignment_without_others() const {
  const bool says_nothing = votes() == 0 && !is_centred_;
  if (lefts_.sum() == 0 &&
      (finder_.is_middle_as_its_row(line_) || finder_.is_in_even_row(line_, 3)))
    return Alignment::Center;
  if (lefts_.sum() + rights_.sum() == 0 && !is_centred_ && finder_.is_middle_of_texts(line_))
    return Alignment::Center;
  if (lefts_.sum() > 0) return at_left_;
  if (!begins_block_ && !is_code_ && !finder_.is_beside_drawing(line_) &&
      (finder_.is_at_right_margin(line_, area_, 0.6 * line_.size) ||
       finder_.ends_behind_ragged(line_, area_)))
    return Alignment::Right;
  if ((has_twin_ || is_number_) && ends_cell(line_, cell_left_, cell_right_))
    return Alignment::Right;
  if (is_number_ && has_twin_ && finder_.ends_opposite_margin(line_)) return Alignment::Right;
  if (is_number_ && (finder_.is_sheet_ || finder_.stands_off_head(line_, equals_.second)))
    return Alignment::Right;
  if (says_nothing && (finder_.is_nearly_in_middle(line_) || finder_.is_middle_of_entries(line_)))
    return Alignment::Center;
  return finder_.alignment_at_rule(line_);
}

/// A word at the left wall of a wide cell ends where the one above it does by accident.
bool ParagraphFinder::SingleLine::is_at_left_wall() const {
  constexpr double wide = 4, margin = 0.7;
  return !is_number_ && !heads_figures_ && std::isfinite(behind_) && behind_ > wide * line_.size &&
         before_ > 0 && before_ < margin * line_.size;
}

}  // namespace pdf_editor::text_edit
