/*
 * Answers questions about where a line or paragraph stands on its page: whether it looks like a
 * numbering, a header or a page title, and which left or right edge its neighbours suggest for it.
 * The functions compare it with the model's other lines and paragraphs and change nothing.
 * Tolerances are mainly multiples of the line's size, and two lines are comparable when their
 * directions nearly agree. Bases grow upwards, and a paragraph holds indices into the model's
 * lines.
 */
#include "pdf_engine/text_edit/text_places.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/content/marks/drawing.h"
#include "pdf_engine/text_edit/bonds.h"
#include "pdf_engine/text_edit/letter_kinds.h"
#include "pdf_engine/text_edit/named_colour.h"
#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

bool is_numbering(const PageModel& model, const Line& line) {
  constexpr double reach = 3;
  constexpr size_t longest = 5;
  if (line.text.find_first_not_of(U"0123456789.()") != line.text.npos) return false;
  return std::ranges::any_of(model.lines(), [&](const Line& other) {
    const double distance = std::abs(other.base - line.base);
    if (distance < 0.5 * line.size || distance > reach * line.size ||
        (other.along - line.along).length() > 0.01)
      return false;
    // Digits farther inside a line belong to its text, so the search stops after five glyphs, or
    // sooner where the line is shorter.
    const size_t start = std::min(longest, other.glyphs.size());
    return std::any_of(
        other.glyphs.begin(), other.glyphs.begin() + static_cast<long>(start), [&](size_t glyph) {
          const std::u32string& text = model.page.glyphs[glyph].text;
          return text.size() == 1 && u_isdigit(static_cast<UChar32>(text[0])) &&
                 std::abs(right_of(model.page, other, glyph) - line.right) < 0.05 * line.size;
        });
  });
}

// At size 10 on a page 600 wide, the line has to begin right of 450 and be less than 100 wide.
// Another line that begins within 5 of its left edge, or ends more than 15 beyond its right, shows
// that it is part of a column. Hidden lines count as well.
bool ends_header(const PageModel& model, const Line& line) {
  constexpr double longest = 10, slack = 0.5, overrun = 1.5, farthest_left = 0.75;
  // The page's area goes through the line's own turn, so that left and width are measured along
  // the text on turned pages, too.
  const Matrix turn = line.turn();
  const pdf::Rect page = content::bounds(turn, model.page.area);
  return line.right - line.left < longest * line.size &&
         line.left > page.left + farthest_left * page.width() &&
         std::ranges::none_of(model.lines(), [&](const Line& other) {
           return &other != &line && (other.along - line.along).length() < 0.01 &&
                  (std::abs(other.left - line.left) < slack * line.size ||
                   other.right > line.right + overrun * line.size);
         });
}

namespace {

/// "12       The title of the chapter"
bool is_beside_page_number(const PageModel& model, const Line& line) {
  constexpr double exact = 0.1, apart = 2;
  constexpr size_t longest = 4;
  // Of the two gaps at most one is positive, so the number may stand on either side. For the line
  // itself both are negative, and it can't be its own page number.
  return std::ranges::any_of(model.lines(), [&](const Line& other) {
    return !other.hidden && (other.along - line.along).length() < 0.01 &&
           std::abs(other.base - line.base) < exact * line.size && other.text.size() <= longest &&
           other.text.find_first_not_of(U"0123456789") == other.text.npos &&
           std::max(line.left - other.right, other.left - line.right) > apart * line.size;
  });
}

}  // namespace

// The line has to be in the middle, beside a page number, or begin beyond 40% of the page's width.
// Then the other visible lines of its direction must all be above it or all below it, with a clear
// distance.
bool is_page_title(const PageModel& model, const Line& line, Alignment alignment) {
  constexpr double farthest_left = 0.4, middle = 0.05, slack = 0.5;
  const bool is_numbered = is_beside_page_number(model, line);
  const double apart = is_numbered ? 1.5 : 2;
  const Matrix turn = line.turn();
  const pdf::Rect page = content::bounds(turn, model.page.area);
  // The difference of these sums is twice the distance between the two middles, hence the factor
  // 2: on a page 600 wide the line may be off by 30.
  const bool is_in_middle =
      alignment == Alignment::Center &&
      std::abs(line.left + line.right - page.left - page.right) < 2 * middle * page.width();
  if (!is_in_middle && !is_numbered && line.left < page.left + farthest_left * page.width())
    return false;
  bool is_above = false, is_below = false;
  for (const Line& other : model.lines()) {
    if (&other == &line || other.hidden || (other.along - line.along).length() > 0.01) continue;
    // In sizes of the line, and positive where the line is above the other: bases 700 and 670 at
    // size 12 give 2.5. Less than half a size counts as the same row, so a page number beside the
    // title doesn't decide anything.
    const double higher = (line.base - other.base) / line.size;
    if (std::abs(higher) < slack) continue;
    // Titles are larger than the text below them.
    if (std::abs(higher) < apart || (higher > 0 && line.size > 1.3 * other.size)) return false;
    (higher > 0 ? is_above : is_below) = true;
  }
  // Lines on both sides mean that it is in the midst of the text. Without a line on either side
  // there is nothing to head, and the answer is false, too.
  return is_above != is_below;
}

