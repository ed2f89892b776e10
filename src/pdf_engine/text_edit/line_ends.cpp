#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/line_breaks.h"

namespace pdf_editor::text_edit {

/// Short lines that begin anew each, with room beside them.
bool ParagraphFinder::begins_anew(const Line& line, const Line& next,
                                  const Paragraph& paragraph) const {
  constexpr std::u32string_view open = U"-\u00ad,/";
  const bool goes_on = !u_isupper(static_cast<UChar32>(next.text[0])) &&
                       !u_isdigit(static_cast<UChar32>(next.text[0])) &&
                       (next.left <= line.left + 0.5 * line.size || has_marker(line));
  constexpr size_t a_few = 4;
  if (paragraph.has_edge || paragraph.alignment != Alignment::Left ||
      (goes_on && (paragraph.lines.size() > a_few || length_in_words(line.text) >= a_few)) ||
      open.find(line.text.back()) != open.npos)
    return false;
  constexpr double wide = 8, longest = 15, longest_verse = 25;
  const double width = (paragraph.right - line.left) / line.size;
  const double free = paragraph.right + wide * line.size;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  const bool has_room =
      width <= longest && free <= area.right - std::min(line.left - area.left, 0.2 * area.width());
  if (!has_room && (width > longest_verse || u_isULowercase(static_cast<UChar32>(next.text[0])) ||
                    !is_inside_column(line, free)))
    return false;
  // Nothing but the width of a frame or a picture would make prose so narrow.
  const pdf::Rect beside{paragraph.right, next.base, free, line.base + 0.5 * line.size};
  if (goes_on && std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
        const pdf::Rect box = content::bounds(turn, obstacle.box);
        return box.left < beside.right && box.right > beside.left && box.bottom < beside.top &&
               box.top > beside.bottom;
      }))
    return false;
  return std::ranges::none_of(near(next.base, line.base, line.size), [&](size_t i) {
    return same_frame(line, lines_[i]) && lines_[i].left > paragraph.right && lines_[i].left < free;
  });
}

/// "from  -4.9  to  2.8": several blanks, not behind a sentence, in a font whose letters are all
/// equally wide.
bool ParagraphFinder::has_typed_columns(const Line& line) const {
  constexpr double exact = 0.05;
  constexpr std::u32string_view stops = U".:;!?,";
  bool has_several = false;
  for (size_t i = 1; i + 1 < line.text.size(); ++i) {
    if (line.sources[i] != nothing || line.sources[i - 1] == nothing) continue;
    const double end = right_of(page_, line, line.sources[i - 1]);
    const double blanks = (left_of(page_, line, line.sources[i + 1]) - end) /
                          (end - left_of(page_, line, line.sources[i - 1]));
    if (std::abs(blanks - std::round(blanks)) > exact) return false;
    has_several |= blanks > 1.5 && !stops.contains(line.text[i - 1]);
  }
  return has_several;
}

