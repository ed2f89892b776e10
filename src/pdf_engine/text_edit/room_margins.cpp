/*
 * Works out how far the lines of an edited paragraph may reach to either side, where its margins
 * lie, and whether it stands in a column, a header, a cell or the middle of something. The answers
 * come from the obstacles in boxes_, the shapes in drawn_ and the lines of the page, in the frame
 * of the paragraph's own lines, where a line above has the larger base. Tolerances are mostly
 * multiples of size_, so they scale with the text. The methods only read members such as area_,
 * text_left_ and column_right_, which must be filled before. A bound that does not exist is an
 * infinity, which min and max absorb or isfinite detects.
 */
#include "pdf_engine/text_edit/room.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/layout.h"
#include "pdf_engine/text_edit/letter_heights.h"
#include "pdf_engine/text_edit/line_texts.h"
#include "pdf_engine/text_edit/look.h"

namespace pdf_editor::text_edit {

bool Room::is_beside_text(double right, double base) const {
  return std::ranges::any_of(boxes_, [&](const Box& box) {
    // Text that begins within the last size_ of the paragraph's old width does not count as lying
    // inside of it.
    return box.base && std::abs(*box.base - base) < 0.5 * size_ && box.box.left > right &&
           box.box.left < own_right_ - size_;
  });
}

// Compares the first line with the end of the other lines, and then with drawn obstacles that
// is_minus accepts. A minus that already goes with the text (has_minus_) is no foreign beginning,
// so the second search is skipped then.
bool Room::goes_on() const {
  const Line& line = lines_[paragraph_.lines[0]];
  const pdf::Rect own = content::bounds(turn_, line.box());
  constexpr double least_overlap = 0.2;
  const auto ends_here = [&](const Line& other) {
    const bool is_large = other.glyphs.size() == 1 && is_large_sign(other.glyphs[0]);
    pdf::Rect box = content::bounds(turn_, other.box());
    // A large sign hangs below its base, so its box is lengthened downwards. Otherwise the overlap
    // in height with the line behind it could come out too small.
    if (is_large) box.bottom -= deepest_sign * other.size;
    // Small figures may stand between an integral and what follows, and a blank behind them.
    constexpr double small = 0.8, word_gap = 0.5;
    // The gap allowed between the two, in sizes of the own line. At size 10, a large sign may end
    // 16 away, a text smaller than 8 may end 5 away, and any other 3.
    const double close = is_large ? 1.6 : other.size < small * line.size ? word_gap : 0.3;
    const double overlap = std::min(box.top, own.top) - std::max(box.bottom, own.bottom);
    return &other != &line && !other.hidden && dot(other.along, line.along) > 0.99 &&
           std::abs(own.left - box.right) < close * line.size &&
           overlap > least_overlap * std::min(line.size, other.size) &&
           // Names that fill their boxes nearly touch the next one's.
           !has_side_between(page_, line, box.right, own.left);
  };
  return std::ranges::any_of(lines_, ends_here) ||
         (!has_minus_ && std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
           return is_minus(line, content::bounds(turn_, obstacle.box));
         }));
}

// Looks the letter's base up among shared_bases_. The tolerance of 0.4 sizes keeps letters that
// are slightly raised or lowered on their own line.
bool Room::has_neighbours(size_t glyph) const {
  const double base = base_of(glyph);
  return std::ranges::any_of(shared_bases_,
                             [&](double shared) { return std::abs(shared - base) < 0.4 * size_; });
}

template <class Use>
void Room::for_each_beside(double base, Use use) const {
  // Visits the boxes that meet a band from 0.1 sizes below the base to 0.65 above it. For a text
  // only the lower 80% of its height above the base counts. At size 10 and base 100, a text with
  // base 88 and top 101 counts up to 98.4, which is below 99, so it is not beside the line.
  for (const Box& box : boxes_) {
    // Few letters are as high as a line.
    const double top = box.base ? *box.base + 0.8 * (box.box.top - *box.base) : box.box.top;
    if (top > base - 0.1 * size_ && box.box.bottom < base + 0.65 * size_) use(box);
  }
}

/// Wide brackets and other signs of neighbours may lie over the end of a text.
bool Room::reaches_in(double start, double end, double from) const {
  // Expects coordinates that grow in the direction of the search, so left_end passes its own
  // negated and swapped. A box counts if it begins at most 0.6 sizes before `from` and ends beyond
  // it.
  return start >= from - 0.6 * size_ && end > from;
}

/// A fraction stands inside of its formula: there is no room beside it at all.
bool Room::lies_across(const Box& box, double base, double at) const {
  // A text less than 0.75 sizes higher or lower that extends more than one size past `at` on both
  // sides. The callers then give no room at all.
  constexpr double closest_line = 0.75;
  return box.base && std::abs(*box.base - base) < closest_line * size_ &&
         box.box.left < at - size_ && box.box.right > at + size_;
}