// Tells whether the rows in which the line would be set no longer suit a header. There must be at
// least one row, as the first is read without a check.
bool leaves_header(const PageModel& model, const Line& line, std::span<const Row> rows) {
  if (rows.size() > 1) return is_beside_page_number(model, line);
  // A slide with nothing but short lines in its middle has no margin that anybody knows.
  constexpr double longest = 20, exact = 0.1;
  // A short line has its own middle, so it is left out of the search for the margin below.
  const auto shares_middle = [&](const Line& other) {
    return other.right - other.left < longest * line.size &&
           std::abs(other.left + other.right - line.left - line.right) < 2 * exact * line.size;
  };
  double leftmost = INFINITY;
  for (const Line& other : model.lines())
    if (!other.hidden && (other.along - line.along).length() < 0.01 && !shares_middle(other))
      leftmost = std::min(leftmost, other.left);
  // The longest line of a picture, for example, tells nothing about margins.
  if (leftmost >= line.left)
    leftmost = content::bounds(line.turn(), model.page.area).left + line.size;
  // With a margin at 72 and size 10, a first word at 66 has left the header, one at 68 has not.
  return !rows[0].words.empty() && rows[0].words.front().left < leftmost - 0.5 * line.size;
}

// Three others are needed, so a stack has at least four lines with this one. They may be above or
// below it.
bool is_in_stack(const PageModel& model, const Line& line) {
  constexpr double around = 8, exact = 0.02;
  constexpr long several = 3;
  return std::ranges::count_if(model.lines(), [&](const Line& other) {
           return &other != &line && !other.hidden && (other.along - line.along).length() < 0.01 &&
                  std::abs(other.base - line.base) < around * line.size &&
                  std::abs(other.left - line.left) < exact * line.size &&
                  std::abs(other.size - line.size) < exact * line.size;
         }) >= several;
}

// Each line after the first votes for the left edges near its own, and the edge with most votes
// wins. The paragraph needs a second line, because the first of the rest is read at once.
double left_of_rest(const PageModel& model, const Paragraph& paragraph) {
  constexpr double exact = 0.1;
  const auto left = [&](size_t line) { return model.lines()[line].left; };
  const std::span rest = std::span(paragraph.lines).subspan(1);
  const double slack = exact * model.lines()[rest[0]].size;
  const auto alike = [&](size_t line) {
    return std::ranges::count_if(
        rest, [&](size_t other) { return std::abs(left(other) - left(line)) < slack; });
  };
  size_t best = rest[0];
  constexpr double little = 0.6;
  const double first = left(paragraph.lines[0]), in = left(best) - first;
  // A single line that is indented by less than 0.6 of its size says too little about an indent of
  // its own, so the first line's edge holds.
  if (rest.size() == 1 && in > 0 && in < little * model.lines()[best].size) return first;
  // With a first line at 72 and others at 90, 90 and 72, the result is 90. With just 90 and 72 the
  // votes are equal, and 72 wins because the first line begins there, too.
  for (const size_t line : rest)
    if (alike(line) > alike(best) ||
        (alike(line) == alike(best) && left(line) < left(best) - slack &&
         std::abs(left(line) - left(paragraph.lines[0])) < slack))
      best = line;
  return left(best);
}