/// Programs end their lines on purpose, however long the next one is.
bool ParagraphFinder::begins_code(const Paragraph& paragraph, size_t i) const {
  constexpr std::u32string_view signs = U"\\%#{}<@&$/|;";
  const size_t above = paragraph.lines[i - 1], line = paragraph.lines[i];
  const auto &upper = entries_[above], &lower = entries_[line];
  if (fills_column_with_squares(lines_[above], lines_[line], paragraph)) return false;
  if (upper.is_spread && lower.is_spread) return true;
  // A brace at the end of one line tells what all of them are.
  constexpr std::u32string_view braces = U"{}";
  if (upper.is_typewriter && lower.is_typewriter && upper.has_one_width && lower.has_one_width &&
      std::ranges::any_of(paragraph.lines, [&](size_t k) {
        return entries_[k].has_one_width && braces.contains(lines_[k].text.back());
      }))
    return true;
  // "else", "end if" and "done;" have lines of their own.
  constexpr std::u32string_view keywords[] = {U"begin", U"else", U"end",  U"endif",
                                              U"esac",  U"fi",   U"done", U"then"};
  constexpr double longest_end = 2;
  const std::u32string_view text = lines_[line].text;
  if (upper.has_one_width && lower.has_one_width && length_in_words(text) <= longest_end &&
      std::ranges::find(keywords, text.substr(0, text.find_first_of(U" ;"))) != std::end(keywords))
    return true;
  // Pieces of one long text in a program: "..." above "..."
  constexpr std::u32string_view quotes = U"\"'";
  if (upper.has_one_width && lower.has_one_width && quotes.contains(lines_[line].text[0]) &&
      lines_[above].text.back() == lines_[line].text[0] &&
      lines_[above].text[0] == lines_[line].text[0])
    return true;
  // Others end there where blanks were added to fill a column.
  if (upper.is_typewriter && upper.has_one_width && lower.has_one_width &&
      has_typed_columns(lines_[above]) && others_end_at(lines_[above].right, paragraph) == 0)
    return true;
  // Short lines hardly tell, but their font does.
  const bool is_same = upper.is_typewriter && lower.has_one_width && lower.font == upper.font;
  if (!lower.is_typewriter && !is_same) return false;
  // Full lines of a column may go on with a command.
  if (upper.is_typewriter && lines_[above].text.back() == U'\\') return true;
  const bool is_full = paragraph.has_edge && !lower.has_one_width &&
                       std::abs(lines_[above].right - paragraph.right) < 0.25 * lines_[above].size;
  constexpr std::u32string_view comments = U"#%";
  // "... instead of" above "/usr."
  const bool ends_sentence = !upper.is_typewriter && lines_[line].text.ends_with(U'.') &&
                             ends_in_sentence(lines_[above].text);
  if (ends_sentence) return false;
  const bool ends_comment = comments.find(lines_[above].text[0]) != comments.npos &&
                            lines_[line].text[0] != lines_[above].text[0];
  return (signs.find(lines_[line].text[0]) != signs.npos && !is_full) ||
         (upper.has_one_width && lower.has_one_width && ends_comment) ||
         (upper.is_typewriter && lower.has_one_width && (upper.is_code || lower.is_code));
}

/// "© 2010 Example", or a date below a title: "12 March 2014", "June 2014".
bool ParagraphFinder::is_imprint(std::u32string_view text) {
  if (text.starts_with(U"©") || text.starts_with(U"Copyright")) return true;
  constexpr size_t year = 4, longest = 20;
  if (text.size() > longest || text.size() < year || !u_isalnum(static_cast<UChar32>(text[0])) ||
      u_isULowercase(static_cast<UChar32>(text[0])))
    return false;
  const std::u32string_view last = text.substr(text.size() - year);
  return (last.starts_with(U"19") || last.starts_with(U"20")) &&
         last.find_first_not_of(U"0123456789") == last.npos &&
         (text.size() == year || text[text.size() - year - 1] == U' ') &&
         std::ranges::count(text, U' ') <= 2;
}

/// Nothing else tells where lines of a program end.
bool ParagraphFinder::is_code_line(const Line& line, const Line& next,
                                   const Paragraph& paragraph) const {
  const auto is_typewriter = [&](const Line& it) {
    return entries_[static_cast<size_t>(&it - lines_.data())].is_typewriter;
  };
  return !paragraph.has_edge && is_typewriter(line) && is_typewriter(next);
}

/// Other lines around go so much further, wherever they begin. One may have a long address.
bool ParagraphFinder::has_room_in_column(const Line& line, double room) const {
  constexpr double around = 30;
  constexpr long several = 2;
  const auto lines = near(line.base, line.base, around * line.size);
  return std::ranges::count_if(lines, [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(line, other) && other.left < line.right &&
                  other.right > line.right + room;
         }) >= several;
}