// Takes the nearest of all limits: the wish, the page's edge, the frame, the column and whatever
// stands beside the line, less the distance kept from it.
double Room::right_end(double base, double from, double wanted) const {
  // A text that already sticks out of its frame must not be pushed back by it, so the frame's side
  // counts as `from` at the least.
  double end = std::min({wanted, area_.right - edge_, std::max(inside_.right, from)});
  end = std::min({end, border_right_, next_column_});
  for_each_beside(base, [&](const Box& box) {
    if (box.box.left >= from - 0.1 * size_ || reaches_in(box.box.left, box.box.right, from))
      end = std::min(end, box.box.left - box.distance);
    if (lies_across(box, base, from)) end = from;
  });
  // Obstacles may begin slightly before `from`, and their distance is taken off as well. The
  // result still never lies before `from`, so callers get a width of zero rather than a negative
  // one.
  return std::max(end, from);
}

// Keeps two limits: `end` with the full distance from each obstacle, and `closest` with at most
// 0.35 sizes. The second is used only to line up with a column of numbers.
double Room::left_end(double base, double from, double wanted) const {
  const double farthest = std::max({wanted, area_.left + edge_, border_left_});
  double end = farthest, closest = farthest;
  for_each_beside(base, [&](const Box& box) {
    if (box.box.right <= from + 0.1 * size_ || reaches_in(-box.box.right, -box.box.left, -from)) {
      end = std::max(end, box.box.right + box.distance);
      closest = std::max(closest, box.box.right + std::min(box.distance, 0.35 * size_));
    }
    if (lies_across(box, base, from)) end = closest = from;
  });
  // With an obstacle that ends at 50, a distance of 10 and size 10, `end` is 60 and `closest` is
  // 53.5. If the numbers above and below begin at 55, the line may begin at 55, too. Without such
  // a column first_of_column is infinite, and `end` decides. The result never lies behind `from`.
  return std::min({end, std::max(closest, first_of_column(base)), from});
}

// Finds the smaller of the free widths on both sides, since one value serves for both ends. It
// starts with the page, the column and the frame, and then every box beside the line may narrow
// it.
double Room::free_beside(double base, double left, double right) const {
  constexpr double to_text = 0.35, to_line = 0.05;
  double side =
      std::min({area_.right - right, left - area_.left, border_right_ - right, next_column_ - right,
                left - border_left_, inside_.right - right, left - inside_.left});
  for_each_beside(base, [&](const Box& box) {
    // Comparing the sums of both edges compares the middles, so a box that overlaps the label
    // still falls on one side.
    const bool is_behind = box.box.left + box.box.right > left + right;
    const double gap = is_behind ? box.box.left - right : left - box.box.right;
    // But not closer to the side of its frame.
    const bool is_side = !box.base && box.box.height() > size_;
    // For text at most 0.35 sizes are kept, for low drawings 0.05, but for a drawing higher than
    // one size its full distance. At size 10, a text 12 away with a distance of 10 leaves 12 - 3.5
    // = 8.5.
    const double closest = is_side ? box.distance : (box.base ? to_text : to_line) * size_;
    side = std::min(side, gap - std::min(box.distance, closest));
  });
  return std::max(side, 0.);
}

/// Where the longest of the numbers above and below begins, which end where this one does.
double Room::first_of_column(double base) const {
  constexpr double around = 15, exact = 0.05;
  double left = INFINITY;
  // Only a single line can be a number in a column. Infinity tells left_end that there is nothing
  // to line up with.
  if (paragraph_.lines.size() > 1) return left;
  const Line& own = lines_[paragraph_.lines[0]];
  // The text must have no space, the same size, and the same right end within 0.05 sizes, up to 15
  // sizes above or below. The own line may be among them, which does no harm, as left_end takes
  // the minimum with `from` anyway.
  for (const Line& line : lines_)
    if (!line.hidden && dot(line.along, own.along) > 0.99 &&
        std::abs(line.base - base) < around * size_ &&
        std::abs(line.right - own.right) < exact * size_ &&
        std::abs(line.size - size_) < exact * size_ && line.text.find(U' ') == line.text.npos)
      left = std::min(left, line.left);
  return left;
}

