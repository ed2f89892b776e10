/*
 * Answers geometric questions about one paragraph and what surrounds it on the page: whether a
 * glyph is tied to something beside it, whether a mark or icon would be left behind, and whether a
 * place is already occupied. Everything is measured after turn_ is applied, so that text runs
 * along x and its base is a y value, and most tolerances are fractions of size_ or of the glyph's
 * own size. The paragraph's present lines serve as evidence: what its letters already touched or
 * crossed does not count as an obstacle. Only add_signs_between_letters() changes state, and
 * is_traced() reads what it adds.
 */
#include "pdf_engine/text_edit/room.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/layout.h"
#include "pdf_engine/text_edit/letter_heights.h"
#include "pdf_engine/text_edit/line_texts.h"
#include "pdf_engine/text_edit/look.h"

namespace pdf_editor::text_edit {

// Applies the linear part of turn_ alone, without its shift. For a quarter turn with a = 0, b =
// -1, c = 1 and d = 0, an origin at (100, 700) gives left 700, and base_of() gives -100.
double Room::left_of(size_t glyph) const {
  return dot({turn_.a, turn_.c}, page_.glyphs[glyph].origin);
}

// The width is added unturned, so it has to be a length along the text and not along the page's x
// axis.
double Room::right_of(size_t glyph) const {
  return left_of(glyph) + page_.glyphs[glyph].width;
}

double Room::base_of(size_t glyph) const {
  return dot({turn_.b, turn_.d}, page_.glyphs[glyph].origin);
}

// Judges by the first character only. A glyph without text counts as a sign as well, and the test
// for empty text must come first because front() needs a character.
bool Room::is_large_sign(size_t glyph) const {
  const std::u32string& text = page_.glyphs[glyph].text;
  return (text.empty() || !u_isalnum(static_cast<UChar32>(text.front()))) &&
         hangs_down(page_, glyph);
}

// Looks for letters or digits of visible lines outside the paragraph that stand under this sign.
// With size_ 10, their base has to be less than 5 away, and more than half of the other letter
// must be covered: for one from 100 to 106, more than 3.
bool Room::lies_over_letters(size_t glyph) const {
  constexpr double high = 0.5, shared = 0.5;
  const std::u32string& text = page_.glyphs[glyph].text;
  if (!text.empty() && u_isalnum(static_cast<UChar32>(text.front()))) return false;
  const double left = left_of(glyph), right = right_of(glyph), base = base_of(glyph);
  const auto is_below = [&](size_t other) {
    const std::u32string& letter = page_.glyphs[other].text;
    const double from = left_of(other), to = right_of(other);
    return !letter.empty() && u_isalnum(static_cast<UChar32>(letter.front())) &&
           std::abs(base_of(other) - base) < high * size_ &&
           std::min(to, right) - std::max(from, left) > shared * (to - from);
  };
  for (size_t i = 0; i < lines_.size(); ++i)
    if (!lines_[i].hidden && std::ranges::find(paragraph_.lines, i) == paragraph_.lines.end() &&
        std::ranges::any_of(lines_[i].glyphs, is_below))
      return true;
  return false;
}

/// Small boxes that are drawn among the words, such as "■". If some lie on letters, too, they are a
/// pattern behind the text.
void Room::add_signs_between_letters() {
  // Fractions of size_. At size 10 a box passes if it is 1.5 to 11 wide and 4 to 10 high, its
  // bottom is within 1.5 of the line's base, and it lies wholly between the line's ends.
  constexpr double narrowest = 0.15, widest = 1.1, lowest = 0.4, highest = 1, level = 0.15,
                   slack = 0.1;
  std::vector<pdf::Rect> signs;
  for (const pdf::Rect& figure : page_.figures) {
    const pdf::Rect box = content::bounds(turn_, figure);
    if (box.width() < narrowest * size_ || box.width() > widest * size_ ||
        box.height() < lowest * size_ || box.height() > highest * size_)
      continue;
    for (const size_t i : paragraph_.lines) {
      const Line& line = lines_[i];
      if (std::abs(box.bottom - line.base) > level * size_ || line.left > box.left ||
          line.right < box.right)
        continue;
      // One box that overlaps a glyph by more than the slack ends the whole method, not just the
      // search for this box. The boxes found so far are dropped with it.
      if (std::ranges::any_of(line.glyphs, [&](size_t glyph) {
            return std::min(right_of(glyph), box.right) - std::max(left_of(glyph), box.left) >
                   slack * size_;
          }))
        return;
      signs.push_back(box);
    }
  }
  // Stored only after all figures have passed, so an early return leaves drawn_letters_ as it was.
  // is_traced() can take these signs into account only if this ran before it.
  drawn_letters_.insert(drawn_letters_.end(), signs.begin(), signs.end());
}

// True if something drawn belongs to this glyph and would stay in place when the glyph changes: a
// shadow, a neighbouring letter that is a drawing, or a trace over the glyph itself. Sizes here
// come from the glyph and not from size_.
bool Room::is_traced(size_t glyph) const {
  if (page_.is_added(glyph)) return false;
  const Glyph& letter = page_.glyphs[glyph];
  const double size = page_.shown[letter.shown].size;
  const double left = left_of(glyph), right = left + letter.width;
  const double base = base_of(glyph);
  // Or its shadow is a picture.
  const auto is_shadow = [&](const pdf::Rect& on_page) {
    constexpr double blur = 0.8, highest = 2.4;
    const pdf::Rect box = content::bounds(turn_, on_page);
    // The shadow must belong to a whole line, so both of its ends are compared with the line's
    // ends. At size 10, a line from 100 to 200 matches a box that starts between 92 and 108 and
    // ends between 192 and 208.
    return box.height() < highest * size && box.bottom < base && box.top > base + 0.5 * size &&
           std::ranges::any_of(paragraph_.lines, [&](size_t i) {
             return std::abs(lines_[i].base - base) < 0.1 * size &&
                    std::abs(box.left - lines_[i].left) < blur * size &&
                    std::abs(box.right - lines_[i].right) < blur * size;
           });
  };
  if (std::ranges::any_of(page_.pictures, is_shadow, &ShownPicture::box) ||
      std::ranges::any_of(page_.blurs, is_shadow))
    return true;
  // The rest of its word would not follow.
  const auto touches = [&](const pdf::Rect& box) {
    constexpr double near = 0.1;
    // At size 10 the box starts between 3 below and 2 above the base and ends 4 to 10 above it, as
    // a letter would. It touches if its left edge is within 1 of the glyph's right edge, or the
    // other way round.
    return box.bottom > base - 0.3 * size && box.bottom < base + 0.2 * size &&
           box.top > base + 0.4 * size && box.top < base + size &&
           std::min(std::abs(box.left - right), std::abs(left - box.right)) < near * size;
  };
  if (std::ranges::any_of(drawn_letters_, touches)) return true;
  return std::ranges::any_of(traces_, [&](const pdf::Rect& box) {
    // Only the middle of the glyph has to be covered. For one from 100 to 106 the reach is 2.1, so
    // a box that starts before 102.1 and ends after 103.9 is enough. Its width has no upper limit.
    const double reach = 0.35 * letter.width;  // it may trace more letters
    return box.bottom > base - 0.35 * size && box.bottom < base + 0.1 * size &&
           box.top > base + 0.4 * size && box.left < left + reach && box.right > right - reach;
  });
}

// A drawn sign behind the glyph is left alone when no letter in the new rows ends where this glyph
// ended. It need not be the same glyph: any letter with that right edge on the same base keeps the
// sign attached.
bool Room::leaves_sign(size_t glyph, std::span<const Row> rows) const {
  constexpr double near = 0.35, into = 0.1, lowest = 0.35, highest = 0.95, exact = 0.05;
  if (page_.is_added(glyph)) return false;
  const Glyph& letter = page_.glyphs[glyph];
  const double size = page_.shown[letter.shown].size;
  const double right = left_of(glyph) + letter.width, base = base_of(glyph);
  const auto is_behind = [&](const pdf::Rect& box) {
    // Two shapes count: a raised mark, which at size 10 lies between 3.5 and 9.5 above the base,
    // and something wider than high that stands on the base, such as a row of dots.
    const bool is_raised = box.bottom > base + lowest * size && box.top < base + highest * size;
    const bool are_dots = box.width() > box.height() && std::abs(box.bottom - base) < exact * size;
    return box.left > right - into * size && box.left < right + near * size &&
           (is_raised || are_dots);
  };
  if (std::ranges::none_of(drawn_signs_, is_behind)) return false;
  return std::ranges::none_of(rows, [&](const Row& row) {
    return std::abs(row.base - base) < exact * size &&
           std::ranges::any_of(row.words, [&](const Word& word) {
             return std::ranges::any_of(word.letters, [&](const Letter& it) {
               return std::abs(word.left + it.x + it.width - right) < into * size;
             });
           });
  });
}

bool Room::is_piece_of_bracket(size_t glyph) const {
  constexpr double exact = 0.05, highest = 3;
  if (!hangs_down(page_, glyph)) return false;
  const double size = page_.shown[page_.glyphs[glyph].shown].size;
  const double left = left_of(glyph), base = base_of(glyph);
  // Goes through all glyphs of the page, since the pieces may have been read as different lines.
  // The lower limit on the distance also keeps the glyph from matching itself, as its own distance
  // is 0.
  for (size_t other = 0; other < page_.glyphs.size(); ++other)
    if (const double distance = std::abs(base_of(other) - base);
        distance > exact * size && distance < highest * size &&
        std::abs(left_of(other) - left) < exact * size && hangs_down(page_, other))
      return true;
  return false;
}

/// Small figures in the middle above or below a sum, which hangs down from its own place.
bool Room::breaks_bracket(const Row& row) const {
  // Concerns signs of more than 1.8 times size_ in a paragraph of at least two lines. True if the
  // row would move such a sign, or put a word over the place where it stands now.
  constexpr double high = 1.8, slack = 0.05;
  if (paragraph_.lines.size() < 2) return false;
  const auto is_high = [&](size_t glyph) {
    const std::u32string& text = page_.glyphs[glyph].text;
    return page_.shown[page_.glyphs[glyph].shown].size > high * size_ &&
           (text.empty() || !u_isalnum(static_cast<UChar32>(text.front())));
  };
  const auto meets = [&](size_t glyph) {
    const double left = left_of(glyph), right = left + page_.glyphs[glyph].width;
    return std::ranges::any_of(row.words, [&](const Word& word) {
      // If the word contains the sign, overlap with the old place is expected, so only a shift
      // counts: more than 0.5 at size 10. Other words are tested for overlap instead.
      const auto own = std::ranges::find(word.letters, glyph, &Letter::glyph);
      if (own != word.letters.end()) return std::abs(word.left + own->x - left) > slack * size_;
      return word.left < right - slack * size_ && word.left + word.width > left + slack * size_;
    });
  };
  return std::ranges::any_of(paragraph_.lines, [&](size_t line) {
    return std::ranges::any_of(lines_[line].glyphs,
                               [&](size_t glyph) { return is_high(glyph) && meets(glyph); });
  });
}

// Limits are a smaller line centred above or below the sign. For a sign of size 20 that means text
// below 17, with its middle within 12 of the sign's, and a base up to 18 above or 56 below, but
// not within 2 of the sign's own base.
bool Room::has_limits(size_t glyph) const {
  constexpr double small = 0.85, reach = 0.6, above = 0.9, below = 2.8;
  if (!is_large_sign(glyph) && !takes_limits(page_, glyph)) return false;
  const double size = page_.shown[page_.glyphs[glyph].shown].size;
  const double middle = left_of(glyph) + page_.glyphs[glyph].width / 2, base = base_of(glyph);
  return std::ranges::any_of(lines_, [&](const Line& line) {
    const pdf::Rect box = content::bounds(turn_, line.box());
    // Read before hidden is tested, so even a hidden line must have at least one glyph.
    const double lift = dot({turn_.b, turn_.d}, page_.glyphs[line.glyphs[0]].origin) - base;
    return !line.hidden && line.size < small * size && lift < above * size &&
           lift > -below * size && std::abs(lift) > 0.1 * size &&
           std::abs((box.left + box.right) / 2 - middle) < reach * size &&
           std::ranges::find(line.glyphs, glyph) == line.glyphs.end();
  });
}

/// A bracket that was read as a text of its own stands among these letters.
bool Room::parts_formula(double left, double right, double base) const {
  constexpr double above = 2.8;
  return std::ranges::any_of(lines_, [&](const Line& line) {
    // The paragraph's first line is recognised by its address in lines_, so the paragraph must not
    // be empty. Without this check a paragraph that is itself such a bracket could be found as its
    // own obstacle.
    if (line.hidden || line.glyphs.size() != 1 || !is_large_sign(line.glyphs[0]) ||
        &line == &lines_[paragraph_.lines[0]])
      return false;
    const double from = left_of(line.glyphs[0]), to = from + page_.glyphs[line.glyphs[0]].width;
    const double lift = base_of(line.glyphs[0]) - base;
    // The range reaches much farther up than down because a large sign hangs from its origin: its
    // base may be far above the letters it encloses.
    return from > left && to < right && lift > -0.5 * size_ && lift < above * size_;
  });
}

bool Room::has_accent(size_t glyph) const {
  constexpr double lowest = 0.15, highest = 0.95, of_sign = 0.6, widest = 1.6, shared = 0.5;
  const double left = left_of(glyph), width = page_.glyphs[glyph].width;
  // With size_ 10 and a glyph 5 wide, the mark must be narrower than 8, lie more than 1.5 above
  // the glyph's base, and have more than half of its own width over the glyph.
  const auto lies_over = [&](double from, double to, double lift, double most) {
    return lift > lowest * size_ && lift < most * size_ && to - from < widest * width &&
           std::min(to, left + width) - std::max(from, left) > shared * (to - from);
  };
  return std::ranges::any_of(lines_, [&](const Line& line) {
    if (line.hidden || is_large_sign(line.glyphs[0])) return false;
    const auto is_alnum = [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) != 0; };
    const pdf::Rect box = content::bounds(turn_, line.box());
    // A line without letters or digits is tested as one mark over its whole box. If it has some,
    // only its last glyph can be the mark, and with a lower upper limit.
    if (std::ranges::none_of(line.text, is_alnum))
      return lies_over(box.left, box.right, base_of(line.glyphs[0]) - base_of(glyph), highest);
    // Or the upper half of "≅", at the end of the text in front.
    const size_t last = line.glyphs.back();
    return last != glyph && is_sign(page_, last) &&
           lies_over(left_of(last), left_of(last) + page_.glyphs[last].width,
                     base_of(last) - base_of(glyph), of_sign);
  });
}