/// Others that begin where this long line does, or a little before, end there, too, and none goes
/// further.
bool ParagraphFinder::fills_column_around(const Line& line) const {
  constexpr double around = 30, shortest = 25, exact = 0.25, indent = 6, ragged = 1.5;
  constexpr int several = 2, many = 4;
  if (line.right - line.left < shortest * line.size) return false;
  int alike = 0, nearly = 0;
  for (const size_t i : near(line.base, line.base, around * line.size)) {
    const Line& other = lines_[i];
    if (&other == &line || !same_frame(line, other) || other.left > line.left + exact * line.size ||
        other.left < line.left - indent * line.size)
      continue;
    if (other.right > line.right + exact * line.size) return false;
    alike += other.right > line.right - exact * line.size;
    nearly += other.right > line.right - ragged * line.size;
  }
  return alike >= several || nearly >= many;
}

/// All lines that go on reach the edge: this one ends with its sentence, though the next word is
/// too long for what is left.
bool ParagraphFinder::ends_justified(const Line& line, const Line& next,
                                     const Paragraph& paragraph) const {
  constexpr std::u32string_view stops = U".:!?";
  constexpr double clearly = 0.4;
  return paragraph.alignment == Alignment::Justify && paragraph.has_edge &&
         paragraph.right - line.right > clearly * line.size && stops.contains(line.text.back()) &&
         begins_sentence(next.text) && !has_even_gaps(paragraph);
}

bool ParagraphFinder::begins_sentence(std::u32string_view text) {
  constexpr std::u32string_view quotes = U"\"'\u201c\u2018\u201e\u00ab(";
  if (quotes.contains(text.front()) && text.size() > 1) text.remove_prefix(1);
  return u_isUUppercase(static_cast<UChar32>(text.front())) != 0;
}

/// Below a short line of its own, as names are above what is said about them.
bool ParagraphFinder::hangs_out(const Line& line, const Line& next) const {
  constexpr double least = 0.7, exact = 0.1;
  return line.left > next.left + least * line.size &&
         std::ranges::any_of(near(line.base, line.base, 1.5 * line.size), [&](size_t i) {
           const Line& above = lines_[i];
           return same_frame(line, above) && above.base > line.base + 0.5 * line.size &&
                  std::abs(above.left - next.left) < exact * line.size && above.right < line.right;
         });
}

/// One word, and the texts below other such names are much shorter: they did not fill the column.
bool ParagraphFinder::is_name_below(const Line& line, const Line& next) const {
  constexpr double around = 12, much = 5, exact = 0.1;
  constexpr long several = 2;
  return !next.text.contains(U' ') &&
         std::ranges::count_if(near(line.base, line.base, around * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(line, other) && std::abs(other.left - line.left) < exact * line.size &&
                  other.right < line.right - much * line.size;
         }) >= several;
}

/// Names or addresses in the middle of a page, far from its edges: no column made them wrap.
bool ParagraphFinder::is_short_block(const Paragraph& paragraph, double needed) const {
  constexpr double much = 0.4;
  const Line& first = lines_[paragraph.lines[0]];
  const Matrix turn = first.turn();
  const double widest = much * content::bounds(turn, page_.area).width();
  return std::ranges::all_of(paragraph.lines, [&](size_t i) {
    const Line& line = lines_[i];
    const auto [left, right] = cell_of(line);
    return !u_isULowercase(static_cast<UChar32>(line.text[0])) && !std::isfinite(right - left) &&
           line.right - line.left + needed < widest &&
           std::ranges::none_of(near(line.base, line.base, 0.5 * line.size), [&](size_t k) {
             return k != i && same_frame(line, lines_[k]) && !lines_[k].hidden;
           });
  });
}

/// Authors, where they work, and what they wrote: no line needs the next one to be read.
bool ParagraphFinder::is_imprint_block(const Paragraph& paragraph) const {
  constexpr size_t fewest = 3, shortest_word = 5;
  constexpr std::u32string_view open = U",-(&:";
  for (const size_t i : paragraph.lines) {
    const std::u32string& text = lines_[i].text;
    if (u_isUUppercase(static_cast<UChar32>(text.front())) == 0) return false;
    const std::u32string_view last = std::u32string_view(text).substr(text.rfind(U' ') + 1);
    if (i != paragraph.lines.back() &&
        (open.contains(text.back()) ||
         (last.size() < shortest_word && u_isULowercase(static_cast<UChar32>(last.front())))))
      return false;
  }
  return paragraph.lines.size() >= fewest;
}

