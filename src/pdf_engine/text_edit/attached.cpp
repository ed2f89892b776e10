/*
 * Finds the drawn rules, coloured boxes and link areas of a page that belong to the letters of a
 * paragraph, and works out where they go once its words are set anew. keep_grounds_of_words comes
 * first: it rebuilds page.rules, and the records of attached_to hold indices into that vector and
 * page.links, so both must stay as they are until place_with has used the records. attached_to
 * tries the rules and links against the lines of the paragraph, mostly through lies_on, in a frame
 * turned along the line. A record keeps heights from the baseline and distances from the outer
 * letters, and place_with adds these to the new rows.
 */
#include "pdf_engine/text_edit/attached.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <ranges>

namespace pdf_editor::text_edit {
namespace {

/// "a_b", where a line between two letters is the third. It goes with the one before it.
std::optional<Attached> underscore(const pdf::Rect& box, const PageText& page, const Line& line) {
  // At size 10 an underscore is 2 to 8 wide and at most 1.7 high, and its top lies between 4 below
  // the baseline and 1 above it. Reach, 2 here, is the widest gap to a neighbouring underscore or
  // letter.
  const double size = line.size, reach = 0.2 * size;
  if (box.width() < 0.2 * size || box.width() > 0.8 * size || box.top > line.base + 0.1 * size ||
      box.top < line.base - 0.4 * size || box.height() > 0.12 * size + 0.5)
    return std::nullopt;
  // "__init__": all of them in a row.
  double first = box.left, end = box.right;
  const Matrix turn = line.turn();
  // Rules come in no particular order, so a pass may meet a far underscore before the near one
  // that leads to it. The passes go on until neither end of the row moves. The ends only move
  // outwards, so this comes to an end.
  for (bool is_more = true; is_more;) {
    is_more = false;
    for (const ShownRule& rule : page.rules) {
      const pdf::Rect other = content::bounds(turn, rule.box);
      constexpr double exact = 0.05;
      if (!rule.ground.empty() || std::abs(other.top - box.top) > exact ||
          std::abs(other.width() - box.width()) > exact)
        continue;
      if (std::abs(other.right - first) < reach && other.left < first)
        first = other.left, is_more = true;
      if (std::abs(other.left - end) < reach && other.right > end)
        end = other.right, is_more = true;
    }
  }
  // A letter that ends where the row begins wins over one that begins where the row ends. Only
  // when the first round finds none is the second tried, as for underscores at the start of a
  // word.
  for (const bool is_before : {true, false})
    for (const size_t glyph : line.glyphs) {
      const double from = left_of(page, line, glyph), to = right_of(page, line, glyph);
      if (std::abs(is_before ? first - to : from - end) > reach) continue;
      Attached found{.kind = Attached::Kind::Underscore,
                     .letters = {glyph},
                     .bottom = box.bottom - line.base,
                     .top = box.top - line.base,
                     .before = from - box.left,
                     .after = box.right - to};
      // With a letter on either side, the gaps to both are kept, so that place_with can still put
      // the underscore between the two words when the letter it goes with is gone.
      if (const auto next = std::ranges::find(line.glyphs, glyph) + 1;
          is_before && next != line.glyphs.end()) {
        found.behind = *next, found.from_before = box.left - to;
        found.to_behind = left_of(page, line, *next) - box.right;
        // Walks back through the sources from the letter to the start of its word, where an entry
        // of `nothing` or the start of the line ends it. The check for the first entry comes
        // before the step back, which would otherwise leave the vector. The letter has to stand in
        // line.sources.
        for (auto it = std::ranges::find(line.sources, glyph); *it != nothing; --it) {
          found.word.insert(*it);
          if (it == line.sources.begin()) break;
        }
      }
      return found;
    }
  return std::nullopt;
}

/// A rule a little below a heading, from its first letter to the last, or below what somebody
/// filled in behind a label. Others of that length make a table of it.
bool is_as_wide(const pdf::Rect& box, const PageText& page, const Line& line) {
  constexpr double farthest = 0.85, near = 0.15, exact = 0.03;
  const auto begins_with = [&](size_t glyph) {
    return std::abs(box.left - left_of(page, line, glyph)) < exact * line.size;
  };
  // At size 10 both ends may be 1.5 off the ends of the line. Failing that, the right end has to
  // match within 0.3 and the left end has to meet the start of some letter just as closely, as it
  // does behind a label.
  const bool is_whole = std::abs(box.left - line.left) <= near * line.size &&
                        std::abs(box.right - line.right) <= near * line.size;
  if (line.base - box.top > farthest * line.size ||
      (!is_whole && (std::abs(box.right - line.right) > exact * line.size ||
                     std::ranges::none_of(line.glyphs, begins_with))))
    return false;
  const Matrix turn = line.turn();
  // Those are no table whose words are all as long.
  const auto has_own_words = [&](const pdf::Rect& other) {
    // A rule has its own words if one visible letter begins at its left end and one ends at its
    // right end, both standing on or above it by at most 0.85 of the size. The whole page is
    // searched, since those words belong to other lines.
    bool begins = false, ends = false;
    for (const Glyph& glyph : page.glyphs) {
      const Place at{content::dot(line.along, glyph.origin), content::dot(line.up, glyph.origin)};
      if (at.y < other.top || at.y - other.top > farthest * line.size || glyph.is_blank()) continue;
      begins |= std::abs(at.x - other.left) < exact * line.size;
      ends |= std::abs(at.x + glyph.width - other.right) < exact * line.size;
    }
    return begins && ends;
  };
  constexpr double double_line = 0.35;
  // Another rule with the same ends speaks for a table, unless it is within 0.35 of the size: then
  // the two are strokes of one double line. The rule itself drops out in the same way, its
  // distance being 0. Only for a rule that is not as wide as the line do words of the other one's
  // own excuse it.
  return std::ranges::none_of(page.rules, [&](const ShownRule& rule) {
    const pdf::Rect other = content::bounds(turn, rule.box);
    return rule.ground.empty() &&
           std::abs(other.left - box.left) + std::abs(other.right - box.right) < 1 &&
           std::abs(other.bottom - box.bottom) > double_line * line.size &&
           (is_whole || !has_own_words(other));
  });
}

/// The lower one of two lines under the same letters, or a piece of it.
bool doubles_underline(const pdf::Rect& box, const PageText& page, const Line& line) {
  // lies_on alone refuses a rule whose middle is more than 0.4 of the size below the baseline. At
  // size 10, with the upper stroke from -3.8 to -3.3 and the lower from -4.8 to -4.3, the lower
  // middle is at -4.55, but the gap of 0.5 to the upper one, whose middle is at -3.55, lets it
  // pass.
  constexpr double exact = 0.05, apart = 0.2, lowest = 0.4;
  const Matrix turn = line.turn();
  return std::ranges::any_of(page.rules, [&](const ShownRule& rule) {
    const pdf::Rect other = content::bounds(turn, rule.box);
    return rule.ground.empty() && std::abs(other.left - box.left) < exact &&
           std::abs(other.right - box.right) < exact && other.bottom > box.top &&
           other.bottom - box.top < apart * line.size &&
           line.base - (other.bottom + other.top) / 2 <= lowest * line.size;
  });
}

/// The words that a colour lies behind, if it is as wide as they are.
std::optional<Attached> ground_of(const ShownRule& ground, const PageText& page, const Line& line) {
  const Matrix turn = line.turn();
  const pdf::Rect box = content::bounds(turn, ground.box);
  // Of white, nobody sees how far it goes.
  const double lowest = ground.hides_line ? 0.6 : 0.8, highest = ground.hides_line ? 3 : 2,
               margin = ground.hides_line ? 2 : 0.5, size = line.size;
  // At size 10 a colour has to be 8 to 20 high, begin no more than 1 above the baseline, reach at
  // least 5 above it and stick out of the line by at most 5. For one that hides the line these are
  // 6 to 30 high and 20 beside it.
  if (box.height() < lowest * size || box.height() > highest * size ||
      box.bottom > line.base + 0.1 * size || box.top < line.base + 0.5 * size ||
      box.left < line.left - margin * size || box.right > line.right + margin * size)
    return std::nullopt;
  Attached found{.kind = Attached::Kind::Ground};
  double left = INFINITY, right = -INFINITY;
  for (const size_t glyph : line.glyphs) {
    const double from = left_of(page, line, glyph), to = right_of(page, line, glyph);
    // A letter belongs to the box if its middle lies within it, so edges that cut slightly into a
    // neighbour do not take that along. lies_on and join_pieces go by the same rule.
    if ((from + to) / 2 < box.left || (from + to) / 2 > box.right) continue;
    if (page.glyphs[glyph].shown < ground.after) return std::nullopt;  // it hides the letter
    found.letters.insert(glyph);
    left = std::min(left, from), right = std::max(right, to);
  }
  found.bottom = box.bottom - line.base, found.top = box.top - line.base;
  constexpr double highest_marker = 1.5;
  // More than 1.5 times the size is too high for a marker, so such a box counts as a field, unless
  // it is one that hides the line.
  found.is_field = !ground.hides_line && box.height() > highest_marker * size;
  // A wider one needs to hide no more than the line behind the letters.
  constexpr double below = 0.3, above = 0.9;
  // At size 10 a box from 8 below the baseline to 14 above it is kept as 3 below to 9 above. Moved
  // with the words at its full height, it could cover the lines next to them.
  if (ground.hides_line) {
    found.bottom = std::max(found.bottom, -below * size);
    found.top = std::min(found.top, above * size);
  }
  // Positive where the box goes beyond the letters, negative where they stick out of it, which
  // they may by 0.1 of the size. Without letters both are infinite, so the test for an empty set
  // comes first.
  found.before = left - box.left, found.after = box.right - right;
  constexpr double overhang = -0.1;
  if (found.letters.empty() || std::min(found.before, found.after) < overhang * size ||
      std::max(found.before, found.after) > margin * size)
    return std::nullopt;
  return found;
}

/// Others of the same width above or below make a column of a table.
bool is_cell(const ShownRule& ground, const std::vector<ShownRule>& rules) {
  // Measured in units of the page and not of the letters, as two cells that touch do so at any
  // size of text.
  constexpr double same = 0.5;
  const auto are_near = [](double a, double b) { return std::abs(a - b) < same; };
  return std::ranges::any_of(rules, [&](const ShownRule& other) {
    const pdf::Rect &a = ground.box, &b = other.box;
    const bool is_above = are_near(a.left, b.left) && are_near(a.right, b.right) &&
                          (are_near(a.bottom, b.top) || are_near(a.top, b.bottom));
    // Boxes side by side count only when their colours differ. With the same colour they may be
    // pieces of one mark behind several words, and stands_in_row looks at those.
    const bool is_beside = are_near(a.bottom, b.bottom) && are_near(a.top, b.top) &&
                           (are_near(a.left, b.right) || are_near(a.right, b.left));
    return !other.ground.empty() && (is_above || (is_beside && other.ground != ground.ground));
  });
}

// Whether the box begins right behind a root sign, within 0.1 of the size. Such a bar belongs to
// what the root is taken of, so lies_on lets it be wide although it lies above the letters, and
// is_bar_of_next gives it to the line with the sign.
bool follows_root(const pdf::Rect& box, const PageText& page, const Line& line) {
  // Office programs have a sign of their own for it.
  constexpr std::u32string_view roots = U"√\ue08d";
  return std::ranges::any_of(line.glyphs, [&](size_t glyph) {
    const std::u32string& text = page.glyphs[glyph].text;
    return text.size() == 1 && roots.contains(text[0]) &&
           std::abs(right_of(page, line, glyph) - box.left) < 0.1 * line.size;
  });
}

/// One of many in a row, all alike. Those between two words go with the nearer one.
bool is_dash(const pdf::Rect& box, const PageText& page, const Line& line) {
  constexpr double exact = 0.05, farthest = 4;
  constexpr long fewest = 3;
  const Matrix turn = line.turn();
  // The rule counts itself, so two more like it are enough. They have to begin within four widths
  // of it: for a dash 3 wide, less than 12 to either side.
  return std::ranges::count_if(page.rules, [&](const ShownRule& rule) {
           const pdf::Rect other = content::bounds(turn, rule.box);
           return std::abs(other.bottom - box.bottom) < exact &&
                  std::abs(other.top - box.top) < exact &&
                  std::abs(other.width() - box.width()) < exact &&
                  std::abs(other.left - box.left) < farthest * box.width();
         }) >= fewest;
}

/// Dashes that run on beside the line are those of a frame.
bool is_dash_of_frame(const pdf::Rect& box, const PageText& page, const Line& line) {
  constexpr double exact = 0.05, farthest = 1, beside = 0.4;
  // What is wider than the letters are high is no dash, and the search over the page is spared.
  if (box.width() > line.size) return false;
  const Matrix turn = line.turn();
  std::vector<pdf::Rect> dashes;
  for (const ShownRule& rule : page.rules)
    if (const pdf::Rect other = content::bounds(turn, rule.box);
        rule.ground.empty() && std::abs(other.bottom - box.bottom) < exact &&
        std::abs(other.top - box.top) < exact && other.width() < line.size)
      dashes.push_back(other);
  // Sorted from left to right, one pass can follow the dashes to the right from gap to gap, and
  // one pass in reverse can follow them to the left. A gap as wide as the size of the line ends
  // the row.
  std::ranges::sort(dashes, {}, &pdf::Rect::left);
  double left = box.left, right = box.right;
  for (const pdf::Rect& dash : dashes)
    if (dash.right > right && dash.left - right < farthest * line.size) right = dash.right;
  for (const pdf::Rect& dash : std::views::reverse(dashes))
    if (dash.left < left && left - dash.right < farthest * line.size) left = dash.left;
  // The row as a whole decides, not the single dash: one right under a word still belongs to a
  // frame if its row goes on more than 0.4 of the size beyond either end of the line.
  return left < line.left - beside * line.size || right > line.right + beside * line.size;
}

/// One of the small boxes that make a picture, where the next one touches it above or below, or one
/// of the dots of an upright line.
bool is_tile(const pdf::Rect& box, const PageText& page, const Line& line) {
  constexpr double exact = 0.05, farthest = 1;
  // Ordinary underlines are far wider than high and leave here, before the rules of the page are
  // searched.
  if (box.width() > 2 * box.height()) return false;
  const Matrix turn = line.turn();
  return std::ranges::any_of(page.rules, [&](const ShownRule& rule) {
    const pdf::Rect other = content::bounds(turn, rule.box);
    // Above 0 the boxes are apart, near 0 they touch, below 0 they overlap. For boxes from 10 to
    // 12 and from 12 to 14 it is 0, which makes tiles. With the second from 15 to 17 it is 3,
    // which makes dots if the line is larger than that, as both are equally high.
    const double gap = std::max(other.bottom - box.top, box.bottom - other.top);
    const bool is_dot = std::abs(other.height() - box.height()) < exact && gap > 0;
    return std::abs(other.left - box.left) + std::abs(other.right - box.right) < exact &&
           (std::abs(gap) < exact || (is_dot && gap < farthest * line.size));
  });
}

/// The letter that a short bar stands over, a little to the right if it is slanted.
size_t letter_below(const pdf::Rect& bar, const PageText& page, const Line& line) {
  constexpr double widest = 0.6, lowest = 0.55, exact = 0.12;
  if (bar.width() > widest * line.size || bar.bottom < line.base + lowest * line.size)
    return nothing;
  // The bar may stick out of the letter by up to 0.12 of the size on each side. The sums of the
  // edges may differ by twice that, which means that the middles are at most 0.12 of the size
  // apart. Blanks are no such letters, and the first match is taken.
  const auto is_below = [&](size_t glyph) {
    const double left = left_of(page, line, glyph), right = right_of(page, line, glyph);
    return !page.glyphs[glyph].is_blank() && left < bar.left + exact * line.size &&
           right > bar.right - exact * line.size &&
           std::abs(left + right - bar.left - bar.right) < 2 * exact * line.size;
  };
  const auto found = std::ranges::find_if(line.glyphs, is_below);
  return found == line.glyphs.end() ? nothing : *found;
}

/// The line under an entry of the contents may reach the first of the dots behind it, which come
/// and go as the entry gets shorter and longer.
std::vector<size_t>::const_iterator first_of_dots(const pdf::Rect& rule, const PageText& page,
                                                  const Line& line) {
  constexpr std::ptrdiff_t fewest = 4;
  const auto is_dot = [&](size_t glyph) { return page.glyphs[glyph].text == U"."; };
  // The first letter whose middle lies behind the end of the rule. It and the three after it have
  // to be dots, or the text may just end with a full stop or an ellipsis.
  const auto end = std::ranges::find_if(line.glyphs, [&](size_t glyph) {
    return left_of(page, line, glyph) + right_of(page, line, glyph) > 2 * rule.right;
  });
  // The count is checked before the dots are, as fewer than four letters may be left. The end of
  // the line as the result means that no letter is left out.
  if (line.glyphs.end() - end < fewest || !std::all_of(end, end + fewest, is_dot))
    return line.glyphs.end();
  // Back from there to the first dot of the row. If the rule under "Intro......" ends below the
  // second dot, the search above stops at the third and this goes back to the first, so lies_on
  // takes only the letters of "Intro".
  return std::find_if_not(std::reverse_iterator(end), line.glyphs.rend(), is_dot).base();
}

/// It has no room of its own.
bool is_sign_of_letter(const Glyph& glyph) {
  return glyph.text.size() == 1 &&
         u_charType(static_cast<UChar32>(glyph.text[0])) == U_NON_SPACING_MARK;
}

/// The part of a line that a box lies on, if it lies on this line and no other.
std::optional<Attached> lies_on(const pdf::Rect& box, const PageText& page, const Line& line,
                                bool is_link) {
  // The height of the middle of the box above the baseline decides on the kind and most limits
  // below: negative is under the letters, positive is through or above them.
  const double size = line.size, middle = (box.bottom + box.top) / 2 - line.base;
  // Wholly beside the line, a rule is first tried as an underscore at its start or end. If it is
  // none, the other tests still follow, since they allow some overhang.
  if (!is_link && (box.right < line.left || box.left > line.right))
    if (auto found = underscore(box, page, line)) return found;
  // At size 10 a rule may be 1.7 high and go 4 beyond the line. Its middle may lie 4 below the
  // baseline, and deeper only if it is as wide as the text or the second stroke of a double
  // underline.
  if (!is_link && (box.height() > 0.12 * size + 0.5 || box.left < line.left - 0.4 * size ||
                   box.right > line.right + 0.4 * size ||
                   (middle < -0.4 * size && !is_as_wide(box, page, line) &&
                    !doubles_underline(box, page, line))))
    return std::nullopt;
  if (!is_link && (is_tile(box, page, line) || is_dash_of_frame(box, page, line)))
    return std::nullopt;
  const size_t accented = is_link ? nothing : letter_below(box, page, line);
  // At size 10 the middle of a rule may be up to 9.5 above the baseline, or 11.5 if it is a bar
  // over one letter, which may be a capital. The middle of a link has to be between 3 below and
  // 7.5 above, or the link belongs to another line.
  const double highest = is_link ? 0.75 : accented != nothing ? 1.15 : 0.95;
  if (middle > highest * size) return std::nullopt;
  if (is_link && middle < -0.3 * size) return std::nullopt;
  Attached found{is_link      ? Attached::Kind::Link
                 : middle < 0 ? Attached::Kind::Underline
                              : Attached::Kind::Strikethrough};
  double left = INFINITY, right = -INFINITY;
  const auto leading = is_link ? line.glyphs.end() : first_of_dots(box, page, line);
  for (auto it = line.glyphs.begin(); it != leading; ++it) {
    const double from = left_of(page, line, *it), to = right_of(page, line, *it);
    // A sign below the last letter may be drawn behind it.
    if (it != line.glyphs.begin() && is_sign_of_letter(page.glyphs[*it])) {
      // The sign follows the letter in front of it, whatever its own place says. As it is then in
      // the set itself, a second sign behind it follows, too. It does not count for the left and
      // right ends, which only letters with room of their own set.
      if (found.letters.contains(it[-1])) found.letters.insert(*it);
      continue;
    }
    if ((from + to) / 2 < box.left || (from + to) / 2 > box.right) continue;
    found.letters.insert(*it);
    left = std::min(left, from), right = std::max(right, to);
  }
  // A dash under the gap between two words lies below no letter and goes with the nearest. If the
  // letter stands from 43 to 48 and the dash from 50 to 52, before becomes -7 and after 4, which
  // place_with turns into 50 to 52 again as long as the letter stays.
  if (found.letters.empty() && !is_link && middle < 0 && is_dash(box, page, line)) {
    const auto distance = [&](size_t glyph) {
      return std::max(box.left - right_of(page, line, glyph),
                      left_of(page, line, glyph) - box.right);
    };
    const size_t nearest = *std::ranges::min_element(line.glyphs, {}, distance);
    found.letters.insert(nearest);
    left = left_of(page, line, nearest), right = right_of(page, line, nearest);
  }
  // Over a slanted letter the bar may be so far to the right that the middle of the letter is not
  // under it, and the loop above missed it.
  if (found.letters.empty() && accented != nothing) {
    found.letters.insert(accented);
    left = left_of(page, line, accented), right = right_of(page, line, accented);
  }
  if (found.letters.empty()) return is_link ? std::nullopt : underscore(box, page, line);
  // Drawings behind large letters have short and thin lines of their own.
  constexpr double shortest = 0.5, thinnest = 0.03;
  // At size 10 a rule under a single letter is dropped if it is shorter than 5, narrower than the
  // letter and thinner than 0.3. Bars over a letter and dashes in a row are often that short and
  // stay.
  if (!is_link && accented == nothing && found.letters.size() == 1 &&
      box.width() < std::min(shortest * size, right - left) && box.height() < thinnest * size &&
      !is_dash(box, page, line))
    return std::nullopt;
  // Heights are kept from the baseline and the ends from the outer letters, so the rule can follow
  // them to another row and another width.
  found.bottom = box.bottom - line.base, found.top = box.top - line.base;
  found.before = left - box.left, found.after = box.right - right;
  // Other texts may be part of the same link.
  const double far = 0.6 * size;
  // An end farther than 0.6 of the size from the letters stays where it is on the page. At size
  // 10, a link that begins at 30 with its first letter here at 50 keeps 30 as its left edge,
  // instead of moving a distance of 20 along with the letters.
  if (is_link && found.before > far) found.left = box.left, found.before = 0;
  if (is_link && found.after > far) found.right = box.right, found.after = 0;
  // Above letters only what is as wide as they are, such as the line of a root.
  const double reach = std::max(std::abs(found.before), std::abs(found.after));
  // More than 0.55 of the size above the baseline, the ends have to match the letters within a
  // quarter of the size. A rule over more than half of the line is refused even then, unless a
  // root sign stands in front of it.
  if (!is_link && middle > 0.55 * size &&
      (reach > 0.25 * size ||
       (box.width() > 0.5 * (line.right - line.left) && !follows_root(box, page, line))))
    return std::nullopt;
  return found;
}

/// A link as high as its cell is one of this line, too. The number in front of a note reaches into
/// the frame of its link.
bool has_other_lines(const pdf::Rect& link, const Line& line, const std::vector<Line>& lines) {
  constexpr double highest = 1.5, same = 0.5, beside = 0.2;
  // A link of up to 1.5 times the size is high enough for one line only, so the other lines need
  // not be searched.
  if (link.height() <= highest * line.size) return false;
  // Another visible line counts if the link holds its middle, overlaps it by more than 0.2 of the
  // size in width and has it on a clearly different baseline. Pieces of text on the same baseline
  // are no other lines.
  return std::ranges::any_of(lines, [&](const Line& other) {
    const pdf::Rect box = content::bounds(line.turn(), other.box());
    const double middle = (box.bottom + box.top) / 2;
    return !other.hidden && box.left < link.right - beside * line.size &&
           box.right > link.left + beside * line.size && middle > link.bottom &&
           middle < link.top && std::abs(other.base - line.base) > same * line.size;
  });
}

/// A link that lies over all lines of a text, and over nothing else.
std::optional<Attached> link_around(const pdf::Rect& link, const std::vector<Line>& lines,
                                    const Paragraph& paragraph) {
  constexpr double slack = 0.5;
  const Line &first = lines[paragraph.lines.front()], &last = lines[paragraph.lines.back()];
  const pdf::Rect box = content::bounds(first.turn(), link);
  Attached found{.kind = Attached::Kind::Link,
                 .bottom = box.bottom - last.base,
                 .top = box.top - first.base,
                 .before = INFINITY,
                 .after = INFINITY,
                 .is_around = true};
  // At size 10 the link has to end within 5 of the last baseline and begin 5 to 15 above the first
  // one. The paragraph needs at least one line for this, as its first and last are looked up
  // above.
  if (std::abs(found.bottom) > slack * first.size || found.top > (1 + slack) * first.size ||
      found.top < slack * first.size)
    return std::nullopt;
  for (size_t i = 0; i < lines.size(); ++i) {
    const Line& line = lines[i];
    const bool is_own = std::ranges::find(paragraph.lines, i) != paragraph.lines.end();
    const pdf::Rect text = content::bounds(first.turn(), line.box());
    // A visible line of another text inside the link means that it is not for this paragraph
    // alone. Half a size at the top and bottom is left out, so that neighbours that only touch the
    // link do no harm.
    if (!is_own && !line.hidden && text.left < box.right && text.right > box.left &&
        text.bottom < box.top - slack * first.size && text.top > box.bottom + slack * first.size)
      return std::nullopt;
    if (!is_own) continue;
    found.letters.insert(line.glyphs.begin(), line.glyphs.end());
    // The smallest distance over all lines is the one to the widest of them, and place_with
    // measures from the widest new row in the same way.
    found.before = std::min(found.before, line.left - box.left);
    found.after = std::min(found.after, box.right - line.right);
  }
  if (std::min(found.before, found.after) < -slack * first.size) return std::nullopt;
  return found;
}

/// The bar over a letter is exactly as wide as that.
bool covers_letter(const pdf::Rect& box, const PageText& page, const Line& line) {
  constexpr double exact = 0.04;
  return std::ranges::any_of(line.glyphs, [&](size_t glyph) {
    return std::abs(left_of(page, line, glyph) - box.left) < exact * line.size &&
           std::abs(right_of(page, line, glyph) - box.right) < exact * line.size;
  });
}

/// So is the one over what a root is taken of.
bool covers_letters(const pdf::Rect& box, const PageText& page, const Line& line) {
  // The ends may meet two different letters, unlike in covers_letter. In a long line some letter
  // is soon near by chance, so this is four times as exact.
  const double exact = 0.01 * line.size;
  return std::ranges::any_of(line.glyphs,
                             [&](size_t glyph) {
                               return std::abs(left_of(page, line, glyph) - box.left) < exact;
                             }) &&
         std::ranges::any_of(line.glyphs, [&](size_t glyph) {
           return std::abs(right_of(page, line, glyph) - box.right) < exact;
         });
}

/// What lies over the letters of a line may belong to the one above.
bool underlines_another(const pdf::Rect& box, const PageText& page, const std::vector<Line>& lines,
                        const Line& line) {
  const Matrix turn = line.turn();
  const pdf::Rect here = content::bounds(turn, box);
  const double height = (here.bottom + here.top) / 2;
  // Only what lies high over this line can be an underline of the one above, and a bar as wide as
  // one letter stays with that letter. The box comes as it is on the page and is turned here,
  // while is_bar_of_next expects it turned already.
  if (height - line.base < 0.55 * line.size || covers_letter(here, page, line)) return false;
  const bool is_root = follows_root(here, page, line), is_exact = covers_letters(here, page, line);
  return std::ranges::any_of(lines, [&](const Line& other) {
    // Only parallel lines that are not lower come into question. A rule that meets letters of this
    // line exactly goes to another only if it meets letters there as well.
    if (&other == &line || (other.along - line.along).length() > 0.01 || other.base < line.base ||
        (is_exact && !covers_letters(here, page, other)))
      return false;
    // Dashes lie under the gaps between words, too.
    constexpr double near = 0.4;
    if (!is_root && here.left > other.left - 0.1 && here.right < other.right + 0.1 &&
        here.width() < other.size && height < other.base && height > other.base - near * other.size)
      return true;
    // Otherwise the other line gets it only if lies_on would take it there as an underline, so
    // both lines are judged by the same limits.
    const auto found = lies_on(here, page, other, false);
    return found && found->kind == Attached::Kind::Underline;
  });
}

/// It lies over letters of the next line.
bool is_bar_of_next(const pdf::Rect& box, const PageText& page, const std::vector<Line>& lines,
                    const Line& line) {
  constexpr double lowest = 0.6, highest = 1.1;
  return std::ranges::any_of(lines, [&](const Line& other) {
    // Measured in sizes of the other line, since that may have smaller or larger letters. The rule
    // has to be 0.6 to 1.1 above its baseline. It then goes there if a root sign precedes it, or
    // if it fits letters there that closely and none here.
    const double height = (box.bottom - other.base) / other.size;
    return &other != &line && (other.along - line.along).length() < 0.01 && height > lowest &&
           height < highest &&
           (follows_root(box, page, other) ||
            (covers_letter(box, page, other) && !covers_letter(box, page, line)) ||
            (covers_letters(box, page, other) && !covers_letters(box, page, line)));
  });
}

// A rule deep below a line may have a second text under it, as in a fraction. Its ends are widened
// to that text, so that place_with does not make it shorter than the lower half when the upper one
// shrinks.
void find_lower_half(Attached& rule, const Line& line, const std::vector<Line>& lines) {
  constexpr double farthest = 1.2;
  for (const Line& other : lines) {
    // How far the other baseline is below the rule, at most 1.2 of the size. The line itself has a
    // negative distance, as the caller passes only rules below it, and is skipped.
    const double below = line.base + rule.bottom - other.base;
    if ((other.along - line.along).length() > 0.01 || below < 0 || below > farthest * line.size ||
        other.left < line.left - 0.3 * line.size || other.right > line.right + 0.3 * line.size)
      continue;
    rule.left = std::min(rule.left, other.left), rule.right = std::max(rule.right, other.right);
  }
}

/// The number below may begin right under the letters.
bool is_minus_of_another(const pdf::Rect& box, const std::vector<Line>& lines, const Line& line) {
  return std::ranges::any_of(lines, [&](const Line& other) {
    return &other != &line && (other.along - line.along).length() < 0.01 && is_minus(other, box);
  });
}

/// An upright line meets one of its ends.
bool is_side_of_frame(const pdf::Rect& box, const PageText& page, const Matrix& turn) {
  constexpr double slack = 1;
  return std::ranges::any_of(page.obstacles, [&](const Obstacle& obstacle) {
    // Browsers fill the page with white, up to its margin.
    if ((obstacle.kind != Obstacle::Kind::Rule && obstacle.kind != Obstacle::Kind::Edge) ||
        obstacle.unseen)
      return false;
    const pdf::Rect side = content::bounds(turn, obstacle.box);
    const double at = (side.left + side.right) / 2;
    // Upright is what is higher than wide and more than twice as high as the rule. It has to reach
    // the height of the rule and have its middle within 1 of either end. attached_to asks this
    // only for rules under all letters of the line.
    return side.height() > side.width() && side.height() > 2 * box.height() &&
           side.bottom < box.top + slack && side.top > box.bottom - slack &&
           std::min(std::abs(at - box.left), std::abs(at - box.right)) < slack;
  });
}

/// The upper edge of a table: upright lines go down from both of its ends.
bool is_top_of_table(const pdf::Rect& box, const PageText& page, const Line& line) {
  constexpr double slack = 1, lowest = 0.8;
  const Matrix turn = line.turn();
  // An upright rule at this end has to begin at the height of the edge and go down at least 0.8 of
  // the size, or 8 at size 10. Shorter ones are no sides of a row of cells.
  const auto has_side = [&](double at) {
    return std::ranges::any_of(page.obstacles, [&](const Obstacle& obstacle) {
      const pdf::Rect side = content::bounds(turn, obstacle.box);
      return obstacle.kind == Obstacle::Kind::Rule && side.height() > side.width() &&
             std::abs((side.left + side.right) / 2 - at) < slack && side.top > box.bottom - slack &&
             side.top < box.top + slack && side.bottom < box.bottom - lowest * line.size;
    });
  };
  return has_side(box.left) && has_side(box.right);
}

/// Browsers leave out what "g" and "(" need of an underline: all pieces are one line.
void join_pieces(Attached& rule, const PageText& page, const Line& line) {
  constexpr double exact = 0.05, widest = 1.2, most_of_it = 0.8;
  const Matrix turn = line.turn();
  pdf::Rect all = content::bounds(turn, page.rules[rule.index].box);
  // The colour of the first letter is needed below, so without letters there is nothing to compare
  // with.
  if (rule.letters.empty()) return;
  const auto colour_of = [&](size_t glyph) -> const std::string& {
    return page.shown[page.glyphs[glyph].shown].fill;
  };
  const auto hangs_into = [&](double from, double to) {
    constexpr std::u32string_view hanging = U"gjpqyçQJ,;()[]{}|/\\$@_";
    // Adds up how much of the gap lies under letters that go below the baseline. For a gap of 4
    // under a "g" that is 5 wide it is 4, more than the 3.2 needed. A gap under other letters
    // parts two underlines.
    double filled = 0;
    // "[Contents][Index]": two links, with brackets of another colour between them.
    for (const size_t glyph : line.glyphs)
      if (colour_of(glyph) == colour_of(*rule.letters.begin()) &&
          page.glyphs[glyph].text.find_first_of(hanging) != std::u32string::npos)
        filled += std::max(0., std::min(to, right_of(page, line, glyph)) -
                                   std::max(from, left_of(page, line, glyph)));
    return filled > most_of_it * (to - from);
  };
  const auto is_next = [&](const ShownRule& other, const pdf::Rect& box) {
    if (!other.ground.empty() || std::abs(box.bottom - all.bottom) > exact ||
        std::abs(box.top - all.top) > exact || box.width() < box.height())
      return false;
    // From the end of the left piece to the start of the right one, whichever of the two is new.
    // For 10 to 50 and 54 to 90 this is 50 to 54. Pieces that overlap give a negative gap and are
    // not joined.
    const double from = std::min(all.right, box.right), to = std::max(all.left, box.left);
    return to > from + exact && to - from < widest * line.size && hangs_into(from, to);
  };
  // A new piece moves the ends, and a rule that was too far away before may now be the next one.
  // No piece is taken twice, so the passes end.
  for (bool is_new = true; is_new;) {
    is_new = false;
    for (size_t i = 0; i < page.rules.size(); ++i) {
      const pdf::Rect box = content::bounds(turn, page.rules[i].box);
      if (i == rule.index || !is_next(page.rules[i], box) ||
          std::ranges::find(rule.pieces, i) != rule.pieces.end())
        continue;
      rule.pieces.push_back(i);
      all.left = std::min(all.left, box.left), all.right = std::max(all.right, box.right);
      is_new = true;
    }
  }
  if (rule.pieces.empty()) return;
  // The distances so far are those of the first piece. Letters and both ends are taken anew over
  // the whole width, or place_with would draw a line as short as that piece.
  double left = INFINITY, right = -INFINITY;
  for (const size_t glyph : line.glyphs) {
    const double from = left_of(page, line, glyph), to = right_of(page, line, glyph);
    if ((from + to) / 2 < all.left || (from + to) / 2 > all.right) continue;
    rule.letters.insert(glyph);
    left = std::min(left, from), right = std::max(right, to);
  }
  rule.before = left - all.left, rule.after = all.right - right;
}

/// A long line beside a text, to be filled in or made of dots.
std::optional<Attached> blank_beside(const pdf::Rect& box, const Line& line) {
  constexpr double near = 0.6, shortest = 4, deepest = 0.4;
  const double size = line.size;
  const bool is_behind = box.left > line.left;
  // At size 10 the gap to the text may be from -1, a slight overlap, to 6. The rule has to be at
  // least 40 long, which keeps underscores and dashes out.
  const double gap = is_behind ? box.left - line.right : line.left - box.right;
  if (gap < -0.1 * size || gap > near * size || box.width() < shortest * size ||
      box.height() > 0.15 * size || box.top > line.base + 0.1 * size ||
      box.bottom < line.base - deepest * size)
    return std::nullopt;
  // Both ends are kept as places on the page, together with the gap to the text. place_with moves
  // only the end next to the text, and the far one stays.
  return Attached{.kind = is_behind ? Attached::Kind::Blank : Attached::Kind::Leader,
                  .letters = {is_behind ? line.glyphs.back() : line.glyphs.front()},
                  .bottom = box.bottom - line.base,
                  .top = box.top - line.base,
                  .left = box.left,
                  .right = box.right,
                  .from_before = is_behind ? gap : 0,
                  .to_behind = is_behind ? 0 : gap};
}

}  // namespace

// Takes the colours that are no grounds of words, such as cells of a table, out of page.rules.
// Rules without a ground stay. What else the page holds of the kept colours is removed as well, so
// that a box that moves with its words is not also an obstacle to them.
void keep_grounds_of_words(PageText& page, const std::vector<Line>& lines) {
  // Cells may have lines between them. But words of one text stand on one line, and no colour of
  // words goes on far behind them.
  const auto stands_in_row = [&](const ShownRule& rule) {
    constexpr double same = 0.1, farthest = 1.5, wide = 3;
    const auto line_on = [&](const ShownRule& ground) -> const Line* {
      for (const Line& line : lines)
        if (!line.hidden && ground_of(ground, page, line)) return &line;
      return nullptr;
    };
    const Line* own = nullptr;
    return std::ranges::any_of(page.rules, [&](const ShownRule& other) {
      const pdf::Rect &a = rule.box, &b = other.box;
      // The free space between the two boxes, negative if they overlap. Boxes of the same colour
      // and height up to 1.5 times their height apart stand in one row.
      const double gap = std::max(a.left - b.right, b.left - a.right);
      if (other.ground != rule.ground || std::abs(a.bottom - b.bottom) > same ||
          std::abs(a.top - b.top) > same || gap < 0 || gap > farthest * a.height())
        return false;
      // Looked up only once there is a neighbour, since it tries the lines of the page, and then
      // kept for the neighbours that follow.
      if (!own) own = line_on(rule);
      const Line* another = line_on(other);
      // Two boxes behind different lines are cells. An empty neighbour counts only when it is more
      // than three times as wide as high: one 20 high and 70 wide is a cell without text, a small
      // one may be a blank with the colour of its words.
      return own && (another ? own != another : b.width() > wide * b.height());
    });
  };
  const auto belongs_to_words = [&](const ShownRule& rule) {
    return std::ranges::any_of(
        lines, [&](const Line& line) { return !line.hidden && ground_of(rule, page, line); });
  };
  // However well the words fill it, a cell with lines at both sides stays.
  const auto has_sides = [&](const ShownRule& rule) {
    constexpr double near = 1;
    // An upright rule within 1 of the edge that shares some height with the box. Here it is the
    // box as it is on the page, not turned along a line.
    const auto is_side = [&](double at) {
      return std::ranges::any_of(page.obstacles, [&](const Obstacle& it) {
        return it.kind == Obstacle::Kind::Rule && it.box.height() > it.box.width() &&
               it.box.bottom < rule.box.bottom + near && it.box.top > rule.box.top - near &&
               it.box.left < at + near && it.box.right > at - near;
      });
    };
    return is_side(rule.box.left) && is_side(rule.box.right);
  };
  // The kept rules go into a vector of their own, because the tests compare a rule with all
  // others. If rules vanished on the way, the last cell of a table would find no neighbours and
  // stay.
  std::vector<ShownRule> kept;
  for (const ShownRule& rule : page.rules)
    if (rule.ground.empty() || (belongs_to_words(rule) && !is_cell(rule, page.rules) &&
                                !stands_in_row(rule) && !has_sides(rule)))
      kept.push_back(rule);
  page.rules = std::move(kept);
  for (const ShownRule& rule : page.rules) {
    if (rule.ground.empty()) continue;
    constexpr double slack = 0.1;
    const pdf::Rect& box = rule.box;
    std::erase_if(page.obstacles, [&](const Obstacle& it) {
      return it.kind == Obstacle::Kind::Edge && it.box.left > box.left - slack &&
             it.box.right < box.right + slack && it.box.bottom > box.bottom - slack &&
             it.box.top < box.top + slack;
    });
    // The four differences together have to be below 0.1, so only a shade that is this very box
    // goes and larger ones around it stay.
    std::erase_if(page.shades, [&](const pdf::Rect& shade) {
      return std::abs(shade.left - box.left) + std::abs(shade.right - box.right) +
                 std::abs(shade.bottom - box.bottom) + std::abs(shade.top - box.top) <
             slack;
    });
    // Only a ground with an outline takes the drawings and shapes within it along. For a plain one
    // they may be something else that lies on the colour.
    if (rule.outline.empty()) continue;
    const auto is_part = [&](const pdf::Rect& it) {
      return it.left > box.left - slack && it.right < box.right + slack &&
             it.bottom > box.bottom - slack && it.top < box.top + slack;
    };
    std::erase_if(page.drawings, is_part);
    std::erase_if(page.shapes, is_part);
  }
}

// Goes through the paragraph line by line: first rules and grounds, then the minus, then the
// pieces of underlines, and the links last. Links around several lines and the letters of marks
// follow once all lines are done.
std::vector<Attached> attached_to(const PageText& page, const std::vector<Line>& lines,
                                  const Paragraph& paragraph) {
  std::vector<Attached> all;
  for (size_t i : paragraph.lines) {
    const Line& line = lines[i];
    const Matrix turn = line.turn();
    const pdf::Rect around = line.box();
    const double near = 0.6 * line.size, far = 1.2 * line.size;  // "__init__"
    const size_t first = all.size();
    // The index is one into page.links for a link and into page.rules otherwise, and the kind of
    // the record tells which. The box is compared as it is on the page first, and only what is
    // near gets turned.
    auto add = [&](const pdf::Rect& box, size_t index, bool is_link) {
      const double reach = is_link ? near : far;
      if (box.left > around.right + reach || box.right < around.left - reach ||
          box.bottom > around.top + reach || box.top < around.bottom - reach)
        return;  // there may be thousands
      if (is_link && has_other_lines(content::bounds(turn, box), line, lines)) return;
      auto found = lies_on(content::bounds(turn, box), page, line, is_link);
      // Lines to be filled in are tried only for a paragraph of one line. They are done here and
      // skip the tests below, which are about rules under or over letters.
      if (!found && !is_link && paragraph.lines.size() == 1)
        if (auto blank = blank_beside(content::bounds(turn, box), line)) {
          blank->index = index;
          all.push_back(std::move(*blank));
          return;
        }
      if (found && !is_link && found->top < -0.4 * line.size) find_lower_half(*found, line, lines);
      // A link counts as soon as lies_on takes it. A rule must also not be the minus of another
      // line, an underline of the one above, a bar of the next or part of a table or frame. A
      // strikethrough is not asked about the next line.
      if (found && (is_link || (!is_minus_of_another(content::bounds(turn, box), lines, line) &&
                                !underlines_another(box, page, lines, line) &&
                                (found->kind == Attached::Kind::Strikethrough ||
                                 !is_bar_of_next(content::bounds(turn, box), page, lines, line)) &&
                                // Words inside of a line may end at the edge of the page's colour.
                                (found->letters.size() < line.glyphs.size() ||
                                 !is_side_of_frame(content::bounds(turn, box), page, turn)) &&
                                !is_top_of_table(content::bounds(turn, box), page, line)))) {
        // A rule goes to the first line of the paragraph that takes it, alone or as a piece, or it
        // would be moved twice. A link may be recorded for several lines.
        const bool is_known = std::ranges::any_of(all, [&](const Attached& known) {
          return !is_link && known.kind != Attached::Kind::Link &&
                 (known.index == index ||
                  std::ranges::find(known.pieces, index) != known.pieces.end());
        });
        if (is_known) return;
        found->index = index;
        all.push_back(std::move(*found));
      }
    };
    // A line that begins with an added letter takes only rules from the same stream that do not
    // come before its text. What was drawn earlier was there without it and is none of its own.
    const auto lies_below_added = [&](const ShownRule& rule) {
      const size_t letter = line.glyphs.front();
      const ShownText& text = page.shown[page.glyphs[letter].shown];
      return page.is_added(letter) &&
             (rule.stream != text.stream || rule.span.start < text.span.start);
    };
    for (size_t k = 0; k < page.rules.size(); ++k) {
      if (lies_below_added(page.rules[k])) continue;
      if (page.rules[k].ground.empty()) {
        add(page.rules[k].box, k, false);
      } else if (auto ground = ground_of(page.rules[k], page, line)) {
        ground->index = k;
        all.push_back(std::move(*ground));
      }
    }
    // Only for a paragraph of one line, and only if no record has this rule yet. Links are left
    // out of the comparison, as their indices count another vector.
    if (const size_t minus = find_minus(page, lines, line);
        paragraph.lines.size() == 1 && minus != nothing &&
        std::ranges::none_of(all, [&](const Attached& it) {
          return it.kind != Attached::Kind::Link && it.index == minus;
        })) {
      const pdf::Rect box = content::bounds(turn, page.rules[minus].box);
      // For a minus from 40 to 46 in front of a line that begins at 48, before is 8 and to_behind
      // 2. If the line begins at 60 later, place_with puts it from 52 to 58.
      all.push_back({.kind = Attached::Kind::Minus,
                     .index = minus,
                     .letters = {line.glyphs.front()},
                     .bottom = box.bottom - line.base,
                     .top = box.top - line.base,
                     .before = line.left - box.left,
                     .to_behind = line.left - box.right});
    }
    std::set<size_t> joined;
    // An underline that an earlier one has taken up is passed over, or two pieces would take up
    // each other and both would be erased below.
    for (size_t k = first; k < all.size(); ++k)
      if (all[k].is_underline() && !joined.contains(all[k].index)) {
        join_pieces(all[k], page, line);
        joined.insert(all[k].pieces.begin(), all[k].pieces.end());
      }
    // Only the records of this line are looked at, from `first` on. The links of the line are not
    // among them yet, and have to come after this: a link whose index happened to be that of a
    // joined rule would be erased with it.
    all.erase(std::remove_if(all.begin() + static_cast<long>(first), all.end(),
                             [&](const Attached& it) { return joined.contains(it.index); }),
              all.end());
    for (size_t k = 0; k < page.links.size(); ++k) add(page.links[k].box, k, true);
  }
  // In a paragraph of one line lies_on has seen the links already. Marked ones are never taken as
  // a whole, since they go line by line and are put together below.
  for (size_t k = 0; k < page.links.size() && paragraph.lines.size() > 1; ++k)
    if (auto link = page.links[k].kind == LinkArea::Kind::Marked
                        ? std::nullopt
                        : link_around(page.links[k].box, lines, paragraph)) {
      link->index = k;
      all.push_back(std::move(*link));
    }
  // Lines of one mark belong together.
  std::map<std::pair<pdf::Reference, size_t>, std::set<size_t>> marked;
  // The kind is checked before page.links is read, as the index of any other record belongs to
  // page.rules. Null means that the record is no part of a mark.
  const auto mark_of = [&](const Attached& it) -> std::set<size_t>* {
    const bool is_marked =
        it.kind == Attached::Kind::Link && page.links[it.index].kind == LinkArea::Kind::Marked;
    return is_marked ? &marked[page.links[it.index].owner()] : nullptr;
  };
  // Two passes, because a record needs the letters of the whole mark, including those of lines
  // that come after its own.
  for (const Attached& it : all)
    if (auto* letters = mark_of(it)) letters->insert(it.letters.begin(), it.letters.end());
  for (Attached& it : all)
    if (const auto* letters = mark_of(it)) it.word = *letters;
  return all;
}

// Gives one box for each row that still has letters of the record, or a single one for the kinds
// handled first. The result is empty when none of its letters are left and no place between two
// words is found.
std::vector<pdf::Rect> place_with(const Attached& attached, const PageText& page,
                                  const std::vector<Row>& rows) {
  std::vector<pdf::Rect> places;
  if (attached.kind == Attached::Kind::Blank) {
    if (rows.empty() || rows.back().words.empty()) return places;
    const Row& row = rows.back();
    const double end = row.words.back().left + row.words.back().width + attached.from_before;
    // The right end stays, and the left one keeps its gap to the text but does not go back before
    // its old place. With a text that ends at 200 and a gap of 3, a line from 180 now begins at
    // 203. After a shorter text it begins at 180 again.
    return {{std::max(attached.left, end), row.base + attached.bottom, attached.right,
             row.base + attached.top}};
  }
  if (attached.kind == Attached::Kind::Leader) {
    if (rows.empty() || rows.front().words.empty()) return places;
    const Row& row = rows.front();
    // The mirror image of the above: the left end stays and the right one makes room for the first
    // word. When the words reach beyond its old start, the box shrinks to no width at that point.
    const double right = std::min(attached.right, row.words.front().left - attached.to_behind);
    return {{std::min(attached.left, right), row.base + attached.bottom, right,
             row.base + attached.top}};
  }
  if (attached.kind == Attached::Kind::Minus) {
    if (rows.empty() || rows.front().words.empty()) return places;
    const Row& row = rows.front();
    const double left = row.words.front().left;
    return {{left - attached.before, row.base + attached.bottom, left - attached.to_behind,
             row.base + attached.top}};
  }
  if (attached.is_around) {
    double left = INFINITY, right = -INFINITY;
    for (const Row& row : rows)
      if (!row.words.empty()) {
        left = std::min(left, row.words.front().left);
        right = std::max(right, row.words.back().left + row.words.back().width);
      }
    // Without any word the ends are still infinite the wrong way round, so there is nothing to go
    // around.
    if (left > right) return places;
    return {{left - attached.before, rows.back().base + attached.bottom, right + attached.after,
             rows.front().base + attached.top}};
  }
  // The bar over one letter goes with that, not with the words typed behind it.
  const auto is_that_letter = [&](const Letter& letter) {
    // A letter from the page is known by its glyph. One that was set anew has none and counts
    // through its anchor, but only if it is the same letter as before.
    return attached.letters.contains(letter.glyph == nothing ? letter.anchor : letter.glyph) &&
           (letter.glyph != nothing || letter.is_same);
  };
  const bool keeps_letter = attached.kind == Attached::Kind::Strikethrough &&
                            attached.letters.size() == 1 &&
                            std::ranges::any_of(rows, [&](const Row& row) {
                              return std::ranges::any_of(row.words, [&](const Word& word) {
                                return std::ranges::any_of(word.letters, is_that_letter);
                              });
                            });
  const bool is_marked = attached.kind == Attached::Kind::Link &&
                         page.links[attached.index].kind == LinkArea::Kind::Marked;
  // Finds the glyph on the page whose rules and links a letter inherits, or `nothing`. A letter
  // typed into a mark gets the first glyph of its passage, and only if the second belongs to the
  // mark, so the mark grows from within but not at its ends.
  const auto place_on_page = [&](const Letter& letter) {
    // What somebody marked does not grow by what is typed beside it.
    if (is_marked && letter.fresh && !letter.is_same && letter.in_place_of == nothing &&
        (letter.character != nothing || is_blank(letter.fresh->character)))
      return attached.word.contains(letter.passage[1]) ? letter.passage[0] : nothing;
    const bool may_be_new = attached.kind != Attached::Kind::Underscore && !keeps_letter;
    // A replacement takes over from the letter it stands for, and other new letters from their
    // anchor. Underscores, and bars whose one letter is still there, accept only a letter that is
    // the same.
    if (letter.in_place_of != nothing && may_be_new) return letter.in_place_of;
    return letter.glyph == nothing && (may_be_new || letter.is_same) ? letter.anchor : letter.glyph;
  };
  for (const Row& row : rows) {
    double left = INFINITY, right = -INFINITY;
    // The first is where the letters in front of the covered part end, the second where those
    // behind it begin. The fixed ends of a link or rule may not reach over either.
    double end_before = -INFINITY, next = INFINITY;  // of words that stand beside it now
    for (const Word& word : row.words)
      for (const Letter& letter : word.letters) {
        const size_t on_page = place_on_page(letter);
        // What is typed among the dots behind an entry is no part of its link.
        const bool is_apart = attached.kind == Attached::Kind::Link && left < right &&
                              next < INFINITY && letter.fresh && !letter.is_same &&
                              letter.in_place_of == nothing;
        // The set is asked first, because on_page may be `nothing`, which is no index into
        // page.glyphs.
        if (!attached.letters.contains(on_page) || page.glyphs[on_page].is_blank() || is_apart) {
          if (letter.fresh && is_blank(letter.fresh->character)) continue;
          const double at = word.left + letter.x;
          if (left > right) end_before = std::max(end_before, at + letter.width);
          next = std::min(next, at);
          continue;
        }
        // A covered letter follows, so what was found in between is enclosed and does not bound
        // the right end.
        next = INFINITY;
        // The row ends in front of the blank that was to part two words.
        if (letter.fresh && is_blank(letter.fresh->character) &&
            &letter == &row.words.back().letters.back())
          continue;
        left = std::min(left, word.left + letter.x);
        // An underscore behind its letter needs the new right end but the old width. If the letter
        // was 5 wide with the underscore right behind it, also 5 long, before is -5 and after 5.
        // With the letter now ending at 60, the underscore goes from 60 to 65, however wide the
        // letter is.
        right = std::max(right, word.left + letter.x + letter.width);
        // Behind a letter that is wider or narrower now.
        if (attached.kind == Attached::Kind::Underscore && attached.after > 0)
          left = right - page.glyphs[on_page].width;
      }
    // A line under the blank in front of a word does not go out of the column with it.
    const Word* first = row.words.empty() ? nullptr : &row.words.front();
    // True if the underline begins with the first word of the row and stuck out in front by more
    // than half of the gap before that word. With a gap of 3 and 2.8 of overhang it now begins at
    // the word itself.
    const bool had_blank = attached.is_underline() && first && left <= first->left &&
                           first->gap > 0 && attached.before > 0.5 * first->gap;
    // False for a row without covered letters, where the ends are still infinite. In the box
    // below, a fixed left end of 30 is used if the words in front end at 20, but not if they end
    // at 35. The right end works alike.
    if (left < right)
      places.push_back(
          {std::min(had_blank ? left : left - attached.before,
                    attached.left > end_before ? attached.left : left),
           row.base + attached.bottom,
           std::max(right + attached.after, attached.right < next ? attached.right : right),
           row.base + attached.top});
  }
  // "EV_CLEAR" becomes "E_CLEAR": it goes from one word to the other, wherever they are now.
  const auto is_rest = [&](const Word& word) {
    // One letter left of the word in front of the underscore is enough. It has to be directly
    // before a word that begins with the letter once behind the underscore, and the kept gaps then
    // give both ends.
    return std::ranges::any_of(word.letters, [&](const Letter& it) {
      return attached.word.contains(it.glyph == nothing ? it.anchor : it.glyph);
    });
  };
  if (places.empty() && attached.behind != nothing)
    for (const Row& row : rows)
      for (size_t i = 1; i < row.words.size(); ++i)
        if (const Word &word = row.words[i], &before = row.words[i - 1];
            word.letters.front().glyph == attached.behind && is_rest(before))
          places.push_back({before.left + before.width + attached.from_before,
                            row.base + attached.bottom, word.left - attached.to_behind,
                            row.base + attached.top});
  return places;
}

// One line under each row that has words, from the first word to the end of the last, gaps
// included. At size 10 it lies from 1.5 to 0.9 below the baseline, so it is 0.6 thick.
std::vector<pdf::Rect> new_underlines(const std::vector<Row>& rows, double size) {
  std::vector<pdf::Rect> places;
  for (const Row& row : rows)
    if (!row.words.empty())
      places.push_back({row.words.front().left, row.base - 0.15 * size,
                        row.words.back().left + row.words.back().width, row.base - 0.09 * size});
  return places;
}

}  // namespace pdf_editor::text_edit
