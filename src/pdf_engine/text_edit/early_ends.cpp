#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/line_breaks.h"

namespace pdf_editor::text_edit {

/// "pp. 70–" above "85."
bool ParagraphFinder::is_range(std::u32string_view line, std::u32string_view next) {
  const auto is_digit = [](char32_t c) { return u_isdigit(static_cast<UChar32>(c)) != 0; };
  return line.size() > 1 && line.back() == U'\u2013' && is_digit(line[line.size() - 2]) &&
         is_digit(next.front());
}

/// Which lines their writer ended. `longest` is where the longest one ends.
void ParagraphFinder::find_early_ends(Paragraph& paragraph, double longest) const {
  const size_t count = paragraph.lines.size();
  std::set<size_t> numbered = numbered_lines(paragraph);
  if (numbered.empty()) numbered = labelled_lines(paragraph);
  if (numbered.empty()) numbered = bold_terms(paragraph);
  const ShownFont* term = font_of_term(lines_[paragraph.lines[0]]);
  for (size_t i = 0; i < count; ++i)
    paragraph.ends_early.push_back(
        i + 1 == count || numbered.contains(i + 1) || begins_code(paragraph, i + 1) ||
        (term && font_of_term(lines_[paragraph.lines[i + 1]]) == term) ||
        ends_early(lines_[paragraph.lines[i]], lines_[paragraph.lines[i + 1]], paragraph));
  for (const size_t i : loose_ends(paragraph, numbered)) paragraph.ends_early[i] = false;
  if (const auto early = static_cast<size_t>(std::ranges::count(paragraph.ends_early, true) - 1);
      early > 0 && fills_own_column(paragraph)) {
    constexpr std::u32string_view stops = U".:!?";
    const bool is_narrower = 2 * early + 1 > count;
    if (is_narrower) paragraph.right = longest;
    // A heading above it, or an item, leaves more room than any full line.
    constexpr double much = 3;
    const auto is_short = [&](const Line& line, const Line& next) {
      return (begins_sentence(next.text) || stops.contains(line.text.back()) ||
              line.text.ends_with(U';')) &&
             line.right + width_of_first_word(next) + much * line.size < longest;
    };
    for (size_t i = 0; i + 1 < count; ++i)
      if (const Line& line = lines_[paragraph.lines[i]];
          (is_narrower || !stops.contains(line.text.back())) &&
          !is_short(line, lines_[paragraph.lines[i + 1]]))
        paragraph.ends_early[i] = numbered.contains(i + 1);
  }
  for (size_t i = 0; i + 1 < count; ++i)
    if (begins_typed_item(lines_[paragraph.lines[i]].text, lines_[paragraph.lines[i + 1]].text))
      paragraph.ends_early[i] = true;
  end_sentences(paragraph);
  // A name, what somebody does and where, at the right of a letter: each begins anew.
  const auto may_stand_alone = [&](size_t i) {
    const std::u32string& text = lines_[i].text;
    return (u_isUUppercase(static_cast<UChar32>(text.front())) ||
            u_isdigit(static_cast<UChar32>(text.front()))) &&
           (i == paragraph.lines.back() || !ends_openly(text));
  };
  if (paragraph.alignment == Alignment::Right && (count > 2 || !cells_[paragraph.lines[0]]) &&
      std::ranges::all_of(paragraph.lines, may_stand_alone))
    paragraph.ends_early.assign(count, true);
  // "default 1", "default 2" and so on.
  constexpr size_t several = 3;
  const std::u32string& first = lines_[paragraph.lines[0]].text;
  const std::u32string_view first_word = std::u32string_view(first).substr(0, first.find(U' ') + 1);
  if (count >= several && first_word.size() > several &&
      std::ranges::all_of(paragraph.lines,
                          [&](size_t i) { return lines_[i].text.starts_with(first_word); }))
    paragraph.ends_early.assign(count, true);
  if (end_alike(paragraph)) paragraph.ends_early.assign(count, true);
  // Where half of the lines in the middle were ended by hand, the longest one was, too.
  if (paragraph.alignment == Alignment::Center && count > 2 &&
      2 * (std::ranges::count(paragraph.ends_early, true) - 1) >= static_cast<long>(count - 1))
    paragraph.ends_early.assign(count, true);
  // Sentences of cells go on below, wherever.
  constexpr double shortest = 3;
  for (size_t i = 0; i + 1 < count; ++i) {
    const Line &line = lines_[paragraph.lines[i]], &next = lines_[paragraph.lines[i + 1]];
    if (paragraph.ends_early[i] && length_in_words(line.text) >= shortest &&
        (is_letter(line.text.back()) || line.text.ends_with(U',')) && goes_on_in_cell(line, next))
      paragraph.ends_early[i] = false;
    if (is_range(line.text, next.text)) paragraph.ends_early[i] = false;
  }
}

/// Prose in a narrower column than the texts around it: no line had room for the next word beside
/// the longest one, and most go on in small letters.
bool ParagraphFinder::fills_own_column(const Paragraph& paragraph) const {
  constexpr double narrowest = 8, exact = 0.1, usual = 3;
  constexpr size_t fewest = 4, few = 6;
  const size_t breaks = paragraph.lines.size() - 1;
  if (breaks + 1 < fewest || paragraph.alignment != Alignment::Left) return false;
  double edge = -INFINITY, words = 0;
  for (const size_t i : paragraph.lines) edge = std::max(edge, lines_[i].right);
  size_t small = 0, early = 0;
  for (size_t i = 0; i < breaks; ++i) {
    const Line &line = lines_[paragraph.lines[i]], &next = lines_[paragraph.lines[i + 1]];
    if (has_signs_of_code(line) || begins_code(paragraph, i + 1) || has_marker(next) ||
        (line.text.starts_with(U'(') && line.text.ends_with(U')')) || is_figure(next) ||
        line.right - line.left < narrowest * line.size ||
        (i > 0 && std::abs(line.left - next.left) > exact * line.size))
      return false;
    early += line.right + word_gap * line.size + width_of_first_word(next) < edge;
    small += !begins_sentence(next.text);
    words += length_in_words(line.text);
  }
  return early <= breaks / few && 2 * small > breaks && words > usual * static_cast<double>(breaks);
}

/// Its sentence ends, and the next word would have had room.
bool ParagraphFinder::ends_by_hand(const Line& line, const Line& next, double room) const {
  constexpr std::u32string_view stops = U".:!?";
  if (!stops.contains(line.text.back()) || !begins_sentence(next.text)) return false;
  const size_t end = std::min(next.text.find(U' '), next.text.size());
  const size_t glyph = next.sources[end - 1];
  constexpr double blank = 0.4;
  return glyph != nothing && right_of(page_, next, glyph) - next.left + blank * line.size < room;
}

bool ParagraphFinder::ends_in_typewriter(const Line& line) const {
  const ShownFont* font = font_of(line.glyphs.back());
  return font && pdf::fonts::generic_look({.base_name = font->name()}).generic ==
                     pdf::fonts::GenericClass::Monospace;
}

/// The next line's first word would still have fitted.
bool ParagraphFinder::ends_early(const Line& line, const Line& next,
                                 const Paragraph& paragraph) const {
  if (is_joinable_hyphen(line.text, next.text)) return false;
  if (fills_column_with_squares(line, next, paragraph)) return false;
  double letter =
      (next.right - next.left) / std::max<double>(1, static_cast<double>(next.text.size()));
  size_t word = end_of_first_word(next.text);
  double room = paragraph.right - line.right;
  if (paragraph.alignment == Alignment::Center || paragraph.alignment == Alignment::Right)
    room = paragraph.width - (line.right - line.left);
  const double needed = std::max(letter * (static_cast<double>(word) + 1.5),
                                 width_of_first_word(next) + 0.2 * line.size);
  // On a title page, or below what it is for, it has a line of its own.
  const bool is_vague = paragraph.lines.size() == 2 && !paragraph.has_edge;
  if ((paragraph.alignment == Alignment::Center || is_vague) &&
      (is_address(line.text) || is_address(next.text) || is_imprint(next.text)))
    return true;
  if (paragraph.alignment == Alignment::Center &&
      (is_short_block(paragraph, needed) || is_imprint_block(paragraph)))
    return true;
  // The names of two files.
  const auto is_file = [](std::u32string_view text) {
    return !text.contains(U' ') && text.find_first_of(U"_.", 1) < text.size() - 1;
  };
  if (is_vague && is_file(line.text) && is_file(next.text)) return true;
  // "house_id" above "garden", "barChart" above "pieChart"
  const auto has_line_inside = [](std::u32string_view text) {
    return text.find(U'_', 1) < text.size() - 1;
  };
  if (is_vague && !line.text.contains(U' ') && !next.text.contains(U' ') &&
      line.text.back() != U'_' &&
      (has_line_inside(line.text) || has_line_inside(next.text) ||
       (has_inner_capital(line.text) && has_inner_capital(next.text))))
    return true;
  if (line.text.contains(U" <- ") && next.text.contains(U" <- ")) return true;
  // The arguments of a function, and what it begins with.
  constexpr double longest_argument = 3;
  if (length_in_words(next.text) <= longest_argument &&
      ((next.text.ends_with(U");") && line.text.ends_with(U',') &&
        length_in_words(line.text) <= longest_argument) ||
       (is_vague && next.text.ends_with(U';') && line.text.ends_with(U')'))))
    return true;
  // "Number all[]," above "Number rest);", whatever their font is.
  if (is_vague && has_signs_of_code(line) && next.text.ends_with(U';')) return true;
  // "void f(int x)" above "{ g(x);"
  if (line.text.ends_with(U')') && next.text.starts_with(U"{ ")) return true;
  // Remarks in programs, and calls in those of Lisp.
  const auto is_in_brackets = [](std::u32string_view text) {
    return text.starts_with(U'(') && text.ends_with(U')');
  };
  // No address goes on so: "https:" above "//example.org".
  const bool is_remark =
      line.text.starts_with(U"// ") || (line.text.starts_with(U"//") && line.text.size() > 2 &&
                                        u_isUUppercase(static_cast<UChar32>(line.text[2])) != 0);
  if (line.text.ends_with(U"*/") || line.text.ends_with(U" *)") || line.text.ends_with(U" {") ||
      (is_remark && !next.text.starts_with(U"//")) ||
      // The same, with room between all letters.
      (line.text.starts_with(U"/ / ") && !next.text.starts_with(U"/ /")) ||
      (is_in_brackets(line.text) && is_in_brackets(next.text)))
    return true;
  // "name - what it is"
  const auto begins_with_dash = [](std::u32string_view text) {
    constexpr size_t longest = 16;
    const size_t dash = std::min(text.find(U" - "), text.find(U" \u2013 "));
    return dash < longest && std::ranges::count(text.substr(0, dash), U' ') < 2;
  };
  if (is_vague && begins_with_dash(line.text) && begins_with_dash(next.text)) return true;
  // "find(name : string)" in a font of its own, and below it what that does.
  const auto main_font = [&](const Line& it) {
    return entries_[static_cast<size_t>(&it - lines_.data())].font;
  };
  if (line.text.ends_with(U')') && main_font(line) != main_font(next) &&
      font_of(line.glyphs.back()) != font_of(next.glyphs.front()) && begins_sentence(next.text))
    return true;
  // No item goes on further out than it began.
  constexpr double out = 0.3;
  if (is_vague && has_marker(line) && next.left < line.left - out * line.size &&
      begins_sentence(next.text) && !ends_openly(line.text))
    return true;
  // "int main()" above "try": all of the next line would have fitted.
  const auto has_one_width = [&](const Line& it) {
    return entries_[static_cast<size_t>(&it - lines_.data())].has_one_width;
  };
  if (is_vague && has_one_width(line) && has_one_width(next) &&
      is_free_to_margin(line, next, next.right - next.left + line.size))
    return true;
  // Two texts in a box that had room for another word.
  const double in_box = cell_right(line, next) - line.right;
  if (is_vague && paragraph.alignment == Alignment::Left && std::isfinite(in_box) &&
      in_box > needed + 0.5 * line.size &&
      (begins_sentence(next.text) || u_isdigit(static_cast<UChar32>(next.text[0]))))
    return true;
  // No full line of justified text ends before its sentence does.
  constexpr std::u32string_view pauses = U".:;!?";
  const bool goes_on = paragraph.alignment == Alignment::Justify && paragraph.has_edge &&
                       std::abs(room) < 0.05 * line.size && !pauses.contains(line.text.back());
  if (had_room_in_box(paragraph)) return true;
  // Two people, and how to reach them.
  if (paragraph.alignment == Alignment::Center && line.text.contains(U'@') &&
      next.text.contains(U'@') && begins_sentence(next.text))
    return true;
  // Each with its own remark in brackets, or with room for more.
  if (paragraph.lines.size() == 2 && paragraph.alignment == Alignment::Left &&
      are_two_titles(line, next) &&
      ((line.text.ends_with(U')') && next.text.ends_with(U')')) ||
       (is_vague && is_free_to_margin(line, next, needed))))
    return true;
  // No last line begins so far from the left and ends where the first one does: both stand at the
  // right.
  constexpr double farther = 3, exact = 0.05;
  if (paragraph.alignment == Alignment::Left && next.left > line.left + farther * line.size &&
      std::abs(next.right - line.right) < exact * line.size &&
      next.right - next.left < (line.right - line.left) / 2)
    return true;
  if (begins_sentence(next.text) && !line.text.ends_with(U',') && differ_in_colour(line, next))
    return true;
  if (paragraph.lines.size() == 2 && begins_reference(line, next)) return true;
  if (begins_beside_white(line, next, paragraph, needed)) return true;
  if (paragraph.lines.size() == 2 && paragraph.alignment != Alignment::Center &&
      goes_on_behind_gap(line, next))
    return true;
  if (stand_before_names(line, next)) return true;
  // The rest of an entry would be indented.
  if (std::abs(line.left - next.left) < exact * line.size && !ends_openly(line.text) &&
      begins_sentence(next.text) && ends_with_page(next.text) && is_in_index(next))
    return true;
  if (is_vague && (stand_behind_labels(line, next) || stand_behind_arrows(line, next))) return true;
  // "Draw an axis" above "Draw several axes", and "Phone: 123" in the middle below an address.
  constexpr double longest_entry = 22;
  const std::u32string_view first_word = std::u32string_view(next.text).substr(0, word + 1);
  // "/usr/bin/python3 setup.py" above "/usr/bin/python3 test.py"
  constexpr size_t long_name = 12;
  if (first_word.size() > long_name && first_word.ends_with(U' ') && first_word.contains(U'/') &&
      line.text.starts_with(first_word))
    return true;
  // The rows of a grammar: "house ::=" or "|" stands in front.
  if (const Line* sign = text_before(next);
      sign && (sign->text.ends_with(U"::=") || sign->text == U"|"))
    return true;
  // "show all" above "show one"
  constexpr size_t shortest_word = 4;
  constexpr double longest_command = 12;
  if (is_vague && first_word.size() > shortest_word && first_word.ends_with(U' ') &&
      line.text.starts_with(first_word) && !ends_openly(line.text) && !next.text.ends_with(U'.') &&
      line.right - line.left < longest_command * line.size)
    return true;
  if (is_vague && begins_sentence(next.text) && !ends_openly(line.text) &&
      ((first_word.size() > 2 && first_word.ends_with(U' ') && line.text.starts_with(first_word) &&
        line.right - line.left < longest_entry * line.size) ||
       (paragraph.alignment == Alignment::Center && begins_with_label(next.text))))
    return true;
  if ((is_vague || paragraph.alignment == Alignment::Center) &&
      begins_below_room(line, next, paragraph.alignment, needed))
    return true;
  // Links have a colour of their own.
  const auto colour_of = [&](size_t glyph) -> const std::string& {
    return page_.shown[page_.glyphs[glyph].shown].fill;
  };
  if (!goes_on && is_address(next.text) &&
      colour_of(line.glyphs.back()) != colour_of(next.glyphs.front()))
    return true;
  // "More about it: https://example.org", and then something else.
  const auto ends_in_address = [](std::u32string_view text) {
    return is_address(text.substr(text.rfind(U' ') + 1));
  };
  if (is_vague && paragraph.alignment == Alignment::Left && ends_in_address(line.text) &&
      begins_sentence(next.text) &&
      (ends_in_address(next.text) || is_free_to_margin(line, next, needed)))
    return true;
  // Entries of an index, as the one above or below them.
  const auto ends_in_pages = [](std::u32string_view text) {
    const size_t last = text.rfind(U' ');
    return last != text.npos && last > 0 && is_letter(text[last - 1]) &&
           text.find_first_not_of(U"0123456789-–", last + 1) == text.npos;
  };
  constexpr double directly = 1.6, indent = 2;
  const auto are_entries = [&] {
    const auto entries = std::ranges::count_if(
        paragraph.lines, [&](size_t i) { return ends_in_pages(lines_[i].text); });
    return entries > 2 && 2 * entries > std::ssize(paragraph.lines);
  };
  const auto is_entry_around = [&](size_t i) {
    const Line& other = lines_[i];
    return &other != &line && &other != &next && same_frame(line, other) &&
           std::abs(other.left - line.left) < indent * line.size && ends_in_pages(other.text);
  };
  if (paragraph.alignment == Alignment::Left && ends_in_pages(line.text) &&
      ends_in_pages(next.text) &&
      (is_vague
           ? std::ranges::any_of(near(next.base, line.base, directly * line.size), is_entry_around)
           : are_entries()))
    return true;
  // A command stands by itself, further in than the sentence that tells of it.
  constexpr double further = 0.6;
  if (entries_[static_cast<size_t>(&next - lines_.data())].has_one_width &&
      entries_[static_cast<size_t>(&next - lines_.data())].is_typewriter &&
      !entries_[static_cast<size_t>(&line - lines_.data())].is_typewriter &&
      paragraph.alignment == Alignment::Left && next.left > line.left + further * line.size)
    return true;
  // So do the steps of a program below what they belong to.
  const auto is_program = [&](const Line& it) {
    const Entry& entry = entries_[static_cast<size_t>(&it - lines_.data())];
    return entry.has_one_width && entry.is_typewriter;
  };
  if (paragraph.alignment == Alignment::Left && next.left > line.left + further * line.size &&
      is_program(line) && is_program(next) &&
      !(has_marker(line) && hangs_behind_marker(line, next)))
    return true;
  // Behind the first, only a line that begins on purpose is indented.
  const bool is_first = &line == &lines_[paragraph.lines[0]];
  // What was typed behind a prompt, whatever its font.
  constexpr std::u32string_view prompts[] = {U"> ", U">>> ", U"$ "};
  const auto has_prompt_first = [&](const Line& it) {
    return is_program(it) && std::ranges::any_of(prompts, [&](std::u32string_view prompt) {
             return it.text.starts_with(prompt);
           });
  };
  if (has_prompt_first(next) && (has_prompt_first(line) || !is_program(line))) return true;
  // And what came of it.
  if (has_prompt_first(line) && begins_sentence(next.text) && !line.text.ends_with(U'\\'))
    return true;
  // "int a;  // a number" above "// of them"
  if (next.text.starts_with(U"// ") && line.text.contains(U"//") && !line.text.contains(U"://"))
    return true;
  // A row of names, and what is said about them.
  const Entry& upper = entries_[static_cast<size_t>(&line - lines_.data())];
  if (upper.is_typewriter && upper.fonts.size() == 1 &&
      !pdf::fonts::may_go_on_between(line.text.back(), next.text.front()) &&
      font_of(next.glyphs.front()) != upper.font &&
      !entries_[static_cast<size_t>(&next - lines_.data())].is_typewriter &&
      begins_sentence(next.text) && !ends_openly(line.text))
    return true;
  if ((!goes_on && begin_alike(line.text, next.text)) || stand_in_columns(line, next) ||
      (!is_first && paragraph.alignment == Alignment::Left &&
       next.left > line.left + 0.6 * line.size))
    return true;
  if (room > needed || (is_code_line(line, next, paragraph) && has_room_in_column(line, needed)) ||
      ends_justified(line, next, paragraph) ||
      (is_vague && hangs_out(line, next) &&
       (has_room_in_column(line, needed) || is_name_below(line, next))))
    return true;
  constexpr double longest_equation = 15;
  const auto equations =
      std::min(std::ranges::count(line.text, U'='), std::ranges::count(next.text, U'='));
  const bool are_equations =
      equations > 0 && (line.right - line.left < longest_equation * line.size ||
                        (paragraph.lines.size() == 2 && equations > 1));
  // "mail: " above "web: ", or "a : b" above "c : d"
  const auto begins_with_name = [](std::u32string_view text) {
    const size_t colon = text.find(U": "), blank = text.find(U' ');
    return (colon > 0 && colon < blank) || (blank != text.npos && colon == blank + 1);
  };
  // What began in brackets goes on below.
  const bool is_in_bracket =
      std::ranges::count(line.text, U'(') > std::ranges::count(line.text, U')');
  const bool have_labels =
      (!goes_on && !is_in_bracket && begins_with_name(line.text) && begins_with_name(next.text)) ||
      (!paragraph.has_edge && begins_with_label(next.text) &&
       // The first one may be the second line of its entry.
       (begins_with_label(line.text) || line.left > next.left + 0.7 * line.size ||
        std::ranges::count_if(paragraph.lines,
                              [&](size_t i) { return begins_with_label(lines_[i].text); }) > 2 ||
        font_of(line.glyphs.back()) != font_of(next.glyphs.front())));
  // "E. Conrad" below a full line that ends with a comma is no item.
  const bool is_name =
      goes_on && next.text.size() > 2 && next.text[1] == U'.' && begins_sentence(next.text);
  const auto has_round_bullet = [](const Line& it) {
    constexpr std::u32string_view bullets = U"•▪●■➢✓◦○▫□";
    return it.text.size() > 2 && it.text[1] == U' ' && bullets.contains(it.text[0]);
  };
  // "— Another one" below the second line of "— One of them ..."
  const Line& top = lines_[paragraph.lines[0]];
  constexpr std::u32string_view pauses_of_items = U".:;,!?…";
  const bool is_next_item =
      next.text.size() > 2 && next.text[1] == U' ' && is_bullet(next.text[0]) &&
      top.text.starts_with(next.text.substr(0, 2)) && pauses_of_items.contains(line.text.back());
  const bool are_items = is_next_item ||
                         (!is_name && has_marker(line) && has_marker(next) &&
                          std::abs(line.left - next.left) <= 0.5 * line.size) ||
                         (has_round_bullet(line) && has_round_bullet(next)) ||
                         has_picture_before(next) ||
                         (has_colour_before(line) && has_colour_before(next)) ||
                         (has_circle_before(line) && has_circle_before(next));
  const bool are_figures = is_figure(line) && is_figure(next);
  constexpr double longest_statement = 6;
  // Some end at one place by accident.
  const bool is_statement =
      line.text.back() == U';' &&
      (paragraph.has_edge ? next.text.back() == U';' && has_signs_of_code(line)
                          : length_in_words(line.text) <= longest_statement);
  // "x;" below "f(a, b, c); y;"
  const bool are_steps = !paragraph.has_edge && line.text.back() == U';' &&
                         next.text.back() == U';' && !next.text.contains(U' ');
  // "(a) The first of them"
  const bool is_lettered = is_vague && next.text.size() > 4 && next.text[0] == U'(' &&
                           next.text[2] == U')' && next.text[3] == U' ' &&
                           u_isalnum(static_cast<UChar32>(next.text[1])) &&
                           u_isUUppercase(static_cast<UChar32>(next.text[4]));
  // Two sentences below each other, and nothing says where their column ends.
  constexpr std::u32string_view stops = U".!?", halves = U";:";
  const bool are_sentences =
      paragraph.lines.size() == 2 && !paragraph.has_edge &&
      ((stops.contains(line.text.back()) && !fills_column_around(line)) ||
       (halves.contains(line.text.back()) && has_room_in_column(line, needed))) &&
      u_isUUppercase(static_cast<UChar32>(next.text[0]));
  if (begins_example(line, next, paragraph) || are_statements(line.text, next.text)) return true;
  if (are_equations || have_labels || are_items || are_figures || is_statement || are_steps ||
      is_lettered || are_sentences || begins_anew(line, next, paragraph))
    return true;
  constexpr std::u32string_view ends = U".,:;!?", marks = U"*-";
  if (is_name || line.text.empty() || ends.find(line.text.back()) == ends.npos) return false;
  std::u32string_view first = std::u32string_view(next.text).substr(0, word);
  if (first.size() == 1) return marks.find(first[0]) != marks.npos || is_bullet(first[0]);
  if (first.size() < 2 || first.size() > 4 || (first.back() != '.' && first.back() != ')'))
    return false;
  first.remove_suffix(1);
  return std::ranges::all_of(first, [](char32_t c) { return c >= '0' && c <= '9'; }) ||
         (first.size() == 1 && u_isalpha(static_cast<UChar32>(first[0])));
}

}  // namespace pdf_editor::text_edit