/// "aExtension  The extension", above "aClass      The class".
bool ParagraphFinder::stand_in_columns(const Line& line, const Line& next) const {
  constexpr double wide = 1.5, least = 0.4, exact = 0.05;
  if (std::abs(line.left - next.left) > exact * line.size) return false;
  const auto begins_behind_gap = [&](const Line& it, double gap, auto is_there) {
    for (size_t i = 1; i < it.glyphs.size(); ++i) {
      const double left = left_of(page_, it, it.glyphs[i]);
      if (left - right_of(page_, it, it.glyphs[i - 1]) > gap * it.size && is_there(left))
        return true;
    }
    return false;
  };
  return begins_behind_gap(next, wide, [&](double left) {
    return begins_behind_gap(
        line, least, [&](double other) { return std::abs(left - other) < exact * line.size; });
  });
}

/// Each line of a box begins anew, and left room for the first word of the next one: nothing but
/// their writer ended them.
bool ParagraphFinder::had_room_in_box(const Paragraph& paragraph) const {
  constexpr size_t most = 12;
  constexpr double clearly = 0.8, short_line = 15, of_box = 0.6;
  if (paragraph.lines.size() > most || paragraph.has_edge || paragraph.alignment != Alignment::Left)
    return false;
  for (size_t i = 1; i < paragraph.lines.size(); ++i) {
    const Line &line = lines_[paragraph.lines[i - 1]], &next = lines_[paragraph.lines[i]];
    const double edge = cell_right(line, next);
    constexpr std::u32string_view open = U"-\u00ad,/&";
    const double width = line.right - line.left;
    if (!std::isfinite(edge) ||
        (width > short_line * line.size && width > of_box * (edge - line.left)) ||
        u_isULowercase(static_cast<UChar32>(next.text[0])) || open.contains(line.text.back()) ||
        edge - line.right < width_of_first_word(next) + clearly * line.size ||
        std::ranges::any_of(near(next.base, line.base, 0.5 * line.size), [&](size_t k) {
          return same_frame(line, lines_[k]) && lines_[k].left > line.right &&
                 lines_[k].left < edge;
        }))
      return false;
  }
  return true;
}

/// Two lines that begin anew, and no sentence goes on from one to the other.
bool ParagraphFinder::are_two_titles(const Line& line, const Line& next) const {
  constexpr double exact = 0.1;
  constexpr std::u32string_view open = U",-\u00ad/&";
  const char32_t last = line.text[line.text.rfind(U' ') + 1];
  return std::abs(line.left - next.left) < exact * line.size && !open.contains(line.text.back()) &&
         begins_sentence(next.text) && !hangs_behind_marker(line, next) &&
         !pdf::fonts::may_go_on_between(line.text.back(), next.text.front()) &&
         (!u_isULowercase(static_cast<UChar32>(last)) || line.text.ends_with(U')'));
}

/// Nothing but white stands between a line and the margin of the page, which is as wide as the one
/// at the left: whatever made it end there, it was not the end of a column.
bool ParagraphFinder::is_free_to_margin(const Line& line, const Line& next, double needed) const {
  constexpr double more = 1, widest_margin = 0.2;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  const double right = std::max(line.right, next.right), end = right + needed + more * line.size;
  if (end > area.right - std::min(line.left - area.left, widest_margin * area.width()))
    return false;
  const pdf::Rect beside{right, next.base, end, line.base + 0.5 * line.size};
  return std::ranges::none_of(page_.obstacles,
                              [&](const Obstacle& obstacle) {
                                const pdf::Rect box = content::bounds(turn, obstacle.box);
                                return box.left < beside.right && box.right > beside.left &&
                                       box.bottom < beside.top && box.top > beside.bottom;
                              }) &&
         std::ranges::none_of(near(next.base, line.base, line.size), [&](size_t i) {
           return same_frame(line, lines_[i]) && lines_[i].right > right && lines_[i].left < end;
         });
}