// The difference is absolute, so a small overlap counts as touching just like a small gap. Boxes
// without a base are ignored.
bool Room::touches_next(double right, double base) const {
  constexpr double close = 0.12, high = 0.5;
  return std::ranges::any_of(boxes_, [&](const Box& box) {
    return box.base && std::abs(*box.base - base) < high * size_ &&
           std::abs(box.box.left - right) < close * size_;
  });
}

// The base must agree more closely than in touches_next(), and boxes of 1.5 times size_ or higher
// are left out, such as a large initial at the start of a paragraph.
bool Room::touches_last(double left, double base) const {
  constexpr double close = 0.12, high = 0.3, of_initial = 1.5;
  return std::ranges::any_of(boxes_, [&](const Box& box) {
    return box.base && std::abs(*box.base - base) < high * size_ &&
           std::abs(left - box.box.right) < close * size_ && box.box.height() < of_initial * size_;
  });
}

// Finds an icon that followed the old text closely and would now stand alone behind a gap. An
// infinite next means that no own text follows, so the nearest box to the right on this base is
// used, or one that hangs across it.
bool Room::leaves_icon(double right, double next, double base) const {
  constexpr double hole = 0.4, close = 0.5, widest = 3;
  const bool is_own = std::isfinite(next);
  if (!is_own)
    for (const Box& box : boxes_)
      if (box.base && box.box.left > right &&
          (std::abs(*box.base - base) < 0.1 * size_ ||
           (box.hangs && box.box.bottom < base && box.box.top > base)))
        next = std::min(next, box.box.left);
  if (next - right < hole * size_ || !std::isfinite(next)) return false;
  double start = INFINITY, end = -INFINITY;
  // Joins all pictures, drawings and shades that lie in the gap into one range, since an icon may
  // consist of several pieces.
  const auto add = [&](const pdf::Rect& on_page) {
    const pdf::Rect box = content::bounds(turn_, on_page);
    if (box.left < right || box.right > next + 0.1 * size_ || box.bottom > base + 0.6 * size_ ||
        box.top < base + 0.1 * size_ || box.height() > widest * size_)
      return;
    start = std::min(start, box.left), end = std::max(end, box.right);
  };
  for (const ShownPicture& picture : page_.pictures) add(picture.box());
  for (const pdf::Rect& piece : page_.drawings) add(piece);
  for (const pdf::Rect& shade : page_.shades) add(shade);
  // If nothing was added, start and end still hold their infinities and end < start is what
  // returns false. Before foreign text, the icon must also stand close to that text.
  if (start - right < hole * size_ || end - start > widest * size_ || end < start ||
      (!is_own && next - end > close * size_))
    return false;
  // At size 10, old text ending at 197 and an icon from 200 to 210 are 3 apart, which is under 5.
  // If the new text ends at 150, the icon is left 50 behind it.
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    return std::abs(lines_[i].base - base) < 0.1 * size_ &&
           std::ranges::any_of(lines_[i].glyphs, [&](size_t glyph) {
             return std::abs(start - left_of(glyph) - page_.glyphs[glyph].width) < close * size_;
           });
  });
}