// First rules out texts that are aligned at their left, then measures the free room on both sides
// with left_end and right_end and compares the two.
bool Room::is_in_middle(double base, double left, double right) const {
  constexpr double farthest = 8, exact = 0.35;
  constexpr double longest_label = 15;
  const bool is_label = right - left < longest_label * size_;
  // For a short label only neighbours both above and below make a column. For a text of 15 sizes
  // or more, two lines on one side are enough.
  if (begins_column(base, left, is_label ? 0 : 2)) return false;
  // Others around it begin where it does, and end elsewhere.
  constexpr double around = 6, same = 0.05, clearly = 0.4;
  if (std::ranges::any_of(lines_, [&](const Line& line) {
        const double distance = std::abs(line.base - base);
        return !line.hidden && dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 &&
               distance > 0.5 * size_ && distance < around * size_ &&
               std::abs(line.left - left) < same * size_ &&
               std::abs(line.right - right) > clearly * size_;
      }))
    return false;
  // Infinite wishes leave the page, the borders and the obstacles as the only limits.
  const double from = left_end(base, left, -INFINITY), to = right_end(base, right, INFINITY);
  // A line that fills the page is as far from both of its edges, too.
  if (from <= area_.left + size_ && to >= area_.right - size_) return false;
  const double before = left - from, after = to - right;
  // Both gaps must be below 8 sizes and differ by less than 0.35. At size 10, gaps of 42 and 44
  // pass, while 42 and 47 do not.
  return std::max(before, after) < farthest * size_ && std::abs(before - after) < exact * size_;
}

// Measures from the top of the first line's capitals up to the nearest drawing above, and from the
// last base down to the nearest one below. Only drawings that cross the middle of the first line
// count.
bool Room::is_in_middle_of_box() const {
  constexpr double farthest = 4, exact = 0.5;
  const Line &first = lines_[paragraph_.lines.front()], &last = lines_[paragraph_.lines.back()];
  const double middle = (first.left + first.right) / 2, top = first.base + capitals * size_;
  double above = INFINITY, below = INFINITY;
  for (const Box& box : boxes_) {
    if (box.base || box.box.left > middle || box.box.right < middle) continue;
    if (box.box.bottom > first.base) above = std::min(above, box.box.bottom - top);
    if (box.box.top < first.base) below = std::min(below, last.base - box.box.top);
  }
  // A missing edge leaves an infinity, which fails the first test. The difference of two
  // infinities is therefore never compared.
  return std::max(above, below) < farthest * size_ && std::abs(above - below) < exact * size_;
}

/// What stands upright in front of `left`, and behind the text.
std::pair<double, double> Room::sides_around(double left) const {
  const double base = lines_[paragraph_.lines[0]].base;
  double from = -INFINITY, to = INFINITY;
  for (const Box& box : boxes_) {
    // A side must be at least as high as it is wide and reach from the base or lower up to the top
    // of small letters. This leaves out rules under the text and short marks.
    if (box.base || box.box.height() < box.box.width() || box.box.bottom > base ||
        box.box.top < base + small_letters * size_)
      continue;
    // The nearest side wins in each direction. Where there is none, the infinity stays, and the
    // callers take it as "no frame".
    if (box.box.right <= left) from = std::max(from, box.box.right);
    if (box.box.left >= own_right_) to = std::min(to, box.box.left);
  }
  return {from, to};
}

// Needs a side on both ends; one alone gives no cell.
std::optional<std::pair<double, double>> Room::edges_of_cell() const {
  constexpr double usual = 0.3;
  const auto [from, to] = sides_around(own_left_);
  if (!std::isfinite(from) || !std::isfinite(to)) return std::nullopt;
  // A text that stands at one side tells how far they all keep from it.
  constexpr double widest = 2.5;
  const auto [near, far] = std::minmax({own_left_ - from, to - own_right_});
  const bool is_at_side = near < widest * size_ && 2 * near < far;
  // In a cell from 100 to 300 at size 10, a text from 105 to 180 leaves 5 and 120. It stands at
  // one side, so 5 is kept at both, which gives 105 to 295. A text from 180 to 220 leaves 80 on
  // each side, tells nothing about the padding, and gets 3.
  const double padding = is_at_side ? near : std::min(near, usual * size_);
  return std::pair(from + padding, to - padding);
}

/// In a frame, or on the colour of a menu, a text keeps the same distance from both sides.
double Room::margin_in_frame(double left) const {
  constexpr double widest = 4;
  const auto [from, to] = sides_around(left);
  const double before = left - from;
  // Sides at 100 and 300 and a text that begins at 110 give a margin at 290, but never less than
  // where the text already ended. If either side is missing the result is infinite, which
  // usual_margin tests for.
  return before < widest * size_ ? std::max(to - before, own_right_) : INFINITY;
}

std::pair<double, double> Room::ends_of_entries() const {
  constexpr double around = 15;
  const Line& own = lines_[paragraph_.lines[0]];
  // The end of the nearest text in front, at any distance. Entries that begin before it belong to
  // the cell on the left or span several cells. If nothing stands in front, the wall is infinitely
  // far to the left.
  const double wall = own_left_ - gap_before(own.base, own_left_, INFINITY);
  std::pair ends(own_left_, own_right_);
  for (const Line& line : lines_)
    if (!line.hidden && dot(line.along, own.along) > 0.99 && line.left > wall &&
        line.left < own_right_ && line.right > own_left_ &&
        std::abs(line.base - own.base) < around * size_)
      ends = {std::min(ends.first, line.left), std::max(ends.second, line.right)};
  return ends;
}