/// "... and type:" above a command or a number, which is no sentence that goes on.
bool ParagraphFinder::begins_example(const Line& line, const Line& next,
                                     const Paragraph& paragraph) const {
  constexpr double clearly = 0.6;
  constexpr std::u32string_view stops = U".:?!", open = U"([{<\"'“”„‚‘’«»‹›$€£¥§";
  if (paragraph.alignment != Alignment::Left || !stops.contains(line.text.back()) ||
      next.text.starts_with(U"//"))
    return false;
  if (line.text.back() == U':' && next.left > line.left + clearly * line.size &&
      !hangs_behind_marker(line, next))
    return true;
  // "Art." above "5 of the law" is none.
  constexpr size_t longest = 4;  // with its stop
  constexpr double shortest = 20;
  const size_t last = line.text.rfind(U' ') + 1;
  if (line.text.ends_with(U'.') && line.text.size() - last <= longest &&
      is_letter(line.text[last]) && u_isdigit(static_cast<UChar32>(next.text.front())) &&
      line.right - line.left > shortest * line.size)
    return false;
  return paragraph.lines.size() == 2 && !is_letter(next.text.front()) &&
         !open.contains(next.text.front());
}

namespace {

/// "... and Miller, “Basic" goes on.
bool leaves_quote_open(std::u32string_view text) {
  constexpr std::u32string_view quotes = U"\u201c\u201e\u00ab(", ends = U"\u201d\u201c\u00bb)";
  for (size_t i = 0; i < quotes.size(); ++i)
    if (const size_t last = text.rfind(quotes[i]);
        last != text.npos && text.find(ends[i], last + 1) == text.npos &&
        (quotes[i] != U'\u201c' || !text.contains(U'\u201e')))
      return true;
  return false;
}

}  // namespace

/// A few lines with nothing but white beside them, and this one could be the first of its text: had
/// the one above gone on, its next word would stand there.
bool ParagraphFinder::begins_beside_white(const Line& line, const Line& next,
                                          const Paragraph& paragraph, double needed) const {
  constexpr size_t a_few = 3;
  constexpr double longest = 24;
  const auto is_small = [](char32_t c) { return u_isULowercase(static_cast<UChar32>(c)) != 0; };
  // Sentences below each other may be a paragraph. "version" above "1.0.5" goes on.
  constexpr std::u32string_view stops = U".:!?\\_=", quotes = U"\"\u201e\u201c\u00ab";
  constexpr char32_t first_square = 0x2e80;
  const bool is_open = ends_openly(line.text) && !line.text.ends_with(U')');
  const bool may_begin =
      !is_small(next.text.front()) && !is_open && !stops.contains(line.text.back()) &&
      !quotes.contains(next.text.front()) && line.text.back() < first_square &&
      !(u_isdigit(static_cast<UChar32>(next.text.front())) && is_small(line.text.back()));
  const Entry &upper = entries_[static_cast<size_t>(&line - lines_.data())],
              &lower = entries_[static_cast<size_t>(&next - lines_.data())];
  const bool is_heading = upper.font == font_of(line.glyphs.back()) &&
                          !lower.fonts.contains(upper.font) && begins_sentence(next.text);
  const bool is_prose =
      !is_heading && line.right - line.left > longest * line.size && is_letter(line.text.back());
  // A name above where it belongs, as in an index.
  constexpr double indent = 0.7;
  const bool is_indented = next.left > line.left + indent * line.size;
  const bool is_name = is_indented && !line.text.contains(U' ');
  // "Usage:"
  const bool is_label = begins_sentence(next.text) && !next.text.contains(U' ') &&
                        next.text.ends_with(U':') && !line.text.ends_with(U',');
  // Two lines hardly tell that they fill a column.
  const bool is_ragged = paragraph.alignment != Alignment::Justify || is_heading ||
                         (paragraph.lines.size() == 2 && is_indented && line.text.ends_with(U')'));
  return paragraph.lines.size() <= a_few && is_ragged &&
         ((may_begin && !is_prose && !leaves_quote_open(line.text)) || is_name || is_label) &&
         !pdf::fonts::may_go_on_between(line.text.back(), next.text.front()) &&
         is_free_to_margin(line, next, needed);
}