// True if the glyph is part of something that has to stay together: a bracket in pieces, a sign
// with limits, a frame that stands on the base, or a formula whose parts were read as separate
// boxes.
bool Room::holds(size_t glyph) const {
  const double left = left_of(glyph), right = left + page_.glyphs[glyph].width;
  const double base = base_of(glyph);
  if (is_piece_of_bracket(glyph) || has_limits(glyph)) return true;
  const double middle = (left + right) / 2;
  if (std::ranges::any_of(frames_, [&](const pdf::Rect& frame) {
        return frame.left < middle && frame.right > middle &&
               std::abs(frame.bottom - base) < 0.3 * size_;
      }))
    return true;
  constexpr double nearest = 0.1, farthest = 0.93, longest = 6, slack = 0.05;
  // The tests run in order for each box. A return of false only ends the work on this box, and the
  // next one is still tried.
  return std::ranges::any_of(boxes_, [&](const Box& box) {
    if (!box.base || box.reads_alone) return false;
    const double distance = std::abs(*box.base - base);
    // Parts of a formula were read as two lines, one in the other.
    const double shared = std::min(box.box.right, right) - std::max(box.box.left, left);
    // Must come before the limit on length, because the surrounding line may be much longer than
    // six sizes.
    if (distance <= nearest * size_ && shared > 0.8 * (right - left)) return true;
    if (box.box.width() > longest * size_) return false;
    // What follows a root stands under its line.
    constexpr double follows = 0.35;
    if (box.is_root && *box.base > base && distance < deepest_sign * size_ &&
        left > box.box.right - nearest * size_ && left < box.box.right + follows * size_)
      return true;
    // The bracket of what stands below hangs down from there.
    constexpr double below = 0.5;
    if (box.hangs && base - *box.base > below * size_) return false;
    // A degree sign or a mark stands raised right behind it.
    constexpr double small = 0.8, touches = 0.15;
    if (box.box.height() < small * size_ && *box.base > base + touches * size_ &&
        distance < farthest * size_ && std::abs(box.box.left - right) < touches * size_)
      return true;
    // Or it lies on the letter, as "c" in its circle.
    if (distance <= nearest * size_) return shared > 0.5 * box.box.width();
    // Raised or lowered parts, such as indices: at size 10 the bases differ by 1 to 9.3 and the
    // two overlap by more than 0.5 in width.
    return distance > nearest * size_ && distance < farthest * size_ &&
           box.box.left < right - slack * size_ && box.box.right > left + slack * size_;
  });
}