// Tries the most specific evidence first: the measured column, then the frame, then a line that
// leads to a label, and last the margins of the page. The order matters, as the later guesses
// would overrule what the column or the frame shows.
double Room::usual_margin(double left) const {
  if (column_right_) return *column_right_;
  if (const double margin = margin_in_frame(left); margin < INFINITY) return margin;
  // A label that a line leads to is part of a drawing, which has none.
  constexpr double touches = 0.5, thin = 0.2, lowest = 0.15;
  const double base = lines_[paragraph_.lines[0]].base;
  if (std::ranges::any_of(boxes_, [&](const Box& it) {
        return !it.base && it.box.height() < thin * size_ && it.box.width() > size_ &&
               std::abs(it.box.right - left) < touches * size_ &&
               it.box.bottom > base + lowest * size_ && it.box.top < base + capitals * size_;
      }))
    return area_.right - size_;
  // Texts in the middle say nothing about the margins.
  constexpr double widest = 0.2;
  double margin = left - area_.left;
  // A text that begins further in than a fifth of the page is probably indented, so the leftmost
  // text gives the margin instead. On a page from 0 to 600, a text at 60 gets its margin at 540.
  // One at 300, with the leftmost text at 50, gets it at 550.
  if (margin > widest * area_.width())
    margin = std::min(text_left_ - area_.left, widest * area_.width());
  // A margin is at least two sizes wide, but texts that already reach further right prove that
  // there is more room.
  return std::max(text_right_, area_.right - std::max(margin, 2 * size_));
}

namespace {

/// "i" is as wide as "m".
bool is_typewritten(const PageText& page, const Line& line) {
  constexpr size_t enough = 5;
  const auto& font = page.shown[page.glyphs[line.glyphs[0]].shown].state.font;
  // The font's name decides if it is telling; otherwise the widths of the letters are compared.
  if (pdf::fonts::generic_look({.base_name = font->name()}).generic ==
      pdf::fonts::GenericClass::Monospace)
    return true;
  std::set<char32_t> letters;
  double width = 0;
  for (const size_t glyph : line.glyphs) {
    const Glyph& it = page.glyphs[glyph];
    if (it.text.size() != 1 || is_sign(page, glyph)) continue;
    // Each letter is compared with the one before it, with 1% of slack. One clear difference
    // settles it.
    if (width > 0 && std::abs(it.width - width) > 0.01 * width) return false;
    width = it.width;
    letters.insert(it.text[0]);
  }
  // Few or repeated letters would have equal widths by chance, so five different ones are needed.
  return letters.size() >= enough;
}

}  // namespace

// Infinity means that nothing holds the line back. Evidence from a column or from other long lines
// comes before the guess from the page's margins.
double Room::farthest_margin() const {
  constexpr double a_little = 0.3, widest = 0.12;
  if (is_typewritten(page_, lines_[paragraph_.lines[0]])) return INFINITY;
  if (column_right_)
    return is_justified_column_ ? std::max(*column_right_, own_right_)
                                : *column_right_ + a_little * size_;
  // has_margin is false for centred texts, so they go on to the next line and are not bound by
  // where others end.
  if (has_margin()) return text_right_ + a_little * size_;
  if (paragraph_.alignment == Alignment::Center) return INFINITY;
  // Elsewhere half of the margin remains.
  const double margin = std::min(text_left_ - area_.left, widest * area_.width());
  // On a page from 0 to 600 with the leftmost text at 80, the margin is capped at 72, and half of
  // it remains: the line may reach 564. Texts that already stand further right move that limit
  // outwards.
  return std::max({area_.right - margin / 2, text_right_, own_right_});
}

/// Two long lines that end at the very same place, which no other passes. But a title may.
bool Room::has_margin() const {
  constexpr double shortest = 15, exact = 0.05;
  constexpr long several = 2;
  const Line& own = lines_[paragraph_.lines[0]];
  if (paragraph_.alignment == Alignment::Center) return false;
  return std::ranges::count_if(lines_, [&](const Line& line) {
           return dot(line.along, own.along) > 0.99 && !line.hidden &&
                  line.right - line.left > shortest * line.size &&
                  std::abs(line.right - text_right_) < exact * size_;
         }) >= several;
}

// The margin is what the leftmost text shows, but at most 12% of the page's width and at least two
// sizes. In a drawing there are no margins, so only the page's edge counts.
double Room::usual_beginning() const {
  constexpr double widest = 0.12;
  if (is_drawing(page_, lines_[paragraph_.lines[0]])) return area_.left + edge_;
  return area_.left +
         std::max(std::min(text_left_ - area_.left, widest * area_.width()), 2 * size_);
}