/// What a function does stands in front of its name, in each row.
bool ParagraphFinder::stand_before_names(const Line& line, const Line& next) const {
  constexpr double exact = 0.1;
  const auto name_behind = [&](const Line& it) {
    const Line* found = nullptr;
    for (const size_t i : near(it.base, it.base, exact * it.size))
      if (const Line& other = lines_[i];
          same_frame(it, other) && other.left > it.right && (!found || other.left < found->left))
        found = &other;
    const bool is_name = found && found->text.find(U'(') < found->text.find(U' ') &&
                         found->text.ends_with(U')') &&
                         entries_[static_cast<size_t>(found - lines_.data())].is_typewriter;
    return is_name ? found->left : INFINITY;
  };
  return !entries_[static_cast<size_t>(&line - lines_.data())].is_typewriter &&
         std::abs(name_behind(line) - name_behind(next)) < exact * line.size;
}

/// The word behind a wide gap belongs to the same line, so none from below goes in between.
bool ParagraphFinder::goes_on_behind_gap(const Line& line, const Line& next) const {
  constexpr double farthest = 2.5, exact = 0.02;
  // "Methods for" goes on with a name in another font.
  constexpr double closer = 1.3;
  const auto goes_on_with = [&](const Line& other) {
    return font_of(other.glyphs.front()) == font_of(line.glyphs.back())
               ? !other.text.contains(U' ') &&
                     u_isULowercase(static_cast<UChar32>(other.text.front()))
               : other.left < line.right + closer * line.size && is_letter(line.text.back()) &&
                     ends_openly(line.text) && is_letter(other.text.front());
  };
  const auto stands_behind = [&](size_t i) {
    const Line& other = lines_[i];
    return same_frame(line, other) && other.left > line.right &&
           other.left < line.right + farthest * line.size &&
           std::abs(other.size - line.size) < exact * line.size && goes_on_with(other);
  };
  return std::ranges::any_of(near(line.base, line.base, exact * line.size), [&](size_t i) {
    return stands_behind(i) &&
           std::ranges::none_of(near(next.base, next.base, 0.3 * next.size), [&](size_t k) {
             return same_frame(next, lines_[k]) && overlap(lines_[k], lines_[i]) > 0;
           });
  });
}

/// Hanging out below the end of another one, as the next line tells: it has the indent of that end.
bool ParagraphFinder::begins_reference(const Line& line, const Line& next) const {
  constexpr double least = 0.7, exact = 0.1;
  const double below = 2 * next.base - line.base;
  return line.text.ends_with(U'.') && begins_sentence(next.text) &&
         next.left < line.left - least * line.size && next.right > line.right - line.size &&
         std::ranges::any_of(near(below, below, exact * line.size), [&](size_t i) {
           return same_frame(line, lines_[i]) &&
                  std::abs(lines_[i].left - line.left) < exact * line.size;
         });
}

/// "2002  A prize" above "since 2009  Head of it".
bool ParagraphFinder::stand_behind_labels(const Line& line, const Line& next) const {
  constexpr double widest = 10, exact = 0.1;
  constexpr size_t shortest = 4;  // those of lines are less
  const Line *label = text_before(line), *below = text_before(next);
  const auto is_short = [&](const Line& it) {
    return it.text.size() >= shortest && it.right - it.left < widest * line.size;
  };
  return label && below && begins_sentence(next.text) && !ends_openly(line.text) &&
         std::abs(label->left - below->left) < exact * line.size &&
         std::abs(line.left - next.left) < exact * line.size && is_short(*label) &&
         is_short(*below);
}