namespace {

/// How high the pieces of large brackets are that stand on their place.
constexpr double highest_piece = 1.4;

/// "⎛", "⎢", "⎦"
bool is_standing_piece(const PageText& page, size_t glyph) {
  const std::u32string& text = page.glyphs[glyph].text;
  return text.size() == 1 && text[0] >= U'\u239b' && text[0] <= U'\u23ad';
}

}  // namespace

// Gives the part of a glyph that must stay free, not its full box. The rectangle is built along
// the line, since a line may run in another direction than the paragraph, and is then turned into
// the common frame.
pdf::Rect Room::core_of(const Line& line, size_t glyph) const {
  const Glyph& letter = page_.glyphs[glyph];
  const double x = line.x(letter.origin), y = line.y(letter.origin);
  const Matrix frame{line.along.x, line.along.y, line.up.x, line.up.y, 0, 0};
  const ShownText& shown = page_.shown[letter.shown];
  double bottom = 0, top = small_letters;
  // Hanging is asked first, so a bracket piece that hangs down gets the space below its origin
  // even if its character is one of the standing pieces.
  if (hangs_down(page_, glyph))
    bottom = -deepest_sign, top = 0;
  else if (is_standing_piece(page_, glyph))
    top = highest_piece;
  // Swaps and negates both ends: exchange() stores -bottom in top and hands back the old top. A
  // range from 0 to 0.5 becomes -0.5 to 0.
  if (line.mirrored) bottom = -std::exchange(top, -bottom);
  return content::bounds(frame.then(turn_),
                         {x, y + bottom * shown.size, x + letter.width, y + top * shown.size});
}