// Takes the hanging indent from the nearest paragraph that begins at the same left edge in the
// same size. There is no value if none is found or the nearest one has no such indent.
std::optional<double> left_below(const PageModel& model, const Line& line) {
  constexpr double exact = 0.05, least = 0.7, most = 4;
  std::optional<double> left;
  double nearest = INFINITY;
  // "References": what stands behind another heading has rules of its own.
  const auto is_parted = [&](double base) {
    constexpr double larger = 1.05;
    // The product is negative where the heading is between both bases: for 500 and 400, one at 450
    // gives -50 * 50.
    return std::ranges::any_of(model.lines(), [&](const Line& other) {
      return other.size > larger * line.size && (other.along - line.along).length() < 0.01 &&
             std::abs(other.left - line.left) < exact * line.size &&
             (other.base - line.base) * (other.base - base) < 0;
    });
  };
  for (const Paragraph& paragraph : model.paragraphs) {
    if (paragraph.lines.size() < 2 || paragraph.ends_early[0]) continue;
    const Line &first = model.lines()[paragraph.lines[0]],
               &second = model.lines()[paragraph.lines[1]];
    const double distance = std::abs(first.base - line.base);
    if (distance >= nearest || (first.along - line.along).length() > 0.01 ||
        std::abs(first.left - line.left) > exact * line.size ||
        std::abs(first.size - line.size) > exact * line.size || is_parted(first.base) ||
        (has_marker(first) && !has_marker(line)))
      continue;
    // The nearest paragraph decides even if it has no usable indent: it then clears what a farther
    // one had set.
    nearest = distance;
    const double indent = std::abs(second.left - line.left);
    // At size 10, an indent between 7 and 40 counts. One below 0.5 counts just where both lines
    // have a marker, as in a list whose lines go on below the marker.
    const bool is_indented = indent > least * line.size && indent < most * line.size;
    const bool is_item = indent < exact * line.size && has_marker(line) && has_marker(first);
    left = is_indented || is_item ? std::optional(second.left) : std::nullopt;
  }
  return left;
}

// If a line could have taken the next word before the usual margin and isn't known to end early,
// the paragraph is narrower than its column, and its own right edge holds. With a margin at 500, a
// line ending at 440, a blank of 3 and a word of 30 reach just 473.
double right_in_column(const PageModel& model, const Paragraph& paragraph, const Room& room,
                       double blank) {
  const double margin = room.usual_margin(model.lines()[paragraph.lines[0]].left);
  for (size_t i = 1; i < paragraph.lines.size(); ++i) {
    const Line &above = model.lines()[paragraph.lines[i - 1]],
               &line = model.lines()[paragraph.lines[i]];
    const size_t last = line.sources[end_of_first_word(line.text) - 1];
    const double word = right_of(model.page, line, last) - line.left;
    if (!paragraph.ends_early[i - 1] && above.right + blank + word <= margin)
      return paragraph.right;
  }
  return std::max(paragraph.right, margin);
}

bool is_broken_by_hand(const PageModel& model, const Paragraph& paragraph, double blank) {
  constexpr double indent = 2, farthest = 10, alike = 0.05, beside = 0.5;
  const Line &first = model.lines()[paragraph.lines[0]],
             &last = model.lines()[paragraph.lines.back()];
  const auto is_like = [&](const Line& other) {
    return (other.along - first.along).length() < 0.01 && !other.hidden;
  };
  // Something to the right at the same height may be what made the lines short, so their breaks
  // prove nothing.
  const auto stands_behind = [&](const Line& other) {
    return is_like(other) && other.left > first.right &&
           other.base < first.base + beside * first.size &&
           other.base > last.base - beside * first.size;
  };
  if (std::ranges::any_of(model.lines(), stands_behind)) return false;
  for (size_t i = 1; i < paragraph.lines.size(); ++i) {
    const Line &above = model.lines()[paragraph.lines[i - 1]],
               &line = model.lines()[paragraph.lines[i]];
    const size_t end = std::min(line.text.find(U' '), line.text.size());
    const double word = right_of(model.page, line, line.sources[end - 1]) - line.left;
    // If the line above ends at 300, with a blank of 3 and a next word of 40, a similar line
    // nearby has to reach beyond 343 to show that the word would have fitted.
    const auto goes_farther = [&](const Line& other) {
      return is_like(other) && std::abs(other.size - line.size) < alike * line.size &&
             std::abs(other.base - line.base) < farthest * line.size &&
             std::abs(other.left - line.left) < indent * line.size &&
             other.right > above.right + blank + word;
    };
    // One break without such a witness is enough to refuse. A paragraph of one line has no breaks
    // and passes.
    if (std::ranges::none_of(model.lines(), goes_farther)) return false;
  }
  return true;
}