/// Or behind other short lines, both at one place, as in the key of a chart.
bool ParagraphFinder::stand_behind_arrows(const Line& line, const Line& next) const {
  constexpr double shortest = 0.4, longest = 4, thickest = 0.3, farthest = 2.5, exact = 0.1;
  const Matrix turn = line.turn();
  const auto arrow_before = [&](const Line& it) -> double {
    for (const Obstacle& obstacle : page_.obstacles) {
      const pdf::Rect rule = content::bounds(turn, obstacle.box);
      if (obstacle.kind == Obstacle::Kind::Rule && rule.width() > shortest * it.size &&
          rule.width() < longest * it.size && rule.height() < thickest * it.size &&
          rule.right < it.left && rule.right > it.left - farthest * it.size &&
          rule.bottom > it.base && rule.top < it.base + it.size)
        return rule.left;
    }
    return INFINITY;
  };
  return std::abs(arrow_before(line) - arrow_before(next)) < exact * line.size;
}

/// Each has one colour for all of its letters.
bool ParagraphFinder::differ_in_colour(const Line& a, const Line& b) const {
  const auto colour = [&](size_t glyph) -> const std::string& {
    return page_.shown[page_.glyphs[glyph].shown].fill;
  };
  const auto has_one = [&](const Line& line) {
    return std::ranges::all_of(
        line.glyphs, [&](size_t glyph) { return colour(glyph) == colour(line.glyphs[0]); });
  };
  return colour(a.glyphs[0]) != colour(b.glyphs[0]) && has_one(a) && has_one(b);
}

/// "... one of the", "Names, ": something has to follow.
bool ParagraphFinder::ends_openly(std::u32string_view text) {
  constexpr size_t shortest_word = 5;
  constexpr std::u32string_view open = U",-\u00ad/&(:";
  const std::u32string_view last = text.substr(text.rfind(U' ') + 1);
  return open.contains(text.back()) ||
         (last.size() < shortest_word && u_isULowercase(static_cast<UChar32>(last.front())));
}

/// A title above an author, or one entry above another: the column of both goes further than the
/// first word of the lower one would have needed.
bool ParagraphFinder::begins_below_room(const Line& line, const Line& next, Alignment alignment,
                                        double needed) const {
  constexpr double around = 60, exact = 0.1, middle = 0.5, more = 2;
  constexpr long several = 2;
  if ((alignment != Alignment::Left && alignment != Alignment::Center) ||
      !begins_sentence(next.text) || ends_openly(line.text))
    return false;
  const auto [left, right] = cell_of(line);
  const bool stands_alone = std::ranges::none_of(near(next.base, line.base, 0), [&](size_t i) {
    return &lines_[i] != &line && &lines_[i] != &next && same_frame(line, lines_[i]);
  });
  if (std::isfinite(left) || std::isfinite(right) || !stands_alone) return false;
  const double width = line.right - line.left + needed + more * line.size;
  // No title page has so narrow a column.
  constexpr double narrowest = 0.6, nearly = 0.02;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  if (alignment == Alignment::Center && width < narrowest * area.width() &&
      std::abs(line.left + line.right - area.left - area.right) < 2 * nearly * area.width())
    return true;
  return std::ranges::count_if(near(line.base, line.base, around * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           const double off = alignment == Alignment::Left
                                  ? (other.left - line.left) / exact
                                  : (other.left + other.right - line.left - line.right) / middle;
           return same_frame(line, other) && other.right - other.left > width &&
                  std::abs(off) < line.size;
         }) >= several;
}

/// East Asian letters go on below wherever their line is full, in the middle of a word, too.
bool ParagraphFinder::fills_column_with_squares(const Line& line, const Line& next,
                                                const Paragraph& paragraph) const {
  constexpr char32_t first_letter = 0x3040, last_letter = 0x9fff;
  constexpr double shortest = 15;
  const auto is_square = [](char32_t c) { return c >= first_letter && c <= last_letter; };
  return is_square(line.text.back()) && is_square(next.text.front()) &&
         line.right - line.left > shortest * line.size && others_end_at(line.right, paragraph) > 0;
}

}  // namespace pdf_editor::text_edit
