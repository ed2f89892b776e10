/*
 * Works out how far a paragraph may spread before it meets what is drawn or written around it.
 * Boxes from the page are first brought with `content::bounds(turn_, ...)` into the coordinates in
 * which lines have a left, a right and a base, and nearly all distances are fractions of a letter
 * size. The methods leave their results in shared members: limits in `inside_`, the ground in
 * `backgrounds_` and `is_white_on_colour_`, and what concerns single lines in `frames_`,
 * `shared_bases_` and `next_column_`. `is_outside` reads the limits and the ground, so these must
 * be filled before it is asked. `find_surroundings` may assign the left and right limits outright
 * where other methods narrow them, so narrowing done before it can be lost.
 */
#include "pdf_engine/text_edit/room.h"

#include <algorithm>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/letter_heights.h"
#include "pdf_engine/text_edit/line_texts.h"
#include "pdf_engine/text_edit/look.h"

namespace pdf_editor::text_edit {

/// What belongs to a few words of a line, and not to all of it.
void Room::find_frames() {
  constexpr double highest = 2.2, lowest = 0.8;
  // Takes a box as it lies on the page and turns it itself, unlike `add_blank` below, which
  // expects a box already turned.
  const auto add = [&](const pdf::Rect& on_page, bool is_side) {
    const pdf::Rect box = content::bounds(turn_, on_page);
    // At size 10, boxes from 8 to 22 high pass: about one line of text. A taller shade lies behind
    // several lines and is no frame around a few words.
    if (box.height() > highest * size_ || box.height() < lowest * size_) return;
    // A side is a thin upright line, so its frame is widened to both sides to take in the letters
    // next to it.
    const double reach = is_side ? 0.6 * size_ : 0;
    for (const size_t i : paragraph_.lines) {
      const Line& line = lines_[i];
      // A point inside the small letters, a little above the base. A box must cross this height to
      // belong to the line, which rules out boxes of the lines above and below.
      const double middle = line.base + 0.3 * line.size;
      if (box.bottom > middle || box.top < middle) continue;
      // A side must stand strictly within the line. A shade must leave more than one letter size
      // free at one end: on a line from 0 to 100 at size 10, a shade from 0 to 60 counts, but one
      // from 5 to 95 colours the whole line and does not.
      const bool is_inside =
          is_side ? box.left > line.left && box.right < line.right
                  : box.left > line.left + line.size || box.right < line.right - line.size;
      if (is_inside && box.right > line.left && box.left < line.right)
        frames_.push_back({box.left - reach, line.base, box.right + reach, middle});
    }
  };
  for (const pdf::Rect& shade : page_.shades) add(shade, false);
  // Some programs make pictures of lines and of underscores.
  constexpr double thin = 0.15, near = 0.5;
  for (const ShownPicture& picture : page_.pictures) {
    const pdf::Rect box = content::bounds(turn_, picture.box());
    // Higher pictures are real images. At size 10 the limit is 1.5.
    if (box.height() > thin * size_) continue;
    for (const size_t i : paragraph_.lines)
      if (const Line& line = lines_[i]; std::abs(box.top - line.base) < near * line.size &&
                                        box.left > line.left && box.right < line.right)
        frames_.push_back({box.left - near * size_, line.base, box.right + near * size_, box.top});
  }
  // A blank to fill in, where a line ends or begins.
  const auto add_blank = [&](const pdf::Rect& box) {
    for (size_t i = 0; i < paragraph_.lines.size(); ++i) {
      const Line& line = lines_[paragraph_.lines[i]];
      const double reach = line.size;
      // The rule must lie within half a letter size of the base and be at least half a letter size
      // wide, so that short strokes are passed over.
      if (std::abs(box.top - line.base) > near * line.size || box.width() < near * line.size)
        continue;
      // The last line has no blank at its end and the first none at its beginning, as a blank here
      // must lead from one line of the paragraph to another.
      const bool ends =
          i + 1 < paragraph_.lines.size() && box.left > line.right && box.left < line.right + reach;
      // The edge of the cell in front of this one begins much farther to the left.
      constexpr double indent = 3;
      const bool begins = i > 0 && box.right < line.left && box.right > line.left - reach &&
                          box.left > lines_[paragraph_.lines[i - 1]].left - indent * reach;
      // The frame reaches one letter size back into the text, so that it overlaps the last word
      // and ties the blank to it.
      if (ends) frames_.push_back({line.right - reach, line.base, box.right, box.top});
      if (begins) frames_.push_back({box.left, line.base, line.left + reach, box.top});
    }
  };
  for (const Obstacle& obstacle : page_.obstacles)
    if (obstacle.kind == Obstacle::Kind::Rule && !obstacle.unseen &&
        obstacle.box.width() != obstacle.box.height()) {
      const pdf::Rect box = content::bounds(turn_, obstacle.box);
      // Upright rules go through the tests for sides, lying ones through those for blanks. Squares
      // were left out above, as they have no direction.
      box.height() > box.width() ? add(obstacle.box, true) : add_blank(box);
    }
}

namespace {

constexpr double same = 1;

/// Long lines may have been drawn in pieces, one for each cell.
void join_pieces(std::vector<pdf::Rect>& lines) {
  constexpr double same_height = 0.5, gap = 0.5;
  // Pieces of one line must come next to each other from left to right, since each is compared
  // with the last line kept and no other.
  std::ranges::sort(lines, [](const pdf::Rect& a, const pdf::Rect& b) {
    return std::pair(a.bottom, a.left) < std::pair(b.bottom, b.left);
  });
  // The joined lines are written over the front of the same vector. `count` cannot overtake the
  // line being read, so nothing unread is lost.
  size_t count = 0;
  for (const pdf::Rect& line : lines) {
    // Pieces from 10 to 50 and from 50.3 to 90 at the same height become one from 10 to 90. The
    // kept line may already reach farther than the new piece, hence the larger of the two right
    // ends.
    if (count > 0 && std::abs(lines[count - 1].bottom - line.bottom) < same_height &&
        line.left < lines[count - 1].right + gap && line.left > lines[count - 1].left - gap)
      lines[count - 1].right = std::max(lines[count - 1].right, line.right);
    else
      lines[count++] = line;
  }
  lines.resize(count);
}

// Both ends must agree, not just the length: lines from 0 to 100 and from 50 to 150 do not match.
bool is_as_long(const pdf::Rect& a, const pdf::Rect& b) {
  return std::abs(a.left - b.left) < same && std::abs(a.right - b.right) < same;
}

}  // namespace

/// Finds the table, the frame or the coloured rows that a text stands in.
class Room::SurroundingsFinder {
 public:
  SurroundingsFinder(Room& room, const pdf::Rect& own);
  void run() {
    // The edges come first because they set the left and right limits anew, while the coloured
    // rows can only tighten them. The other way round, the narrower limits of the rows could be
    // overwritten.
    stay_between_edges();
    stay_in_coloured_rows();
    stay_in_last_row();
  }