std::optional<double> Room::right_below_rule() const {
  constexpr double farthest = 4, exact = 0.1, thin = 0.3;
  const double top = lines_[paragraph_.lines[0]].base;
  for (const Box& box : boxes_)
    if (const pdf::Rect& rule = box.box;
        !box.base && rule.height() < thin * size_ && rule.bottom > top &&
        rule.bottom < top + farthest * size_ && rule.right > own_right_ &&
        std::abs(rule.left + rule.right - own_left_ - own_right_) < 2 * exact * size_)
      return rule.right;
  return std::nullopt;
}

// A rule over the column is the best evidence. Without one, the usual margin of 12% is assumed,
// unless other texts reach further.
double Room::margin_of_titles() const {
  if (const auto right = right_below_rule()) return *right;
  if (is_drawing(page_, lines_[paragraph_.lines[0]])) return area_.right - edge_;
  constexpr double usual = 0.12;
  return std::max(text_right_, area_.right - usual * area_.width());
}

bool Room::is_free(double left, double right, double bottom, double top) const {
  // Half a size at the foot of the page stays empty, whatever stands there.
  if (bottom < area_.bottom + 0.5 * size_) return false;
  const auto meets = [&](const pdf::Rect& box) {
    // Boxes that only touch the area do not meet it. The distance that lines keep from a box is
    // not added here, so callers must include any space they want.
    return box.left < right && box.right > left && box.bottom < top && box.top > bottom;
  };
  return std::ranges::none_of(boxes_, meets, &Box::box) && std::ranges::none_of(above_, meets);
}

bool Room::has_text_below(double left, double right, double old, double bottom) const {
  constexpr double lower = 0.7;
  return std::ranges::any_of(boxes_, [&](const Box& text) {
    // Only a text at least 0.7 sizes below the old line counts, so neighbours on the same line and
    // slightly lowered letters do not.
    return text.base && *text.base < old - lower * size_ && text.box.top > bottom &&
           text.box.left < right && text.box.right > left;
  });
}

bool Room::is_header_above(double left, double last, double leading) const {
  const Line& own = lines_[paragraph_.lines[0]];
  const auto stands_above = [&](const Line& line) {
    return dot(line.along, own.along) > 0.99 && line.base > own.base + 0.5 * size_;
  };
  // Once nothing stands higher on the page, the question is the same as for any two texts that
  // follow each other.
  return std::ranges::none_of(lines_, stands_above) && runs_into_next(left, last, leading);
}

bool Room::is_part_of_header() const {
  constexpr double far = 2.2, exact = 0.1;
  constexpr long several = 2;
  const Line& own = lines_[paragraph_.lines[0]];
  long beside = 0;
  for (const Line& line : lines_) {
    if (&line == &own || dot(line.along, own.along) < 0.99) continue;
    // Positive below the own line. Texts within 0.1 sizes stand beside it. One more than half a
    // size higher, or between 0.5 and 2.2 sizes lower, shows that this is no header. Smaller
    // offsets decide nothing.
    const double lower = own.base - line.base;
    if (std::abs(lower) < exact * size_)
      ++beside;
    else if (lower < -0.5 * size_ || (lower > 0.5 * size_ && lower < far * size_))
      return false;
  }
  return beside >= several;
}

// Looks for a line less than 1.25 leadings below `last` that has the same size, no marker and a
// matching beginning, and is not cut off by a drawn line. With a leading of 12 and `last` at 500,
// its base must lie between 485 and 500.
bool Room::runs_into_next(double left, double last, double leading) const {
  constexpr double close = 1.25, exact = 0.1;
  const auto font_of = [&](size_t glyph) {
    return pdf::fonts::family_key(page_.shown[page_.glyphs[glyph].shown].state.font->name());
  };
  const Line& own = lines_[paragraph_.lines[0]];
  // It may begin with a name in another font, a little further in on a ground of its own.
  constexpr double ground = 0.6;
  const auto looks_the_same = [&](const Line& line) {
    const double in = (line.left - left) / size_;
    const std::string font = font_of(own.glyphs[0]);
    // At the same beginning one letter in the own font is enough. A line further in must begin in
    // another font and end in the own one; otherwise an ordinary indent would pass.
    return std::abs(in) < exact
               ? std::ranges::any_of(line.glyphs, [&](size_t it) { return font_of(it) == font; })
               : in > 0 && in < ground && font_of(line.glyphs[0]) != font &&
                     font_of(line.glyphs.back()) == font;
  };
  const auto is_parted = [&](double base) {
    // The rule must cover the place one size behind the beginning, so a short line elsewhere
    // between the rows does not part them. It may lie up to one size above `last`.
    return std::ranges::any_of(drawn_, [&](const Drawn& it) {
      return !it.is_area && it.box.width() > it.box.height() && it.box.top < last + size_ &&
             it.box.bottom > base && it.box.left < left + size_ && it.box.right > left + size_;
    });
  };
  return std::ranges::any_of(lines_, [&](const Line& line) {
    const double below = last - line.base;
    return dot(line.along, own.along) > 0.99 && below > 0 && below < close * leading &&
           !has_marker(line) && std::abs(line.size - size_) < exact * size_ &&
           looks_the_same(line) && !is_parted(line.base);
  });
}