// Compares glyph by glyph, so a gap between two old letters does not count as touched.
// was_crossed() takes the whole line from left to right instead.
bool Room::was_touched(const pdf::Rect& core, double slack) const {
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    return std::ranges::any_of(lines_[i].glyphs, [&](size_t glyph) {
      return meet(core_of(lines_[i], glyph), core, slack);
    });
  });
}

namespace {

/// From below the line to the top of a capital.
constexpr double on_base = 0.05;

}  // namespace

/// By the upper half of its capitals, too. The star of a note is not as high.
bool Room::was_crossed(const pdf::Rect& box) const {
  // If no line of the paragraph has a letter or digit, the band above the base is only on_base
  // high, so a rule higher up does not count as crossed.
  const bool is_text = has_letters();
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    const Line& line = lines_[i];
    const double high = is_text ? height_of(line.text) : on_base;
    return meet(box, {line.left, line.base - on_base * size_, line.right, line.base + high * size_},
                0);
  });
}

/// "a" may stand under a line that "d" would cross.
double Room::height_of(std::u32string_view text) {
  // Letters that reach below the base are in the list, as only the upper edge matters. "sun" gives
  // small_letters, "sind" gives capitals because of "i" and "d". Digits and other signs count as
  // capitals, and empty text as small letters.
  constexpr std::u32string_view low = U"acegmnopqrsuvwxyz ";
  return text.find_first_not_of(low) == text.npos ? small_letters : capitals;
}