 private:
  void stay_between_edges();
  void stay_in_coloured_rows();
  void stay_in_last_row();
  void stay_between_sides(const pdf::Rect& upper);

  bool lies_over(const pdf::Rect& box) const;
  bool reaches_end(double right) const;
  bool belongs_to_box(const pdf::Rect& edge, bool above) const;
  bool are_edges(const pdf::Rect& upper, const pdf::Rect& lower) const;
  bool are_underlines(const pdf::Rect& upper, const pdf::Rect& lower) const;
  bool has_side(const pdf::Rect& upper) const;
  bool hangs_from_row(const pdf::Rect& side) const;
  bool has_other_side(const pdf::Rect& left) const;

  Room& room_;
  const pdf::Rect own_;
  // These are initialised in the order of declaration: `size_` needs `room_`, and `slack_` needs
  // `size_`. Moving them would read members that are not set yet.
  const double size_ = room_.size_, slack_ = 0.3 * size_;
  std::vector<pdf::Rect> lying_, standing_;  // lines
};

Room::SurroundingsFinder::SurroundingsFinder(Room& room, const pdf::Rect& own)
    : room_(room), own_(own) {
  // White obstacles and kinds other than rules and edges bound nothing here. Squares count as
  // standing.
  for (const Obstacle& obstacle : room.page_.obstacles) {
    if (obstacle.white ||
        (obstacle.kind != Obstacle::Kind::Rule && obstacle.kind != Obstacle::Kind::Edge))
      continue;
    const pdf::Rect box = content::bounds(room.turn_, obstacle.box);
    (box.width() > box.height() ? lying_ : standing_).push_back(box);
  }
  // Lengths are compared later, so a line drawn cell by cell has to be whole by then. Standing
  // lines stay in pieces.
  join_pieces(lying_);
}

bool Room::SurroundingsFinder::reaches_end(double right) const {
  const double overrun = 1.2 * size_;
  // For text from 100 to 300 at size 10, a line must reach beyond 288. For a short text from 100
  // to 110 that would be 98, left of the text itself, so the middle, 105, takes over.
  return right > std::max(own_.right - overrun, (own_.left + own_.right) / 2);
}

bool Room::SurroundingsFinder::lies_over(const pdf::Rect& box) const {
  // How far the box begins to the left of the text does not matter, so a line across a whole table
  // lies over the text in each of its cells.
  return box.left < own_.left + slack_ && reaches_end(box.right);
}

/// The lower edge of one box and the upper edge of the next have nothing between them.
bool Room::SurroundingsFinder::belongs_to_box(const pdf::Rect& edge, bool above) const {
  // `above` tells on which side of the edge the box should be: false for an upper edge, whose
  // sides must go down, and true for a lower one.
  const double at = (edge.bottom + edge.top) / 2;
  bool is_corner = false;
  for (const pdf::Rect& side : standing_) {
    // Passes over sides that stand at neither end of the edge or do not touch its height.
    if (std::min(std::abs(side.left - edge.left), std::abs(side.right - edge.right)) > same ||
        side.bottom > at + same || side.top < at - same)
      continue;
    const bool goes_up = side.top > at + same, goes_down = side.bottom < at - same;
    // One side that goes the right way settles it. With an edge at 500, a side from 500 to 560
    // makes it the bottom of the box above, so as an upper edge it fails unless another side goes
    // down from it.
    if (above ? goes_up : goes_down) return true;
    is_corner = true;
  }
  // Without sides at its ends the edge is accepted, as tables may be drawn with lying lines alone.
  return !is_corner;
}

/// A tight box underlines nothing, however close its edges are to the text.
bool Room::SurroundingsFinder::are_underlines(const pdf::Rect& upper,
                                              const pdf::Rect& lower) const {
  // The pointer to a member lets one test serve both ends: left is compared with left, right with
  // right. The side need not span the whole height, but must overlap the space between the two
  // lines, give or take `same`.
  const auto has_side_at = [&](double pdf::Rect::*end) {
    return std::ranges::any_of(standing_, [&](const pdf::Rect& side) {
      return std::abs(side.*end - upper.*end) < same && side.top > upper.bottom - same &&
             side.bottom < lower.top + same;
    });
  };
  return (room_.underlines_text(upper) || room_.underlines_text(lower)) &&
         !(has_side_at(&pdf::Rect::left) && has_side_at(&pdf::Rect::right));
}

bool Room::SurroundingsFinder::has_side(const pdf::Rect& upper) const {
  // The side has to pass the text's full height and stand within one letter size of either end of
  // the edge.
  return std::ranges::any_of(standing_, [&](const pdf::Rect& side) {
    return side.bottom < own_.bottom && side.top > own_.top &&
           std::min(std::abs(side.left - upper.left), std::abs(side.right - upper.right)) < size_;
  });
}

bool Room::SurroundingsFinder::are_edges(const pdf::Rect& upper, const pdf::Rect& lower) const {
  if (are_underlines(upper, lower) || !belongs_to_box(upper, false) || !belongs_to_box(lower, true))
    return false;
  // What stands between two tables has no sides and much room.
  constexpr double much = 2;
  if (std::max(upper.bottom - own_.top, own_.bottom - lower.top) > much * size_ && !has_side(upper))
    return false;
  // Lines below the head and above the foot of a page.
  constexpr double nearly_all = 0.7;
  return upper.bottom - lower.top <= nearly_all * room_.area_.height();
}

/// Two lines that are as long as each other, with the text between them, are the upper and lower
/// edge of a table, or the sides of a frame. It may be open where the page ends.
void Room::SurroundingsFinder::stay_between_edges() {
  std::vector<pdf::Rect> above, below;
  for (const pdf::Rect& box : lying_) {
    // Lines that end at or beyond the present right limit would not narrow the room and are left
    // out.
    if (!lies_over(box) || box.right >= room_.inside_.right) continue;
    // The slack lets an edge cut a little into the box of the text: with the top at 700 and size
    // 10, a line from 697 upwards still counts as above.
    if (box.bottom > own_.top - slack_) above.push_back(box);
    if (box.top < own_.bottom + slack_) below.push_back(box);
  }
  for (const pdf::Rect& upper : above) {
    const auto is_nearer = [&](const pdf::Rect& box) {
      return box.bottom < upper.bottom && is_as_long(box, upper);
    };
    // The right limit is looked at again because an earlier pair may have moved it in this loop.
    // Of several lines of equal length above the text, the lowest one goes on, so that a cell is
    // bounded by its own row.
    if (upper.right >= room_.inside_.right || std::ranges::any_of(above, is_nearer)) continue;
    const pdf::Rect* lower = nullptr;
    for (const pdf::Rect& box : below)
      if (is_as_long(box, upper) && (!lower || box.bottom > lower->bottom)) lower = &box;
    if (lower && are_edges(upper, *lower)) stay_between_sides(upper);
  }
}

void Room::SurroundingsFinder::stay_between_sides(const pdf::Rect& upper) {
  pdf::Rect& inside = room_.inside_;
  // The text's own extent is kept inside, even where it sticks out over the edge by the slack
  // allowed before.
  inside.left = std::min(upper.left, own_.left), inside.right = std::max(upper.right, own_.right);
  // The sides of a box with round corners stand a little further out.
  for (const pdf::Rect& side : standing_) {
    if (side.bottom > own_.top || side.top < own_.bottom) continue;
    // With an edge that ends at 300 and size 10, a side at 304 moves the limit out to 304, but one
    // at 312 belongs to something else.
    if (side.left > upper.right && side.left < upper.right + size_)
      inside.right = std::max(inside.right, side.left);
    if (side.right < upper.left && side.right > upper.left - size_)
      inside.left = std::min(inside.left, side.right);
  }
}

/// Every other row of a table may have a colour.
void Room::SurroundingsFinder::stay_in_coloured_rows() {
  // Keeps to rows close to the text: a coloured bar far up the page says nothing about the row
  // here.
  const double near = 2.5 * size_;
  std::vector<pdf::Rect> rows;
  for (const pdf::Rect& shade : room_.page_.shades)
    if (const pdf::Rect box = content::bounds(room_.turn_, shade);
        lies_over(box) && box.bottom > own_.bottom - near && box.top < own_.top + near)
      rows.push_back(box);
  pdf::Rect& inside = room_.inside_;
  for (const pdf::Rect& upper : rows)
    if (upper.bottom > own_.top - slack_ && std::ranges::any_of(rows, [&](const pdf::Rect& lower) {
          // The text's own row may have no colour, so it takes a shade above and one below with
          // the same ends to show the width of the table.
          return lower.top < own_.bottom + slack_ && is_as_long(lower, upper);
        })) {
      // Tightens what the edges have left, but not into the text itself.
      inside.left = std::max(inside.left, std::min(upper.left, own_.left));
      inside.right = std::min(inside.right, std::max(upper.right, own_.right));
    }
}

bool Room::SurroundingsFinder::hangs_from_row(const pdf::Rect& side) const {
  constexpr double widest_margin = 1.5;
  // The side must be near the text and meet a lying line at its top, and that line must go on for
  // more than one letter size to the left: it then covers a cell in front of this one.
  return own_.left - side.right < widest_margin * size_ &&
         std::ranges::any_of(lying_, [&](const pdf::Rect& row) {
           return lies_over(row) && row.left < side.left - size_ &&
                  std::abs((row.bottom + row.top) / 2 - side.top) < 2 * same;
         });
}

bool Room::SurroundingsFinder::has_other_side(const pdf::Rect& left) const {
  // Two standing lines with the same top and bottom, one before the text and one at its end,
  // enclose a cell even without a line above it.
  return std::ranges::any_of(standing_, [&](const pdf::Rect& right) {
    return reaches_end(right.left) && std::abs(right.bottom - left.bottom) < same &&
           std::abs(right.top - left.top) < same;
  });
}

/// The last row of a table that is open at its outer side ends where the line between its cells
/// does.
void Room::SurroundingsFinder::stay_in_last_row() {
  // A reference, so each side that is found raises the limit the next one is compared with, and
  // the highest end wins.
  double& bottom = room_.inside_.bottom;
  for (const pdf::Rect& left : standing_) {
    const bool stands_beside = left.right < own_.left + slack_ && left.top > own_.top - slack_ &&
                               left.bottom < own_.bottom + slack_;
    // A side may end a little above the lower edge of the text. The limit then stops at that edge
    // instead of cutting the text off.
    if (stands_beside && left.bottom > bottom && (hangs_from_row(left) || has_other_side(left)))
      bottom = std::min(left.bottom, own_.bottom);
  }
}

void Room::find_surroundings(const pdf::Rect& own) {
  SurroundingsFinder(*this, own).run();
}

bool Room::underlines_text(const pdf::Rect& rule) const {
  // Looks at all lines, not just those of the paragraph, since the rule may underline a neighbour.
  // Both ends must agree within 0.3 of the letter size: 3 at size 10.
  return std::ranges::any_of(lines_, [&](const Line& line) {
    const pdf::Rect box = content::bounds(turn_, line.box());
    const double slack = 0.3 * line.size;
    return std::abs(box.left - rule.left) < slack && std::abs(box.right - rule.right) < slack &&
           rule.top > box.bottom - slack && rule.bottom < box.top;
  });
}

/// Colours behind all lines, as of a marker pen, or pictures.
void Room::find_backgrounds() {
  const auto has_them = [&](size_t i) {
    const Line& line = lines_[i];
    return has_background(line.left, line.base) && has_background(line.right, line.base);
  };
  // `has_them` reads `backgrounds_` through `has_background`, so the boxes must be in place before
  // the lines are tested.
  for (const pdf::Rect& shade : page_.shades) backgrounds_.push_back(content::bounds(turn_, shade));
  // Shades are preferred; pictures are tried if even one line has an end off the shades. If they
  // fail too, the list is left empty, which `is_outside` takes as no limit.
  if (std::ranges::all_of(paragraph_.lines, has_them)) return;
  backgrounds_.clear();
  for (const ShownPicture& picture : page_.pictures)
    backgrounds_.push_back(
        content::bounds(turn_, content::common_part(picture.box(), picture.clip)));
  if (!std::ranges::all_of(paragraph_.lines, has_them)) backgrounds_.clear();
}

bool Room::is_on_colour(double x, double y) const {
  // The first glyph of the paragraph's first line stands for the whole text at each point asked
  // about. The paragraph needs at least one line, and that line a glyph.
  const Line& line = lines_[paragraph_.lines[0]];
  const size_t text = page_.glyphs[line.glyphs[0]].shown;
  const Cover* ground = page_.ground_of(text, line.place(x, y));
  return ground && !ground->white;
}

/// Text on a block of colour does not grow out of it.
void Room::stay_on_block(const pdf::Rect& own) {
  constexpr double least = 3, most_of_page = 0.7;
  const Line& last = lines_[paragraph_.lines.back()];
  const size_t text = page_.glyphs[last.glyphs[0]].shown;
  const Place middle = last.place((last.left + last.right) / 2, last.base + 0.3 * last.size);
  const Cover* block = page_.ground_of(text, middle);
  if (!block || block->white) return;
  const pdf::Rect box = content::bounds(turn_, block->box);
  // At size 10 on an area 800 high, blocks between 30 and 560 count. Lower ones are bars behind a
  // line or two, higher ones the colour of the page. The block must enclose the text on all four
  // sides, and it limits the bottom alone.
  if (box.height() > least * size_ && box.height() < most_of_page * area_.height() &&
      box.left < own.left && box.right > own.right && box.bottom < own.bottom && box.top > own.top)
    inside_.bottom = std::max(inside_.bottom, box.bottom);
}

/// White letters cannot be seen beside the colour that they stand on.
void Room::find_ground() {
  constexpr int bright = 0xe0;
  const auto is_white = [&](const Line& line) {
    const std::string& fill = page_.shown[page_.glyphs[line.glyphs[0]].shown].fill;
    if (fill.empty()) return false;
    const content::marks::Colour colour = seen_colour(fill);
    // The darkest channel decides, so a bright yellow with little blue is not white. A text
    // without a fill is not white either.
    return std::min({colour.red, colour.green, colour.blue}) >= bright;
  };
  // Both ends of each line must be on colour. One line outside shows that the text can do without
  // it, and the limit is dropped.
  is_white_on_colour_ = std::ranges::all_of(paragraph_.lines, [&](size_t i) {
    const Line& line = lines_[i];
    const double middle = line.base + 0.3 * line.size;
    return is_white(line) && is_on_colour(line.left, middle) && is_on_colour(line.right, middle);
  });
}

bool Room::has_background(double at, double base) const {
  // The ends may stick out by the slack, but the height has no tolerance: the box must enclose a
  // point inside the small letters.
  const double slack = 0.3 * size_, middle = base + 0.3 * size_;
  return std::ranges::any_of(backgrounds_, [&](const pdf::Rect& box) {
    return box.left < at + slack && box.right > at - slack && box.bottom < middle &&
           box.top > middle;
  });
}

bool Room::is_outside(double left, double right, double base) const {
  const double slack = 0.3 * size_;
  // An empty list means that no background was found, not that the line has left it. The two ends
  // may lie on different boxes.
  if (!backgrounds_.empty() && !(has_background(left, base) && has_background(right, base)))
    return true;
  if (is_white_on_colour_)
    for (const double y : {base - 0.1 * size_, base + small_letters * size_})
      if (!is_on_colour(left, y) || !is_on_colour(right, y)) return true;
  // At size 10 with a right limit of 300, a line to 302 stays in and one to 304 is outside. The
  // bottom allows just 1, and there is no upper limit.
  return left < inside_.left - slack || right > inside_.right + slack ||
         base < inside_.bottom - 0.1 * size_;
}

/// No half of a fraction is wider than the line between them.
void Room::find_fraction(const pdf::Rect& own) {
  constexpr double exact = 0.15, close = 1.6, thick = 0.12;
  // Half a fraction is a single line; a longer paragraph above a rule is ordinary text.
  if (paragraph_.lines.size() > 1) return;
  // The sums of the ends compare the middles without halving: text from 105 to 145 over a bar from
  // 100 to 150 gives 250 on both sides.
  const auto is_in_middle = [&](const pdf::Rect& bar, double left, double right) {
    return left > bar.left - exact * size_ && right < bar.right + exact * size_ &&
           std::abs(left + right - bar.left - bar.right) < 2 * exact * size_;
  };
  // Or behind a root or a bracket.
  constexpr double high = 2.4;
  const auto ends_there = [&](const pdf::Rect& bar) {
    return paragraph_.is_formula && own.left > bar.left - exact * size_ &&
           std::abs(own.right - bar.right) < exact * size_;
  };
  for (const Obstacle& obstacle : page_.obstacles) {
    const pdf::Rect bar = content::bounds(turn_, obstacle.box);
    if (obstacle.kind != Obstacle::Kind::Rule || bar.height() > thick * size_ ||
        !(is_in_middle(bar, own.left, own.right) || ends_there(bar)))
      continue;
    // Two links below each other: both are underlined.
    const auto is_underlined = [&](double left, double right, double at) {
      constexpr double near = 0.05;
      return std::ranges::any_of(page_.obstacles, [&](const Obstacle& other) {
        const pdf::Rect rule = content::bounds(turn_, other.box);
        return other.kind == Obstacle::Kind::Rule && std::abs(rule.top - at) < near * size_ &&
               std::abs(rule.left - left) < exact * size_ &&
               std::abs(rule.right - right) < exact * size_;
      });
    };
    // Measures how far the bar lies below the upper text and looks for a rule at that distance
    // below both. With bases at 112 and 100 and a bar at 110, rules at 110 and 98 make them two
    // underlined links.
    const auto are_links = [&](const Line& line) {
      const double below = std::max(line.base, own.bottom) - bar.top;
      return is_underlined(line.left, line.right, line.base - below) &&
             is_underlined(own.left, own.right, own.bottom - below);
    };
    const auto is_other_half = [&](const Line& line) {
      const bool is_below = line.base < bar.bottom;
      // The other half runs the same way, is visible and stands across the bar. A formula that
      // ends with the bar may be farther away, as roots and brackets make it taller.
      return dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 && !line.hidden &&
             is_below != (own.bottom < bar.bottom) &&
             std::abs(line.base - own.bottom) < (ends_there(bar) ? high : close) * size_ &&
             is_in_middle(bar, line.left, line.right) && !are_links(line);
    };
    // One of them is as wide as the line.
    const auto half = std::ranges::find_if(lines_, is_other_half);
    if (half == lines_.end()) continue;
    // Two links below each other are underlined both.
    const double upper = std::max(half->base, own.bottom), lower = std::min(half->base, own.bottom);
    // Looser than `are_links`: here the second rule need only share the bar's middle, not the ends
    // of the text. The bar cannot match itself, since the two bases lie too far apart for equal
    // distances.
    if (std::ranges::any_of(page_.obstacles, [&](const Obstacle& other) {
          const pdf::Rect line = content::bounds(turn_, other.box);
          return other.kind == Obstacle::Kind::Rule && line.height() < thick * size_ &&
                 std::abs(line.left + line.right - bar.left - bar.right) < 2 * exact * size_ &&
                 std::abs((upper - bar.top) - (lower - line.top)) < exact * size_;
        }))
      continue;
    // Several bars may apply, as in nested fractions, and the narrowest limits remain.
    inside_.left = std::max(inside_.left, bar.left);
    inside_.right = std::min(inside_.right, bar.right);
  }
}

/// The label of a ball, which may be painted with many circles, does not grow out of the largest.
void Room::stay_in_round(const pdf::Rect& own) {
  constexpr double exact = 0.15, highest = 12;
  pdf::Rect ball;
  // The widest circle wins among those around the text with the same middle: of two that are 40
  // and 60 wide, the second. The limit on height keeps out large circles that merely have text in
  // them.
  for (const pdf::Rect& it : page_.rounds)
    if (const pdf::Rect round = content::bounds(turn_, it);
        round.left < own.left && round.right > own.right && round.bottom < own.bottom &&
        round.top > own.top && round.height() < highest * size_ && round.width() > ball.width() &&
        std::abs(round.left + round.right - own.left - own.right) < 2 * exact * size_)
      ball = round;
  // Without a circle the limits must stay as they are; an empty box would close them.
  if (!(ball.width() > 0)) return;
  inside_.left = std::max(inside_.left, ball.left);
  inside_.right = std::min(inside_.right, ball.right);
}

/// Cells of one row, and the rest of a line behind a wide gap. What stands in another column begins
/// where more lines do.
void Room::find_neighbours(const pdf::Rect& own) {
  constexpr double widest_gap = 1.4, closest = 0.35, beside = 0.6;
  const Line& first = lines_[paragraph_.lines[0]];
  const auto runs_along = [&](const Line& line) {
    return !line.hidden && dot(line.along, first.along) > 0.99;
  };
  const auto begins_column = [&](const Line& line) {
    // One other line with nearly the same left end is enough. It tells the start of a column from
    // the rest of a broken line.
    return std::ranges::any_of(lines_, [&](const Line& other) {
      return &other != &line && runs_along(other) && std::abs(other.left - line.left) < 0.2 * size_;
    });
  };
  // Beside a note at the foot of the page, in larger letters.
  const auto is_page_number = [&](const Line& line) {
    return line.size > 1.1 * first.size &&
           line.text.find_first_not_of(U"0123456789") == line.text.npos;
  };
  for (size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    // Lines of the paragraph itself are skipped, or they would count as their own neighbours.
    if (!runs_along(line) || is_page_number(line) ||
        std::ranges::find(paragraph_.lines, i) != paragraph_.lines.end())
      continue;
    for (const size_t own_line : paragraph_.lines) {
      const Line& before = lines_[own_line];
      // What stands beside one of its lines is the next column for all of them.
      if (paragraph_.lines.size() > 1 && line.left > own.right &&
          std::abs(before.base - line.base) < beside * size_)
        next_column_ = std::min(next_column_, line.left - closest * size_);
      // From here on, what matters is a line on the same base that begins behind this one.
      if (std::abs(before.base - line.base) > 0.1 * size_ || line.left < before.right) continue;
      // A neighbour that begins well within the paragraph's width shares the base whatever the
      // gap. Otherwise the gap must be small, less than 14 at size 10, and no column may begin
      // there. A base can be entered more than once.
      if (line.left < own.right - size_ ||
          (line.left < before.right + widest_gap * size_ && !begins_column(line)))
        shared_bases_.push_back(before.base);
    }
  }
}

}  // namespace pdf_editor::text_edit