bool Room::takes_white(double left, double right, double old, double last, double leading,
                       bool ends_short) const {
  // `capitals` here hides the constant of the same name that is_in_middle_of_box and usual_margin
  // use.
  constexpr double blank_line = 1.5, capitals = 0.75, depth = 0.2, apart = 0.3;
  const Line* next = nullptr;
  // Finds the highest line below the old last one that overlaps the text in width. Only that one
  // can lose its white.
  for (const Line& line : lines_)
    if (dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 && !line.hidden &&
        line.base < old - 0.1 * size_ && (!next || line.base > next->base) && line.left < right &&
        line.right > left)
      next = &line;
  // Numbers and bullets part texts, too, but not from a heading.
  constexpr double larger = 1.05;
  const auto font_of = [&](const Line& line) {
    return page_.shown[page_.glyphs[line.glyphs.back()].shown].state.font;
  };
  const bool is_item = next && has_marker(*next) && next->size < larger * size_ &&
                       font_of(*next) == font_of(lines_[paragraph_.lines[0]]);
  // If there was less than 1.5 leadings to the next text before, there was no blank line to take.
  if (!next || is_item || old - next->base < blank_line * leading) return false;
  // Nor does a short last line part a text from one.
  if (ends_short && next->size < larger * size_) return false;
  // So does the lower edge of a cell.
  if (edges_of_cell() && std::ranges::any_of(drawn_, [&](const Drawn& it) {
        return !it.is_area && it.box.width() > it.box.height() && it.box.top < last &&
               it.box.bottom > next->base && it.box.left < left && it.box.right > right;
      }))
    return false;
  const double white = last - next->base - depth * size_ - capitals * next->size;
  // Compares the white that would remain with what an ordinary line leaves, plus 0.3 sizes of the
  // next text. With both sizes 10, a leading of 12 and the next base at 500, a line at 512 leaves
  // 2.5, below the limit of 5.5, so it takes the white. One at 516 leaves 6.5 and does not.
  return white < leading - (depth + capitals) * size_ + apart * next->size;
}

bool Room::has_words(double left, double right, double base) const {
  for (size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    // The line's box is only a quick test. The letters are checked one by one afterwards, since a
    // line may have a gap exactly where the range lies.
    if (line.hidden || is_watermark(line) ||
        !meet(content::bounds(turn_, line.box()), {left, base, right, base + 0.5 * size_}, 0) ||
        std::ranges::find(paragraph_.lines, i) != paragraph_.lines.end())
      continue;
    // A minus may touch its number.
    for (const size_t glyph : line.glyphs)
      if (const std::u32string& text = page_.glyphs[glyph].text;
          left_of(glyph) < right && right_of(glyph) > left &&
          std::abs(base_of(glyph) - base) < 0.5 * size_ &&
          (text.size() != 1 || u_charType(static_cast<UChar32>(text[0])) != U_MATH_SYMBOL))
        return true;
  }
  return false;
}

/// "A title   64": the number of a page, which stands in no column.
bool Room::has_page_behind(double base, double right) const {
  constexpr double farthest = 3, exact = 0.1, around = 15;
  constexpr size_t longest = 4;
  const auto is_near = [&](double a, double b) { return std::abs(a - b) < exact * size_; };
  const auto runs_alike = [&](const Line& line) {
    return !line.hidden && dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99;
  };
  return std::ranges::any_of(lines_, [&](const Line& number) {
    // At most four digits, within 3 sizes behind the end. If another line within 15 sizes shares
    // an edge with the number, it belongs to a column of figures and is no page number.
    return runs_alike(number) && is_near(number.base, base) && number.left > right &&
           number.left < right + farthest * size_ && number.text.size() <= longest &&
           number.text.find_first_not_of(U"0123456789") == number.text.npos &&
           std::ranges::none_of(lines_, [&](const Line& other) {
             return &other != &number && runs_alike(other) &&
                    std::abs(other.base - base) < around * size_ &&
                    (is_near(other.left, number.left) || is_near(other.right, number.right));
           });
  });
}