bool Room::has_letters() const {
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    return std::ranges::any_of(lines_[i].text,
                               [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) != 0; });
  });
}

/// A letter of the text that was drawn as a line: it goes with the others.
bool Room::is_underscore(const pdf::Rect& rule) const {
  // The rule must be short, thin and close to the base, but may stick out past either end of the
  // line by 0.8 of size_.
  constexpr double beside = 0.8;  // "__init__" at the beginning of a line
  return rule.width() < 0.8 * size_ && rule.height() < 0.12 * size_ &&
         std::ranges::any_of(paragraph_.lines, [&](size_t i) {
           const Line& line = lines_[i];
           return rule.left > line.left - beside * size_ &&
                  rule.right < line.right + beside * size_ &&
                  std::abs(rule.top - line.base) < 0.25 * line.size;
         });
}

/// The text stands on this line, and goes on to.
bool Room::runs_under(const pdf::Rect& rule) const {
  // A tenth may be missing at each end: for a line from 100 to 200, the rule has to start before
  // 110 and end after 190.
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    const Line& line = lines_[i];
    const double end = 0.1 * (line.right - line.left);
    return rule.left < line.left + end && rule.right > line.right - end &&
           rule.bottom < line.base + size_ && rule.top > line.base - 0.1 * size_;
  });
}

