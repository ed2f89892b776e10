/*
 * Judges whether an edit to a paragraph would tear it from what it belongs to on the page:
 * fraction bars, roots, limits, exponents, brackets over several lines, and blanks to be filled
 * in. The constructor collects lines, letters and rules near the paragraph, measured in the frame
 * of its first line, and works out whether the text is held by its middle. After that the queries
 * read this state, with the two are_torn overloads comparing old places with new ones for rows of
 * text and for attached rules. Many tolerances are multiples of size_, the size of the first line,
 * so they grow with the text.
 */
#include "pdf_engine/text_edit/bonds.h"

#include <unicode/uchar.h>

#include <algorithm>

namespace pdf_editor::text_edit {
namespace {

/// What a letter fills, in the frame of the text. Nobody knows exactly how far large signs hang
/// down.
pdf::Rect ink_of(const PageText& page, const Line& frame, size_t glyph) {
  // Both are multiples of the letter's own size. At size 10, a usual letter fills 6.5 above its
  // base, and one that hangs down fills 24 below its origin and nothing above it.
  constexpr double high = 0.65, deepest = 2.4;
  const Glyph& it = page.glyphs[glyph];
  const double x = frame.x(it.origin), y = frame.y(it.origin), size = page.shown[it.shown].size;
  return hangs_down(page, glyph) ? pdf::Rect{x, y - deepest * size, x + it.width, y}
                                 : pdf::Rect{x, y, x + it.width, y + high * size};
}

// Ranges that only touch do not count. With `least`, each range has to begin more than that much
// below the top of the other.
bool share_height(const pdf::Rect& a, const pdf::Rect& b, double least = 0) {
  return a.bottom + least < b.top && b.bottom + least < a.top;
}

/// "=", for example.
bool is_math(const PageText& page, size_t glyph) {
  // Texts of several characters, such as ligatures, are never signs here, and an empty text is
  // caught before text[0] is read.
  const std::u32string& text = page.glyphs[glyph].text;
  return text.size() == 1 && u_charType(static_cast<UChar32>(text[0])) == U_MATH_SYMBOL;
}

bool is_closing(const PageText& page, size_t bracket) {
  const std::u32string& text = page.glyphs[bracket].text;
  return text.size() == 1 && u_charType(static_cast<UChar32>(text[0])) == U_END_PUNCTUATION;
}

/// Brackets over several lines have some, one below the other.
bool is_piece_of_bracket(const PageText& page, size_t glyph) {
  const std::u32string& text = page.glyphs[glyph].text;
  return text.size() == 1 &&
         ((text[0] >= 0x239b && text[0] <= 0x23ad) || (text[0] >= 0xf8e6 && text[0] <= 0xf8fe));
}

// Compares the vectors, so lines that run in opposite directions are not alike even though they
// are parallel.
bool run_alike(const Line& a, const Line& b) {
  return (a.along - b.along).length() < 0.01;
}

}  // namespace

// The paragraph needs at least one line, and its first line at least one glyph, as both are read
// without a check. The order of the steps counts: others_ and parts_ are filled before the rules
// are looked at, because fractions, roots and halves are recognised by the texts around them.
Bonds::Bonds(const PageText& page, const std::vector<Line>& lines, const Paragraph& paragraph,
             std::span<const Attached> attached)
    : page_(page), lines_(lines), paragraph_(paragraph), size_(lines[paragraph.lines[0]].size) {
  constexpr double reach = 3, reach_up = 4;  // a sum hangs from far above its lower limit
  const Line &first = lines[paragraph.lines.front()], &last = lines[paragraph.lines.back()];
  double left = INFINITY, right = -INFINITY;
  for (const size_t i : paragraph.lines)
    left = std::min(left, lines[i].left), right = std::max(right, lines[i].right);
  // For one line of size 10 from 100 to 200 with its base at 500, this is 70 to 230 across and 470
  // to 540 upwards.
  const pdf::Rect around{left - reach * size_, last.base - reach * size_, right + reach * size_,
                         first.base + reach_up * size_};
  // Pages print the bar at their top over what runs along below it.
  const size_t own = page.glyphs[first.glyphs[0]].shown;
  // A letter is out of sight if a cover was painted after it, but no later than this text, over
  // its middle. Covers painted after this text do not count here. The middle is taken at half the
  // width and 0.3 sizes above the base.
  const auto lies_below = [&](const Line& line, size_t glyph) {
    const Glyph& it = page.glyphs[glyph];
    const Place middle = it.origin + line.along * (it.width / 2) + line.up * (0.3 * line.size);
    return std::ranges::any_of(page.covers, [&](const Cover& cover) {
      return cover.after > it.shown && cover.after <= own && cover.lies_over(middle);
    });
  };
  for (size_t i = 0; i < lines.size(); ++i) {
    const Line& line = lines[i];
    // Lines that run another way cannot be measured in this frame, and the paragraph's own lines
    // must not become their own neighbours.
    if (line.hidden || !run_alike(line, first) || line.base < around.bottom ||
        line.base > around.top || std::ranges::find(paragraph.lines, i) != paragraph.lines.end())
      continue;
    // Added before the check of left and right, so others_ also has lines far to the side at a
    // similar height, while parts_ has only letters of lines that reach into the area.
    others_.push_back(i);
    if (line.left > around.right || line.right < around.left) continue;
    for (const size_t glyph : line.glyphs) {
      if (lies_below(line, glyph)) continue;
      // Everything is measured in the frame of the first line, even for letters of other lines, so
      // that parts can be compared with each other. Signs such as "=" are only marked in formulas.
      parts_.push_back({ink_of(page, first, glyph), first.y(page.glyphs[glyph].origin),
                        page.shown[page.glyphs[glyph].shown].size, hangs_down(page, glyph),
                        paragraph.is_formula && is_math(page, glyph),
                        hangs_down(page, glyph) || takes_limits(page, glyph)});
    }
  }
  for (size_t i = 0; i < page.rules.size(); ++i) {
    // Rules that are attached to this paragraph already are judged through the Attached overloads
    // instead. The index of a Link is not compared, since it does not stand for a rule here.
    const auto is_same = [&](const Attached& it) {
      return it.kind != Attached::Kind::Link && it.index == i;
    };
    const pdf::Rect bar = in_frame(page.rules[i].box);
    if (page.rules[i].ground.empty() && bar.right > around.left && bar.left < around.right &&
        bar.top > around.bottom && bar.bottom < around.top &&
        std::ranges::none_of(attached, is_same)) {
      add_fraction(bar);
      add_blank(bar);
      add_root(bar);
    }
  }
  // A paragraph of several lines is neither a limit nor half of a fraction, so it gets no host and
  // is not held by its middle.
  if (paragraph.lines.size() > 1) return;
  // is_fraction has to come first: it turns down links, whose index must not be used to look up a
  // rule.
  const auto is_half = [&](const Attached& it) {
    return is_fraction(it) && is_in_middle(place_of(it));
  };
  // What is sought with "min" stands below it.
  constexpr double small = 0.85, nearest = 0.4, farthest = 1.2, longest = 6;
  // At size 10, this line must be narrower than 60, and the other one smaller than 8.5, between 4
  // and 12 below it, with middles less than 1 apart. Only left and right of the box matter for
  // that, so its heights are 0.
  const auto is_limit = [&](size_t i) {
    const Line& line = lines[i];
    const double below = first.base - line.base;
    return right - left < longest * size_ && line.size < small * size_ && below > nearest * size_ &&
           below < farthest * size_ && is_in_middle({line.left, 0, line.right, 0});
  };
  // Adds to what add_fraction may have found already, so it must not overwrite it.
  stands_in_middle_ |=
      std::ranges::any_of(attached, is_half) || std::ranges::any_of(others_, is_limit);
  find_host();
}

/// Limits, indices and exponents are smaller than what they belong to.
void Bonds::find_host() {
  constexpr double larger = 1.15, close = 0.35, beside_slant = 0.7, raised = 0.15, farthest = 0.8;
  constexpr double above = 0.9, below = 2.8, beside_sign = 1.7;
  const Line& own = lines_[paragraph_.lines[0]];
  // Widens the band of heights that belongs to the hosts. It is a union, so several letters of one
  // host, or several hosts, extend it together.
  const auto add = [&](const Part& host, double lower, double higher) {
    lowest_ = std::min(lowest_, host.base - lower * host.size);
    highest_ = std::max(highest_, host.base + higher * host.size);
  };
  for (const Part& part : parts_) {
    // Measured in sizes of the host, positive when this text stands higher. An exponent 4 above
    // the base of a host of size 10 has a lift of 0.4.
    const double lift = (own.base - part.base) / part.size;
    // Negative when both overlap sideways, as a limit does with the sign above it, so that such
    // hosts pass the check of the gap.
    const double gap = std::max(own.left - part.ink.right, part.ink.left - own.right);
    if (part.size < larger * size_ || gap > (part.has_limits ? beside_slant : close) * size_)
      continue;
    // An index or exponent has to begin about where its host ends. With a lift of at most 0.15 it
    // is just smaller text on the same line, and from 0.8 on it belongs to another line.
    if (!part.has_limits) {
      if (own.left > part.ink.right - close * size_ && std::abs(lift) > raised &&
          std::abs(lift) < farthest)
        add(part, raised, raised);
    } else if (lift < (part.hangs ? above : beside_sign) &&
               lift > (part.hangs ? -below : -beside_sign)) {
      // With the halves of fractions.
      if (part.hangs)
        add(part, 1.9, 0.2);
      else
        add(part, farthest, farthest);
      // A limit centred on its sign has to stay so, whereas one set beside the sign may grow to
      // one side.
      stands_in_middle_ |= is_in_middle(part.ink);
    }
  }
}

/// Above or below what stands beside its host there is no room for it.
bool Bonds::passes_neighbours(const Row& row) const {
  constexpr double larger = 1.15, raised = 0.15, slack = 0.1;
  const Line& own = lines_[paragraph_.lines[0]];
  const double left = row.words.front().left,
               right = row.words.back().left + row.words.back().width;
  // Counts only larger letters in the band of the host that stand on another base than the row. An
  // overlap that was there before the edit is allowed; it has to grow by more than 0.1 sizes. The
  // row must have words.
  return std::ranges::any_of(parts_, [&](const Part& part) {
    const auto shared = [&](double from, double to) {
      return std::max(0.0, std::min(to, part.ink.right) - std::max(from, part.ink.left));
    };
    return part.base > lowest_ && part.base < highest_ && !part.has_limits &&
           part.size > larger * size_ && std::abs(row.base - part.base) > raised * part.size &&
           shared(left, right) > shared(own.left, own.right) + slack * size_;
  });
}

/// Of something as wide as this.
bool Bonds::is_in_middle(const pdf::Rect& box) const {
  constexpr double exact = 0.1;
  const Line& line = lines_[paragraph_.lines[0]];
  // The sums of the edges differ by twice the distance of the middles, hence the factor 2. At size
  // 10, the middles may be less than 1 apart.
  return std::abs(line.left + line.right - box.left - box.right) < 2 * exact * size_;
}

/// Of two links below each other, both are underlined.
bool Bonds::has_twin(const pdf::Rect& rule) const {
  constexpr double nearest = 0.8, farthest = 1.6, slack = 0.5;
  return std::ranges::any_of(page_.rules, [&](const ShownRule& it) {
    const pdf::Rect other = in_frame(it.box);
    // The rule itself is among those searched, but its distance of 0 is below `nearest`, so it is
    // not its own twin.
    const double distance = std::abs(other.bottom - rule.bottom);
    return it.ground.empty() && distance > nearest * size_ && distance < farthest * size_ &&
           std::abs(other.height() - rule.height()) < 0.01 * size_ &&
           (std::abs(other.left - rule.left) < slack ||
            std::abs(other.left + other.right - rule.left - rule.right) < 2 * slack);
  });
}

/// Another line goes up or down from one of its ends.
bool Bonds::is_side_of_frame(const pdf::Rect& rule) const {
  // The slack is a fixed length here, not a multiple of size_, but the side must be taller than
  // 0.8 sizes to count.
  constexpr double slack = 1, least = 0.8;
  const Line& frame = lines_[paragraph_.lines[0]];
  const Matrix turn = frame.turn();
  return std::ranges::any_of(page_.rules, [&](const ShownRule& it) {
    const pdf::Rect other = content::bounds(turn, it.box);
    return other.height() > least * size_ && other.width() < slack &&
           other.bottom < rule.top + slack && other.top > rule.bottom - slack &&
           (std::abs(other.left - rule.left) < slack || std::abs(other.right - rule.right) < slack);
  });
}

/// A line with a text above it, and one below.
void Bonds::add_fraction(const pdf::Rect& bar) {
  constexpr double thin = 0.12, exact = 0.3, highest = 1, deepest = 1.2;
  // Thick or upright boxes are no bars, and neither are underlines of stacked links or the edges
  // of a frame, which often have text on both sides as well.
  if (bar.height() > thin * size_ || bar.width() < bar.height() || has_twin(bar) ||
      is_side_of_frame(bar))
    return;
  bool above = false, below = false;
  double left = INFINITY, right = -INFINITY;
  for (const size_t i : others_) {
    const Line& line = lines_[i];
    if (line.left < bar.left - exact * size_ || line.right > bar.right + exact * size_) continue;
    // At size 10 with a thin bar at 100, bases between 100 and 110 are above it and those between
    // 88 and 100 below. Texts below get more room, as their letters reach up towards the bar from
    // their base.
    const bool is_above = line.base > bar.top && line.base < bar.top + highest * size_,
               is_below = line.base < bar.bottom && line.base > bar.bottom - deepest * size_;
    above |= is_above, below |= is_below;
    if (is_above || is_below) left = std::min(left, line.left), right = std::max(right, line.right);
  }
  // The text may be one of them.
  const Line& own = lines_[paragraph_.lines[0]];
  // The bar is kept for any text that begins over or under it, however far away, since the check
  // for torn letters compares heights itself. Only a single, close and centred line with something
  // on the other side makes it a half.
  if (own.left > bar.left - exact * size_ && own.left < bar.right) {
    bars_.push_back(bar);
    const bool is_upper = own.base > bar.top;
    const bool is_close =
        is_upper ? own.base < bar.top + highest * size_ : own.base > bar.bottom - deepest * size_;
    // has_half has to run before this bar is added to parts_ below. Otherwise a bar under this
    // text would match its own edges and pass as the lower half.
    if (paragraph_.lines.size() == 1 && is_in_middle(bar) && is_close &&
        ((is_upper ? below : above) || has_half(bar)))
      stands_in_middle_ = true, half_of_ = bar;
  }
  // An arrow goes on beside its names.
  constexpr double longer = 1.5;
  // With names 20 wide at size 10, a line of 40 is 20 longer, which is more than 15, so it is
  // taken for an arrow. left and right are finite here, as there was a text on both sides.
  if (above && below && bar.width() - (right - left) > longer * size_) return;
  // The bar is entered as a part that hangs down, so part_beside does not skip it for having the
  // same base as a text and accepts even a slight shared height.
  if (above && below) parts_.push_back({bar, bar.bottom, size_, true, false}), bars_.push_back(bar);
}

/// Whether the other half of a fraction stands beside its line, read as a part of the text around.
bool Bonds::has_half(const pdf::Rect& bar) const {
  constexpr double exact = 0.15, highest = 1.1, deepest = 1.4;  // with exponents and indices
  if (!paragraph_.is_formula) return false;
  const bool is_below = lines_[paragraph_.lines[0]].base > bar.top;
  double left = INFINITY, right = -INFINITY;
  for (const Part& part : parts_) {
    // The distance from the bar to the base on the side where this text is not. Parts on its own
    // side get a negative value and are passed over.
    const double up = is_below ? bar.bottom - part.base : part.base - bar.top;
    if (up < 0 || up > (is_below ? deepest : highest) * size_ || part.ink.right < bar.left ||
        part.ink.left > bar.right)
      continue;
    left = std::min(left, part.ink.left), right = std::max(right, part.ink.right);
  }
  // Without any part, left and right are still infinite; their sum is not a number, the last
  // comparison fails and the answer is false.
  return left > bar.left - exact * size_ && right < bar.right + exact * size_ &&
         std::abs(left + right - bar.left - bar.right) < 2 * exact * size_;
}

/// The line over a text behind a large root, which is another text.
void Bonds::add_root(const pdf::Rect& bar) {
  constexpr double thin = 0.12, exact = 0.15, lowest = 0.6, highest = 1.6;
  const Line& own = lines_[paragraph_.lines[0]];
  const double above = (bar.bottom - own.base) / size_;
  // The top of a letter that hangs down is its origin, so the sign has to begin at the height of
  // the bar and end where the bar starts.
  const bool is_root = std::ranges::any_of(parts_, [&](const Part& part) {
    return part.hangs && std::abs(part.ink.right - bar.left) < exact * size_ &&
           std::abs(part.ink.top - bar.bottom) < exact * size_;
  });
  // At size 10 with the base at 100, the lower edge of the bar has to be between 106 and 116, and
  // the text must fit under it sideways.
  if (is_root && paragraph_.lines.size() == 1 && bar.height() < thin * size_ && above > lowest &&
      above < highest && own.left > bar.left - exact * size_ &&
      own.right < bar.right + exact * size_)
    root_ = bar;
}

/// To be filled in: "f = ______"
void Bonds::add_blank(const pdf::Rect& rule) {
  constexpr double near = 0.8, deepest = 0.6, thin = 0.12, slack = 0.1;
  const auto begins_there = [&](size_t i) {
    const Line& line = lines_[i];
    const double below = line.base - rule.top;
    // The rule may be slightly above the base or up to 0.6 sizes below it.
    if (below < -slack * size_ || below > deepest * size_) return false;
    // "." may stand behind it.
    const auto lies_over = [&](size_t glyph) {
      return right_of(page_, line, glyph) > rule.left + slack * size_ &&
             left_of(page_, line, glyph) < rule.right - slack * size_;
    };
    const auto ends_before = [&](size_t glyph) {
      return std::abs(rule.left - right_of(page_, line, glyph)) < near * size_;
    };
    // No letter may stand on the rule, or it would be an underline, and some letter has to end
    // close to where the rule begins.
    return std::ranges::none_of(line.glyphs, lies_over) &&
           std::ranges::any_of(line.glyphs, ends_before);
  };
  // Some are drawn point by point.
  const auto goes_on = [&](const ShownRule& it) {
    const pdf::Rect next = in_frame(it.box);
    return std::abs(next.left - rule.right) < 0.5 * slack * size_ &&
           std::abs(next.top - rule.top) < 0.5 * slack * size_;
  };
  // A short rule counts only if another one continues it at the same height, so a lone dash is no
  // blank.
  if (rule.height() < thin * size_ && std::ranges::any_of(paragraph_.lines, begins_there) &&
      (rule.width() > size_ || std::ranges::any_of(page_.rules, goes_on)))
    blanks_.push_back(rule);
}

// Uses the same heights as add_blank. A word has to reach more than 0.2 sizes into the blank, so
// text that merely touches its end is fine.
bool Bonds::lies_on_blank(const Row& row) const {
  constexpr double deepest = 0.6, slack = 0.1;
  return std::ranges::any_of(blanks_, [&](const pdf::Rect& blank) {
    const double below = row.base - blank.top;
    return below > -slack * size_ && below < deepest * size_ &&
           std::ranges::any_of(row.words, [&](const Word& word) {
             return word.left + word.width > blank.left + 2 * slack * size_ &&
                    word.left < blank.right - 2 * slack * size_;
           });
  });
}

// Tells whether a root sign is dropped whose bar would stay. The bar has to begin where the sign
// ends, within 0.1 sizes, and be less than 2 sizes from its origin in height.
bool Bonds::leaves_root(std::span<const size_t> dropped) const {
  constexpr double exact = 0.1;
  const Line& frame = lines_[paragraph_.lines[0]];
  return std::ranges::any_of(dropped, [&](size_t glyph) {
    return page_.glyphs[glyph].text == U"√" &&
           std::ranges::any_of(page_.rules, [&](const ShownRule& rule) {
             const pdf::Rect bar = in_frame(rule.box);
             const double up = bar.bottom - frame.y(page_.glyphs[glyph].origin);
             return bar.width() > bar.height() && std::abs(up) < 2 * size_ &&
                    std::abs(bar.left - right_of(page_, frame, glyph)) < exact * size_;
           });
  });
}

/// Where the nearest part begins or ends. Words beside each other are none.
std::optional<double> Bonds::part_beside(const pdf::Rect& ink, double base, bool behind) const {
  // The limits of a sum may be wider than its sign.
  constexpr double close = 0.45, behind_sum = 1, into = 0.3, raised = 0.1, least = 0.15;
  // `behind` looks to the right, otherwise to the left. At size 10, a part that ends 4 before the
  // text is beside it; one that ends 6 before it only if it hangs down. Overlaps of up to 3 are
  // accepted. Callers pass a base of -INFINITY for bars, so that no part is skipped as a word on
  // the same line.
  std::optional<double> edge;
  for (const Part& part : parts_) {
    const double gap = behind ? part.ink.left - ink.right : ink.left - part.ink.right;
    if (gap > (part.hangs && !behind ? behind_sum : close) * size_ || gap < -into * size_ ||
        !share_height(part.ink, ink, part.hangs ? 0 : least * size_) ||
        (!part.hangs && !part.is_sign && std::abs(part.base - base) < raised * size_))
      continue;
    const double at = behind ? part.ink.left : part.ink.right;
    // The tip of an arrow touches a box, not the name in it.
    constexpr double much_higher = 3;
    // The searched stretch goes 0.2 sizes past the edge of the part, so that a side drawn right at
    // this edge is found too.
    if (has_side_between(page_, lines_[paragraph_.lines[0]], behind ? ink.right : at - 0.2 * size_,
                         behind ? at + 0.2 * size_ : ink.left, much_higher))
      continue;
    if (!edge || (behind ? at < *edge : at > *edge)) edge = at;
  }
  return edge;
}

// `number` counts in lines_, not in the paragraph. The outermost glyph is sought by place, so the
// order of the glyphs does not matter; the line must have some.
std::optional<double> Bonds::part_beside(size_t number, bool behind) const {
  const Line &line = lines_[number], &frame = lines_[paragraph_.lines[0]];
  const auto last = [&](size_t glyph) {
    return behind ? -right_of(page_, line, glyph) : left_of(page_, line, glyph);
  };
  const size_t glyph = *std::ranges::min_element(line.glyphs, {}, last);
  return part_beside(ink_of(page_, frame, glyph), frame.y(page_.glyphs[glyph].origin), behind);
}

/// That of a large bracket at the end of a line stands far above it.
bool Bonds::has_exponent(size_t number) const {
  constexpr double close = 0.3, highest = 1.8, small = 0.85;
  const size_t glyph = lines_[number].glyphs.back();
  if (!paragraph_.is_formula || !is_closing(page_, glyph)) return false;
  const pdf::Rect ink = ink_of(page_, lines_[paragraph_.lines[0]], glyph);
  // "10" on the axis above it is none.
  const auto goes_on = [&](const Part& part) {
    // A part with a neighbour close to its left on exactly the same base is a later letter of a
    // longer text, such as the "0" of "10".
    return std::ranges::any_of(parts_, [&](const Part& other) {
      return other.base == part.base && std::abs(other.ink.right - part.ink.left) < close * size_;
    });
  };
  return std::ranges::any_of(parts_, [&](const Part& part) {
    return std::abs(part.ink.left - ink.right) < close * size_ && part.base > ink.bottom &&
           part.base < ink.bottom + highest * size_ && part.ink.height() < small * ink.height() &&
           !goes_on(part);
  });
}

bool Bonds::begins_there() const {
  return part_beside(paragraph_.lines.front(), false).has_value();
}
bool Bonds::ends_there() const {
  return part_beside(paragraph_.lines.back(), true).has_value();
}

/// `place`: where a letter of this text stands now.
bool Bonds::breaks_bracket(size_t letter, double place) const {
  // The pieces are separate texts that line up only by their left edge, so moving one by 0.05
  // sizes or more splits the bracket. Heights are not compared.
  constexpr double exact = 0.05;
  const double old = left_of(page_, lines_[paragraph_.lines[0]], letter);
  if (!is_piece_of_bracket(page_, letter) || std::abs(place - old) < exact * size_) return false;
  return std::ranges::any_of(others_, [&](size_t i) {
    return std::ranges::any_of(lines_[i].glyphs, [&](size_t glyph) {
      return is_piece_of_bracket(page_, glyph) &&
             std::abs(left_of(page_, lines_[i], glyph) - old) < exact * size_;
    });
  });
}

// The checks go from the most general to those that need the old line. Rows that did not change,
// or have no words, cannot tear anything.
bool Bonds::are_torn(std::span<const Row> rows) const {
  constexpr double most = 0.25, lower = 0.1;
  return std::ranges::any_of(rows, [&](const Row& row) {
    if (!row.changed || row.words.empty()) return false;
    if (lies_on_blank(row) || passes_neighbours(row)) return true;
    // A new row has no old line to compare with, so only the blanks and neighbours above can speak
    // against it.
    if (row.index == nothing) return false;
    if (root_ && row.words.back().left + row.words.back().width > root_->right + most * size_)
      return true;
    const size_t number = paragraph_.lines[row.index];
    const Line& line = lines_[number];
    // How far each end moves, positive to the right. A line from 100 to 150 that becomes a row
    // from 100 to 158 has 0 and 8.
    const double left = row.words.front().left - line.left,
                 right = row.words.back().left + row.words.back().width - line.right;
    const bool has_sunk = std::abs(row.base - line.base) > lower * size_;
    // "." behind a fraction was read as the end of its lower half.
    const auto is_torn_off = [&](const Word& word, const Letter& letter) {
      // Letters without a glyph on the page have no old place, so they cannot be torn off.
      if (letter.glyph == nothing) return false;
      if (breaks_bracket(letter.glyph, word.left + letter.x)) return true;
      const pdf::Rect ink = ink_of(page_, line, letter.glyph);
      return std::abs(word.left + letter.x - ink.left) > most * size_ &&
             std::ranges::any_of(bars_, [&](const pdf::Rect& bar) {
               return std::abs(ink.left - bar.right) < most * size_ && share_height(ink, bar);
             });
    };
    if (std::ranges::any_of(row.words, [&](const Word& word) {
          return std::ranges::any_of(
              word.letters, [&](const Letter& letter) { return is_torn_off(word, letter); });
        }))
      return true;
    // Growing by 4 on both sides gives -4 and 4, which cancel out, so the middle stays. This
    // answer is final: the ends may move past what the checks below allow, unless a half outgrows
    // its bar towards something that stands beside it.
    if (stands_in_middle_)
      return std::abs(left + right) > 2 * most * size_ ||
             (half_of_ && ((line.left + left < half_of_->left - most * size_ &&
                            part_beside(*half_of_, -INFINITY, false)) ||
                           (line.right + right > half_of_->right + most * size_ &&
                            part_beside(*half_of_, -INFINITY, true))));
    // An end is free to move if nothing stands beside it. With a neighbour, more than 0.25 sizes
    // sideways or 0.1 sizes up or down is too much.
    return ((has_sunk || std::abs(left) > most * size_) && part_beside(number, false)) ||
           ((has_sunk || std::abs(right) > most * size_) &&
            (part_beside(number, true) || has_exponent(number)));
  });
}

pdf::Rect Bonds::in_frame(const pdf::Rect& box) const {
  const Line& frame = lines_[paragraph_.lines[0]];
  return content::bounds(frame.turn(), box);
}

// Only for attached rules that are no links, since the index is looked up in the rules of the
// page.
pdf::Rect Bonds::place_of(const Attached& rule) const {
  return in_frame(page_.rules[rule.index].box);
}

bool Bonds::is_fraction(const Attached& rule) const {
  constexpr double exact = 0.15, highest = 0.7, deepest = 1.1, underline = -0.3;
  // An underline close to the base is an ordinary one; only one deeper than 0.3 sizes can be the
  // bar below an upper half. A strikethrough can be the bar over a lower half.
  const bool is_below = rule.kind == Attached::Kind::Underline && rule.top < underline * size_;
  if (!is_below && rule.kind != Attached::Kind::Strikethrough) return false;
  const pdf::Rect bar = place_of(rule);
  return has_half(bar) || std::ranges::any_of(others_, [&](size_t i) {
           const Line& line = lines_[i];
           return line.left > bar.left - exact * size_ && line.right < bar.right + exact * size_ &&
                  std::abs(line.left + line.right - bar.left - bar.right) < 2 * exact * size_ &&
                  (line.base > bar.top ? line.base < bar.top + highest * size_
                                       : line.base > bar.bottom - deepest * size_);
         });
}

// Tells whether the bar should stay as long as it was. With an old bar from 100 to 140 at size 10,
// a text from 100 to 130 keeps it, given a formula or a part beside it, and one up to 145 does
// not. If no text is left, the bar stays for the other half.
bool Bonds::keeps_length(const Attached& rule, std::span<const pdf::Rect> places) const {
  constexpr double slack = 0.15;
  if (!is_fraction(rule)) return false;
  if (places.empty()) return true;
  const pdf::Rect old = place_of(rule);
  return places.size() == 1 && places[0].left > old.left - slack * size_ &&
         places[0].right < old.right + slack * size_ &&
         (paragraph_.is_formula || part_beside(old, -INFINITY, false) ||
          part_beside(old, -INFINITY, true));
}

// An ordinary underline may split or move freely. A bar needs exactly one new place, so it is torn
// when its text is gone or spread over several rows.
bool Bonds::are_torn(const Attached& rule, std::span<const pdf::Rect> places) const {
  constexpr double exact = 0.15, most = 0.25;
  if (rule.kind != Attached::Kind::Underline && rule.kind != Attached::Kind::Strikethrough)
    return false;
  const bool is_bar = is_fraction(rule);
  if (places.size() != 1) return is_bar;
  const pdf::Rect old = place_of(rule), &now = places[0];
  // The other half would not follow.
  if (is_bar && std::abs(now.left + now.right - old.left - old.right) > 2 * exact * size_)
    return true;
  // Going from 100–140 to 97–143 at size 10 keeps the middle, but each end moves by 3, more than
  // 2.5, so it is torn if something stands beside either end.
  return is_bar &&
         ((std::abs(now.left - old.left) > most * size_ && part_beside(old, -INFINITY, false)) ||
          (std::abs(now.right - old.right) > most * size_ && part_beside(old, -INFINITY, true)));
}

}  // namespace pdf_editor::text_edit