bool Room::is_followed(double base, double right) const {
  // Typewriters make wider ones, and two of them behind a number.
  constexpr double word_gap = 0.8, next_cell = 12;
  const double gap = is_typewritten(page_, lines_[paragraph_.lines[0]]) ? next_cell : word_gap;
  const auto is_text_behind = [&](double end) {
    // A text may begin half a size before the end and still count, as boxes of neighbours can
    // overlap a little.
    return std::ranges::any_of(boxes_, [&](const Box& box) {
      return box.base && std::abs(*box.base - base) < 0.5 * size_ &&
             box.box.left > end - 0.5 * size_ && box.box.left < end + gap * size_;
    });
  };
  // Signs and keys may be pictures among the words.
  constexpr double widest = 6;
  // A small picture counts only if text follows it closely, too. An icon at the very end of a line
  // leaves the line unfollowed.
  return is_text_behind(right) || has_page_behind(base, right) ||
         std::ranges::any_of(page_.pictures, [&](const ShownPicture& picture) {
           const pdf::Rect box = content::bounds(turn_, picture.box());
           return box.bottom < base + 0.5 * size_ && box.top > base &&
                  box.width() < widest * size_ && box.left > right - 0.5 * size_ &&
                  box.left < right + size_ && is_text_behind(box.right);
         });
}

// Gathers the lines that end at `right` and accepts any one of four signs: neighbours directly
// above and below, the edge that no text passes, figures on one side only, or enough rows in
// rows_around.
bool Room::ends_column(double base, double left, double right) const {
  constexpr double directly = 1.5, exact = 0.05, around = 8;
  const auto is_amount = [](const Line& line) {
    return is_figure(line) && std::ranges::any_of(line.text, [](char32_t c) {
             return u_isdigit(static_cast<UChar32>(c)) != 0;
           });
  };
  const bool has_amount = is_amount(lines_[paragraph_.lines[0]]);
  const size_t several = has_amount ? 1 : 2;
  bool above = false, below = false, is_passed = false, is_shared = false;
  size_t higher = 0, lower = 0;  // amounts that it is the head or the total of
  std::vector<End> ends;         // of entries that it may be the first or the last of
  for (const Line& line : lines_) {
    if (line.hidden || dot(line.along, lines_[paragraph_.lines[0]].along) < 0.99) continue;
    // Checked before lines with other ends are skipped, as exactly those may pass the edge.
    is_passed |= line.right > right + exact * size_;
    if (std::abs(line.right - right) > exact * size_) continue;
    const double distance = line.base - base;
    const bool is_ragged = std::abs(line.left - left) > 2 * exact * size_,
               is_near = std::abs(distance) > 0.5 * size_ && std::abs(distance) < around * size_;
    // Lines of a program end there by accident, but no amounts.
    const bool is_program = is_typewritten(page_, line);
    if (!is_program || has_amount || is_amount(line)) ends.push_back({distance, is_ragged});
    if (is_program && !(is_ragged && (has_amount || is_amount(line)))) continue;
    is_shared |= std::abs(distance) > 0.5 * size_;
    above |= distance > 0.5 * size_ && distance < directly * size_;
    below |= distance < -0.5 * size_ && distance > -directly * size_;
    if (is_near && is_figure(line)) ++(distance > 0 ? higher : lower);
  }
  // In the left half of the page, an end that nothing passes says little, so it does not count
  // there.
  const bool ends_page = is_shared && !is_passed && right > (area_.left + area_.right) / 2;
  // The end of a full line was read apart from its beginning.
  const Line& own = lines_[paragraph_.lines[0]];
  const bool is_end = paragraph_.lines.size() == 1 && std::isfinite(gap_before(own.base, own.left));
  // A piece with text in front of it needs a neighbour on one side only. Three figures below and
  // none above, as under a head, pass as well; with figures on both sides this test fails, and the
  // others must decide.
  return (is_end ? above || below : above && below) || ends_page ||
         (std::min(higher, lower) == 0 && higher + lower >= 2) ||
         rows_around(std::move(ends)) >= several;
}

// At size 10, take a text from 100 to 200 that would now reach 260. If the lines right above and
// below both run from 150 to 240, they cover its old end and stop before 257, so the new end would
// stand out of their column.
bool Room::passes_column(double base, double left, double old_right, double right) const {
  constexpr double directly = 1.5, exact = 0.05, clearly = 0.3;
  std::vector<double> above, below;
  for (const Line& line : lines_) {
    const double distance = std::abs(line.base - base) / size_;
    if (!line.hidden && dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 &&
        distance > 0.5 && distance < directly && !is_typewritten(page_, line) &&
        line.left > left + size_ && line.left < old_right && line.right > old_right &&
        line.right < right - clearly * size_)
      (line.base > base ? above : below).push_back(line.right);
  }
  // One pair that agrees within 0.05 sizes is enough; a single line on one side proves no column.
  return std::ranges::any_of(above, [&](double end) {
    return std::ranges::any_of(below,
                               [&](double other) { return std::abs(end - other) < exact * size_; });
  });
}