// Checks the place of new text in two passes: first against the glyphs of other visible lines,
// then against what is drawn. The text itself only matters in the second pass, where it decides
// how high the place is.
bool Room::is_taken(double left, double right, double base, std::u32string_view text) const {
  const double slack = 0.08 * size_;
  constexpr double letters = 0.6;
  pdf::Rect core{left, base, right, base + letters * size_};
  for (size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    pdf::Rect box = content::bounds(turn_, line.box());
    // The box is enlarged by the farthest reach of large signs before the quick test. Otherwise a
    // line could be skipped although one of its brackets reaches into the place.
    box.top += highest_piece * line.size, box.bottom -= deepest_sign * line.size;
    if (line.hidden || !meet(core, box, slack) || is_watermark(line) ||
        std::ranges::find(paragraph_.lines, i) != paragraph_.lines.end())
      continue;
    for (const size_t glyph : line.glyphs)
      if (const pdf::Rect other = core_of(line, glyph);
          meet(core, other, slack) &&
          // Nobody knows exactly how far large signs hang down.
          !was_touched(other, hangs_down(page_, glyph) ? 0 : 0.5 * slack))
        return true;
  }
  // Nothing tells how close letters may come to a line in place of a star.
  constexpr double above_capitals = 0.05;
  // From here on core is no longer the band of 0.6 used against letters. It starts slightly below
  // the base and ends at the height that this text needs.
  core.bottom -= on_base * size_;
  core.top = base + (height_of(text) + (has_letters() ? 0 : above_capitals)) * size_;
  return std::ranges::any_of(drawn_, [&](const Drawn& it) {
    if (!meet(core, it.box, 0)) return false;
    if (it.is_area) {
      // Old letters reached into it at the same place, as into the frame above a row of a table.
      const double from = std::max(core.left, it.box.left), to = std::min(core.right, it.box.right);
      // Sums how much of the shared width the old letters on this base covered. If the area and
      // the new text share 100 to 120, more than 12 must have been covered. The maximum with 0
      // keeps letters outside that range from reducing the sum.
      const auto reached_it = [&](size_t i) {
        const Line& line = lines_[i];
        if (std::abs(line.base - base) > on_base * size_) return false;
        double covered = 0;
        for (const size_t glyph : line.glyphs)
          if (!page_.glyphs[glyph].is_blank())
            covered += std::max(0., std::min(to, right_of(glyph)) - std::max(from, left_of(glyph)));
        constexpr double most = 0.6;
        return covered > most * (to - from);
      };
      return !was_touched(it.box) && std::ranges::none_of(paragraph_.lines, reached_it);
    }
    // A rule along the whole old line is settled here: it is an obstacle only if the old text did
    // not cross it.
    if (runs_under(it.box)) return !was_crossed(it.box);
    // A line that ended at the old text may cross the new one.
    const double from = std::max(core.left, it.box.left), to = std::min(core.right, it.box.right);
    const double third = (to - from) / 3;
    // Only the middle third of the shared width is examined. An overlap from 100 to 130 leaves 110
    // to 120, so the old letters need not have reached the very end of the rule.
    const pdf::Rect part{from + third, std::max(core.bottom, it.box.bottom), to - third,
                         std::min(core.top, it.box.top)};
    // As high as capitals are, and right below the line, the old ones reached it, too.
    const bool is_inside = part.bottom <= base + small_letters * size_ && part.top >= base;
    // Within the height of small letters the single old glyphs are the evidence. Higher up, or
    // wholly below the base, their cores may not reach, so the band of the whole line is used.
    return is_inside ? !was_touched(part) : !was_crossed(part);
  });
}

}  // namespace pdf_editor::text_edit