// At size 10 with the longer line ending at 200, the usual margin has to be beyond 320, and no
// other line may end beyond 170, as that would hint at a column's edge.
bool are_two_by_themselves(const PageModel& model, const Paragraph& paragraph, const Room& room) {
  constexpr double far = 12, indent = 3;
  if (paragraph.lines.size() != 2 || paragraph.has_edge || paragraph.alignment != Alignment::Left)
    return false;
  const Line &first = model.lines()[paragraph.lines[0]],
             &second = model.lines()[paragraph.lines[1]];
  const double right = std::max(first.right, second.right);
  const auto tells_of_column = [&](const Line& other) {
    return &other != &first && &other != &second && other.right > right - indent * first.size;
  };
  return room.usual_margin(first.left) > right + far * first.size &&
         std::ranges::none_of(model.lines(), tells_of_column);
}

bool hangs_behind_marker(const PageModel& model, const Line& line) {
  constexpr double next = 1.6, exact = 0.05;
  return std::ranges::any_of(model.lines(), [&](const Line& above) {
    if (above.hidden || (above.along - line.along).length() > 0.01 || above.base <= line.base ||
        above.base > line.base + next * line.size || !has_marker(above))
      return false;
    // The text begins at the first character after the marker that isn't a blank, for "1.  Text"
    // the fourth after the start. If there is none, the position is beyond all sources, and the
    // check of the size has to come before the access.
    const size_t words = above.text.find_first_not_of(U' ', above.text.find(U' '));
    return words < above.sources.size() && above.sources[words] != nothing &&
           std::abs(left_of(model.page, above, above.sources[words]) - line.left) <
               exact * line.size;
  });
}

// This concerns the left edge alone: the last word of each row has to end at or before it. Empty
// rows don't keep the line on the page, but a line that was already beyond the edge is not
// reported.
bool leaves_page(const PageModel& model, const Line& first, const std::vector<Row>& rows) {
  const Matrix turn = first.turn();
  const double edge = content::bounds(turn, model.page.area).left;
  return first.right > edge && std::ranges::all_of(rows, [&](const Row& row) {
           return row.words.empty() || row.words.back().left + row.words.back().width <= edge;
         });
}

// Returns the first word character in the font that has most of them, so a bold word before a
// longer plain text doesn't decide. Without word characters it is the line's first glyph, which
// has to exist.
size_t usual_letter(const PageText& page, const Line& line) {
  std::map<const ShownFont*, std::pair<int, size_t>> fonts;
  size_t usual = line.glyphs[0];
  int most = 0;
  for (const size_t glyph : line.glyphs) {
    const std::u32string& text = page.glyphs[glyph].text;
    if (text.empty() || !is_word_character(text[0])) continue;
    const auto font = page.shown[page.glyphs[glyph].shown].state.font.get();
    // The entry keeps the glyph with which its font was first met; later ones just raise the
    // count. On a tie, the font that reached the count first stays.
    auto& [count, first] = fonts.try_emplace(font, 0, glyph).first->second;
    if (++count > most) most = count, usual = first;
  }
  return usual;
}

// The edge comes from the nearest fitting justified paragraph within 40 sizes, provided the line
// doesn't already reach beyond it.
std::optional<double> right_of_justified(const PageModel& model, const Line& line) {
  constexpr double alike = 0.02, indent = 4, around = 40;
  const auto font_of = [&](const Line& it) {
    return model.page.shown[model.page.glyphs[usual_letter(model.page, it)].shown].state.font;
  };
  std::optional<double> right;
  double nearest = around * line.size;
  // Among ragged texts, one may be full by accident.
  size_t full = 0, ragged = 0;
  for (const Paragraph& other : model.paragraphs) {
    const Line& last = model.lines()[other.lines.back()];
    const double distance = std::abs(last.base - line.base);
    if (other.lines.size() < 2 || dot(last.along, line.along) < 1 - alike ||
        std::abs(last.size - line.size) > alike * line.size ||
        std::abs(last.left - line.left) > indent * line.size || font_of(last) != font_of(line))
      continue;
    if (other.alignment == Alignment::Left && !other.ends_early[0]) ragged += other.lines.size();
    if (other.alignment != Alignment::Justify || !other.has_edge) continue;
    // Lines are counted before the distance is checked, so that far paragraphs have a say in what
    // is usual, too. Justified ones of 5 and 4 lines outweigh 7 ragged lines, but not 9.
    full += other.lines.size();
    if (distance < nearest && line.right < other.right + alike * line.size)
      right = other.right, nearest = distance;
  }
  return full > ragged ? right : std::nullopt;
}

}  // namespace pdf_editor::text_edit