bool Room::shares_middle(double base, double left, double right) const {
  // The mark of a note may hang out of its line.
  constexpr double around = 8, exact = 0.2, clearly = 0.4;
  constexpr long several = 2;
  return std::ranges::count_if(lines_, [&](const Line& line) {
           const double distance = std::abs(line.base - base) / size_;
           return !line.hidden && dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 &&
                  distance > 0.5 && distance < around &&
                  std::abs(line.left + line.right - left - right) < 2 * exact * size_ &&
                  std::abs(line.left - left) > clearly * size_;
         }) >= several;
}

/// How many rows stand below each other on either side without a gap; none if all begin where the
/// text itself does.
size_t Room::rows_around(std::vector<End> ends) const {
  constexpr double next_row = 2.5, own_row = 0.5;
  // The nearest must come first: each row is measured from the last one counted on its side, and a
  // far one seen early would look like a gap.
  std::ranges::sort(ends, {}, [](const End& end) { return std::abs(end.distance); });
  double highest = 0, lowest = 0;
  size_t rows = 0;
  bool is_ragged = false;
  for (const End& end : ends) {
    double& last = end.distance > 0 ? highest : lowest;
    const double step = std::abs(end.distance - last) / size_;
    // At size 10, distances of 12, 24 and 60 above and 13 below give three rows: the step from 24
    // to 60 is 3.6 sizes, a gap. `last` then stays where it is, so nothing beyond the gap counts
    // either. Steps up to half a size are parts of a row already counted.
    if (step > own_row && step < next_row) last = end.distance, is_ragged |= end.is_ragged, ++rows;
  }
  return is_ragged ? rows : 0;
}

bool Room::begins_column(double base, double left, size_t enough) const {
  constexpr double directly = 2.5, slack = 0.05;
  size_t above = 0, below = 0;
  for (const Line& line : lines_) {
    if (line.hidden || dot(line.along, lines_[paragraph_.lines[0]].along) < 0.99 ||
        std::abs(line.left - left) > slack * size_)
      continue;
    const double distance = line.base - base;
    above += distance > 0.5 * size_ && distance < directly * size_;
    below += distance < -0.5 * size_ && distance > -directly * size_;
  }
  // With `enough` at 0, lines on one side alone never suffice.
  return (above > 0 && below > 0) || (enough > 0 && std::max(above, below) >= enough);
}

bool Room::is_like_others() const {
  constexpr double around = 15, exact = 0.05, next_cell = 12;
  const Line& own = lines_[paragraph_.lines[0]];
  bool has_others = false;
  for (const Line& line : lines_) {
    if (&line == &own || line.hidden || dot(line.along, own.along) < 0.99 ||
        std::abs(line.right - own.right) > exact * size_ ||
        std::abs(line.base - own.base) > around * size_)
      continue;
    // One line with the same end but another beginning is enough to show a column that is aligned
    // at its right.
    if (std::abs(line.left - own.left) > exact * size_) return false;
    has_others = true;
  }
  return has_others && !has_words(own.right, own.right + next_cell * size_, own.base);
}

// Returns the distance to the nearest text that ends in front on about the same base, or infinity
// if there is none. It may be slightly negative, as an overlap of 0.1 sizes is allowed.
double Room::gap_before(double base, double left, double farthest) const {
  // What stands in another cell is no part of the line.
  double wall = left - farthest * size_;
  for (const Box& box : boxes_)
    if (!box.base && box.box.height() > std::max(box.box.width(), size_) && box.box.right < left &&
        box.box.bottom < base && box.box.top > base + small_letters * size_)
      wall = std::max(wall, box.box.left);
  double gap = INFINITY;
  for (const Box& box : boxes_)
    if (box.base && std::abs(*box.base - base) < 0.8 * size_ &&
        box.box.right < left + 0.1 * size_ && box.box.right > wall)
      gap = std::min(gap, left - box.box.right);
  return gap;
}

// gap_before looks only a short way back; a label may stand much further off, so it is searched
// for separately.
bool Room::is_preceded(double base, double left) const {
  return std::isfinite(gap_before(base, left)) || is_labelled(base, left);
}

bool Room::is_labelled(double base, double left) const {
  // "Name:  What it is", or the number of a line.
  constexpr double farthest = 15, longest = 20;
  const auto is_label = [&](const Line& line) {
    const pdf::Rect box = content::bounds(turn_, line.box());
    const bool is_number = line.text.find_first_not_of(U"0123456789") == line.text.npos;
    // The label must end in front of `left`, at most 15 sizes away, be narrower than 20 sizes and
    // share the base within 0.1 sizes. The tight base matters, as over such a distance a text of
    // another row could be taken for it.
    return !line.hidden && (line.text.ends_with(U':') || is_number || line.text == U"##") &&
           box.right < left && box.right > left - farthest * size_ &&
           box.width() < longest * size_ &&
           dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 &&
           std::abs(line.base - base) < 0.1 * size_;
  };
  return std::ranges::any_of(lines_, is_label);
}

}  // namespace pdf_editor::text_edit
