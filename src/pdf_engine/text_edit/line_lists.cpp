#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "pdf_engine/fonts/line_breaks.h"
#include "pdf_engine/text_edit/line_words.h"

namespace pdf_editor::text_edit {

/// A full line, and the next one goes on in lower case. Programs do so, too.
bool ParagraphFinder::is_prose(const Paragraph& paragraph) const {
  const Line& first = lines_[paragraph.lines[0]];
  // No program goes on behind the sign of a list.
  const bool is_item = has_marker(first) && paragraph.lines.size() > 1 &&
                       hangs_behind_marker(first, lines_[paragraph.lines[1]]);
  for (size_t i = 1; i < paragraph.lines.size(); ++i)
    if (!paragraph.ends_early[i - 1] && (is_item || !entries_[paragraph.lines[i]].is_typewriter) &&
        u_isULowercase(static_cast<UChar32>(lines_[paragraph.lines[i]].text[0])))
      return true;
  return false;
}

/// Among the words inside of lines: names have many, and German.
double ParagraphFinder::share_of_capitals(const Paragraph& paragraph) const {
  double words = 2, capitals = 1;
  for (const size_t line : paragraph.lines) {
    const std::u32string& text = lines_[line].text;
    for (size_t i = 1; i < text.size(); ++i) {
      if (text[i - 1] != U' ' || !is_letter(text[i])) continue;
      ++words;
      capitals += u_isUUppercase(static_cast<UChar32>(text[i])) != 0;
    }
  }
  return capitals / words;
}

/// Verses and lists of short items: lines end in the middle of a sentence, although the next word
/// would have fitted easily. Or each begins with a capital letter.
bool ParagraphFinder::has_lines_of_its_own(const Paragraph& paragraph) const {
  const size_t count = paragraph.lines.size();
  if (count < 3 || paragraph.alignment != Alignment::Left) return false;
  std::vector<double> ends;
  for (const size_t i : paragraph.lines) ends.push_back(lines_[i].right);
  // One line may reach over the edge.
  const size_t over = count > 3 ? 1 : 0;
  std::ranges::nth_element(ends, ends.begin() + static_cast<long>(over), std::greater());
  const double edge = ends[over];
  constexpr std::u32string_view stops = U".:;!?", open = U"-\u00ad/";
  constexpr double clearly = 1.2;
  constexpr double word_gap = 0.3;
  size_t full = 0, capitals = 0, sentences = 0, goes_on = 0;
  std::vector<double> loose;
  for (size_t i = 1; i < count; ++i) {
    const Line &above = lines_[paragraph.lines[i - 1]], &line = lines_[paragraph.lines[i]];
    // "Below is a list of some found in"
    constexpr double long_line = 20;
    if (open.find(above.text.back()) != open.npos ||
        (above.right - above.left > long_line * above.size && ends_openly(above.text)))
      return false;
    const bool ends_sentence = stops.find(above.text.back()) != stops.npos;
    sentences += ends_sentence;
    capitals += u_isUUppercase(static_cast<UChar32>(line.text[0])) != 0;
    const double room = (edge - above.right - width_of_first_word(line)) / line.size;
    full += room < word_gap;
    if (ends_sentence || room <= clearly) continue;
    loose.push_back(above.right);
    goes_on += u_isULowercase(static_cast<UChar32>(line.text[0])) != 0;
  }
  // Those beside a picture end at another edge.
  if (loose.size() > 1 && loose.size() + (goes_on == loose.size() ? 1 : 0) > full &&
      2 * common_edge(loose, 0.12 * lines_[paragraph.lines[0]].size).second <= loose.size() + 1)
    return true;
  const size_t breaks = count - 1;
  constexpr double by_accident = 0.02;
  return capitals == breaks && sentences * 3 <= breaks * 2 &&
         (!paragraph.has_edge || !loose.empty()) &&
         std::pow(share_of_capitals(paragraph), breaks) < by_accident;
}

/// Each line has a word or two in front of it, all at one place: "sort (a)   order elements".

/// Further texts begin below or above these, and their labels below those of these.
bool ParagraphFinder::begins_more_rows(const Paragraph& paragraph) const {
  constexpr double around = 8, exact = 0.05, wide = 0.9;
  const Line& first = lines_[paragraph.lines[0]];
  const Line* label = text_before(first);
  const auto begins_at = [&](double place, double at) {
    return std::abs(place - at) < exact * first.size;
  };
  // Both may be one text, with a gap between them.
  const auto has_gap_there = [&](const Line& line) {
    for (size_t i = 1; i + 1 < line.text.size(); ++i)
      if (line.sources[i] == nothing && line.sources[i - 1] != nothing &&
          line.sources[i + 1] != nothing &&
          begins_at(left_of(page_, line, line.sources[i + 1]), first.left))
        return first.left - right_of(page_, line, line.sources[i - 1]) > wide * line.size;
    return false;
  };
  const auto is_row = [&](size_t i) {
    const Line& line = lines_[i];
    if (std::ranges::find(paragraph.lines, i) != paragraph.lines.end() || !same_frame(line, first))
      return false;
    if (begins_at(line.left, label->left)) return has_gap_there(line);
    const Line* other = begins_at(line.left, first.left) ? text_before(line) : nullptr;
    return other && begins_at(other->left, label->left);
  };
  return label && std::ranges::any_of(near(first.base, first.base, around * first.size), is_row);
}

bool ParagraphFinder::are_explanations(const Paragraph& paragraph) const {
  constexpr size_t fewest = 3;
  constexpr double longest = 15, shorter = 0.8, exact = 0.1;
  if (paragraph.lines.size() < 2) return false;
  // Of two, the first has to be a formula, or their labels are names in a font of their own.
  const bool is_pair = paragraph.lines.size() < fewest && !is_formula(paragraph.lines[0]);
  const Line &first = lines_[paragraph.lines[0]], &second = lines_[paragraph.lines[1]];
  constexpr double apart = 1.55;  // items of lists are
  constexpr std::u32string_view closing = U".:;!?)";
  const bool are_apart =
      first.base - second.base > apart * first.size && closing.contains(first.text.back());
  const bool has_rows = is_pair && (are_apart || begins_more_rows(paragraph));
  if (is_pair && !has_rows &&
      !u_isUUppercase(static_cast<UChar32>(lines_[paragraph.lines[1]].text[0])))
    return false;
  std::vector<double> widths;
  double left = 0;
  for (const size_t i : paragraph.lines) {
    const Line& line = lines_[i];
    const Line* label = text_before(line);
    const bool is_name = label && label->text.find(U' ') == label->text.npos &&
                         font_of(label->glyphs[0]) != entries_[i].font;
    // Names that belong to another one are indented.
    const bool may_be_indented = is_name && u_isUUppercase(static_cast<UChar32>(line.text[0]));
    constexpr double deepest = 2;
    // Lines of prose may be numbered.
    if (!label || label->right - label->left > longest * line.size ||
        std::ranges::none_of(label->text, is_letter) || (is_pair && !has_rows && !is_name) ||
        (!widths.empty() &&
         std::abs(label->left - left) > (may_be_indented ? deepest : exact) * line.size))
      return false;
    left = label->left;
    widths.push_back(label->right - label->left);
  }
  const double widest = std::ranges::max(widths);
  return has_rows ||
         2 * std::ranges::count_if(widths, [&](double it) { return it < shorter * widest; }) >=
             static_cast<long>(widths.size());
}

/// "insert (Channel)", "remove (Channel)"
bool ParagraphFinder::end_alike(const Paragraph& paragraph) const {
  const auto last_word = [&](size_t line) {
    const std::u32string_view text = lines_[line].text;
    const size_t blank = text.rfind(U' ');
    return blank == text.npos ? std::u32string_view() : text.substr(blank);
  };
  const std::u32string_view word = last_word(paragraph.lines[0]);
  return paragraph.lines.size() > 2 && !word.empty() &&
         std::ranges::all_of(paragraph.lines, [&](size_t i) { return last_word(i) == word; });
}

/// The first words of each line, and nothing else of it, have a font of their own.
bool ParagraphFinder::begin_with_terms(const Paragraph& paragraph) const {
  constexpr size_t fewest = 3;
  const Line& first = lines_[paragraph.lines[0]];
  const ShownFont* font = font_of(first.glyphs.front());
  const auto begins_with_term = [&](size_t i) {
    const Line& line = lines_[i];
    const auto is_of_term = [&](size_t glyph) {
      return glyph == nothing || font_of(glyph) == font;
    };
    constexpr long shortest = 3;
    const auto end = std::ranges::find_if_not(line.sources, is_of_term);
    return end != line.sources.begin() && line.sources.end() - end >= shortest &&
           line.text[static_cast<size_t>(end - line.sources.begin()) - 1] == U' ' &&
           std::none_of(end, line.sources.end(),
                        [&](size_t glyph) { return glyph != nothing && font_of(glyph) == font; });
  };
  if (!std::ranges::all_of(paragraph.lines, begins_with_term)) return false;
  // Two may do so by accident, but not among others.
  constexpr double around = 5, exact = 0.05;
  return paragraph.lines.size() >= fewest ||
         std::ranges::any_of(near(first.base, first.base, around * first.size), [&](size_t i) {
           return std::ranges::find(paragraph.lines, i) == paragraph.lines.end() &&
                  same_frame(lines_[i], first) &&
                  std::abs(lines_[i].left - first.left) < exact * first.size && begins_with_term(i);
         });
}

/// "α alpha", "β beta": no sentence has a word of one letter in front of each line.
bool ParagraphFinder::begin_with_signs(const Paragraph& paragraph) const {
  constexpr size_t fewest = 4;
  return paragraph.lines.size() >= fewest && std::ranges::all_of(paragraph.lines, [&](size_t i) {
           return lines_[i].text.find(U' ') == 1;
         });
}

/// Commands do.
bool ParagraphFinder::has_one_line_twice(const Paragraph& paragraph) const {
  std::set<std::u32string_view> texts;
  return std::ranges::any_of(paragraph.lines, [&](size_t i) {
    return entries_[i].has_one_width && !texts.insert(lines_[i].text).second;
  });
}

/// Each line is a sentence, or several. None is if all but the last were filled to one edge.
bool ParagraphFinder::are_sentences(const Paragraph& paragraph) const {
  constexpr std::u32string_view stops = U".!?。！？।";
  constexpr double exact = 0.01;
  const Line& first = lines_[paragraph.lines[0]];
  if (std::all_of(paragraph.lines.begin(), paragraph.lines.end() - 1, [&](size_t i) {
        return !entries_[i].has_one_width &&
               std::abs(lines_[i].right - first.right) < exact * first.size;
      }))
    return false;
  for (size_t i = 1; i < paragraph.lines.size(); ++i)
    if (const auto next = static_cast<UChar32>(lines_[paragraph.lines[i]].text.front());
        stops.find(lines_[paragraph.lines[i - 1]].text.back()) == stops.npos ||
        (!u_isUUppercase(next) && !u_isdigit(next) &&
         !has_no_case(lines_[paragraph.lines[i]].text[0])))
      return false;
  return paragraph.lines.size() > 2;
}

/// One gap far wider than the others, with a text at both sides: "name      what it is".
bool ParagraphFinder::has_tab(const Line& line) const {
  constexpr double least = 1.2, wider = 2.5;
  std::vector<double> gaps;
  double start = 0, end = 0;  // of the widest one
  for (size_t i = has_marker(line) ? line.text.find(U' ') + 1 : 1; i + 1 < line.text.size(); ++i) {
    if (line.sources[i] != nothing || line.sources[i - 1] == nothing ||
        line.sources[i + 1] == nothing)
      continue;
    const double from = right_of(page_, line, line.sources[i - 1]),
                 to = left_of(page_, line, line.sources[i + 1]);
    if (to - from > end - start) start = from, end = to;
    gaps.push_back(to - from);
  }
  if (end - start < least * line.size) return false;
  std::ranges::sort(gaps);
  return (gaps.size() == 1 || gaps.back() > wider * gaps[(gaps.size() - 1) / 2]) &&
         std::ranges::none_of(near(line.base, line.base, 0.3 * line.size), [&](size_t i) {
           return lines_[i].left < end && lines_[i].right > start && &lines_[i] != &line;
         });
}

/// "##  what a program said"
bool ParagraphFinder::has_prompt(const Line& line) const {
  return std::ranges::any_of(near(line.base, line.base, 0.1 * line.size), [&](size_t i) {
    const std::u32string& text = lines_[i].text;
    return lines_[i].right < line.left && (text == U"##" || text == U">" || text == U"+");
  });
}

/// None of the next words had room in their box. So it is where each line has only one.
bool ParagraphFinder::fills_box(const Paragraph& paragraph) const {
  const std::vector<size_t>& lines = paragraph.lines;
  if (std::ranges::none_of(lines, [&](size_t i) {
        return length_in_words(lines_[i].text) > 1 || has_no_case(lines_[i].text[0]);
      }))
    return false;
  for (size_t i = 1; i < lines.size(); ++i)
    if (!wraps_in_cell(lines_[lines[i - 1]], lines_[lines[i]]) ||
        !are_written_together(lines_[lines[i - 1]].glyphs.back(), lines_[lines[i]].glyphs.front()))
      return false;
  return lines.size() > 2;
}

/// Program code, verses, addresses: nearly every line ends where its writer wanted it. In a
/// column of names or headings, every line has a few words and begins anew.
bool ParagraphFinder::is_list(const Paragraph& paragraph) const {
  const size_t count = paragraph.lines.size();
  const auto wrapped = std::ranges::count(paragraph.ends_early, false);
  if (count < 2 || fills_box(paragraph)) return false;
  const auto is_typewriter = [&](size_t i) { return entries_[i].is_typewriter; };
  const bool are_cells = paragraph.alignment == Alignment::Right &&
                         std::ranges::all_of(paragraph.lines, is_typewriter);
  const bool is_output = std::ranges::all_of(paragraph.lines, [&](size_t i) {
    return entries_[i].is_typewriter && has_prompt(lines_[i]);
  });
  // XML, whatever its font is.
  const auto are_tags = [&](size_t i) {
    return lines_[i].text.front() == U'<' && lines_[i].text.back() == U'>';
  };
  const auto tags = std::ranges::count_if(paragraph.lines, are_tags);
  // No sentence has the name of a function on each line.
  constexpr size_t several = 3;
  const auto is_name = [&](size_t i) {
    return !lines_[i].text.contains(U' ') && is_name_in_program(lines_[i].text);
  };
  const bool are_names = count >= several && std::ranges::all_of(paragraph.lines, is_name);
  if (are_cells || are_sentences(paragraph) || end_alike(paragraph) ||
      begin_with_terms(paragraph) || begin_with_signs(paragraph) || has_one_line_twice(paragraph) ||
      is_output || are_names || 2 * tags > static_cast<long>(count) ||
      has_lines_of_its_own(paragraph) || are_explanations(paragraph) || is_address(paragraph) ||
      std::ranges::all_of(paragraph.lines, [&](size_t i) { return has_tab(lines_[i]); }))
    return true;
  // Two that end at one place by accident: no column ends there.
  if (count == 2 && wrapped == 0 && paragraph.has_edge && paragraph.alignment == Alignment::Left)
    return true;
  // The longest line is always a full one, unless the column is known to be wider.
  const long longest = paragraph.has_edge ? 0 : 1;
  if (count > 2 && wrapped <= longest + static_cast<long>(count) / 8 &&
      paragraph.alignment == Alignment::Left)
    return !is_prose(paragraph);
  double words = 0;
  size_t rows = 0, flowing = 0, listed = 0;
  // East Asian sentences have no small letters, but fill their cells.
  const auto goes_on = [&](const Line& above, const Line& line) {
    return u_hasBinaryProperty(static_cast<UChar32>(above.text.back()), UCHAR_IDEOGRAPHIC) &&
           u_hasBinaryProperty(static_cast<UChar32>(line.text.front()), UCHAR_IDEOGRAPHIC) &&
           wraps_in_cell(above, line) && !is_next_row(above, line);
  };
  for (size_t i = 0; i < count; ++i) {
    const Line& line = lines_[paragraph.lines[i]];
    words += length_in_words(line.text);
    if (i == 0) continue;
    const Line& above = lines_[paragraph.lines[i - 1]];
    constexpr std::u32string_view open = U"-\u00ad,";
    flowing += !entries_[paragraph.lines[i]].is_typewriter &&
               (u_isULowercase(static_cast<UChar32>(line.text[0])) ||
                open.find(above.text.back()) != open.npos || goes_on(above, line));
    rows += cells_[paragraph.lines[i]] && begins_next_row(above, line);
    listed += above.text.back() == U',' || above.text.back() == U';';
  }
  if (rows + 1 == count && flowing * 4 < count) return true;
  constexpr double a_few_words = 3;
  if (count > 2 && listed + 1 == count && words < a_few_words * static_cast<double>(count))
    return true;
  if (count > 3 && listed * 4 >= 3 * (count - 1) && !paragraph.has_edge &&
      !has_divided_word(paragraph))
    return true;
  // Names below each other, in small letters as well.
  constexpr size_t a_few = 3;
  const bool is_label = paragraph.alignment == Alignment::Center && flowing + 1 == count &&
                        begins_sentence(lines_[paragraph.lines[0]].text);
  if (count >= a_few && words == static_cast<double>(count) && !has_divided_word(paragraph) &&
      !is_label)
    return true;
  if (flowing > 0) return false;
  return 2 * words <= 5 * static_cast<double>(count);
}

/// A sign by itself stands in front, whatever its font says that it is: that of a bullet may call
/// it "u", but then it stands in front of other lines as well.
bool ParagraphFinder::has_sign_before(const Line& line) const {
  constexpr double farthest = 3.5, farthest_bullet = 6, around = 12, exact = 0.05;
  const auto is_repeated = [&](const Line& sign) {
    return std::ranges::any_of(near(sign.base, sign.base, around * sign.size), [&](size_t i) {
      const Line& other = lines_[i];
      return &other != &sign && same_frame(other, sign) && other.text == sign.text &&
             font_of(other.glyphs[0]) == font_of(sign.glyphs[0]) &&
             std::abs(other.left - sign.left) < exact * sign.size;
    });
  };
  const ShownFont* font = entries_[static_cast<size_t>(&line - lines_.data())].font;
  // Where nothing tells what a sign is, its place hardly does, either.
  constexpr double level = 0.3, lower = 0.5;
  return std::ranges::any_of(near(line.base, line.base, lower * line.size), [&](size_t i) {
    const Line& sign = lines_[i];
    // Type 3 fonts may draw one upside down.
    const bool is_vague = sign.text[0] == unreadable && sign.hidden == line.hidden &&
                          (sign.along - line.along).length() < 0.01;
    if (!(is_vague || same_frame(sign, line)) || sign.text.size() != 1 || sign.right >= line.left ||
        (std::abs(sign.base - line.base) > level * line.size && !is_vague) ||
        sign.right <=
            line.left - (is_bullet(sign.text[0]) ? farthest_bullet : farthest) * line.size)
      return false;
    const auto character = static_cast<UChar32>(sign.text[0]);
    return !u_isalnum(character) || u_charType(character) == U_MODIFIER_LETTER ||
           (u_isULowercase(character) && font_of(sign.glyphs[0]) != font && is_repeated(sign));
  });
}

/// A list inside of an item: its bullet stands at a place of its own, or never in a sentence.
bool ParagraphFinder::begins_inner_item(const Line& above, const Line& line) const {
  constexpr double apart = 0.3;
  const size_t blank = above.text.find(U' ');
  const double text =
      blank == above.text.npos ? above.left : left_of(page_, above, above.sources[blank + 1]);
  constexpr std::u32string_view inner = U"◦○▪▫■□";
  return inner.contains(line.text[0]) ||
         (is_bullet(line.text[0]) && std::abs(line.left - above.left) > apart * line.size &&
          std::abs(line.left - text) > apart * line.size);
}

/// "3. Title" above "A. Part of it": two headings or items, wherever they begin. Initials are none.
bool ParagraphFinder::are_numbered(const Line& above, const Line& line) {
  const auto is_digit = [](const Line& it) {
    return u_isdigit(static_cast<UChar32>(it.text[0])) != 0;
  };
  return has_marker(above) && has_marker(line) && (is_digit(above) || is_digit(line));
}

/// References hang out, each with the same indent below its first line. Where new paragraphs are
/// indented, the lines above them are short, or most full lines go on without an indent.
std::vector<size_t> ParagraphFinder::hanging_entries(const std::vector<size_t>& lines,
                                                     const std::vector<double>& lefts) const {
  constexpr double exact = 0.1, least = 0.7, most = 4, full = 1.5;
  const double size = lines_[lines[0]].size, column = lefts[0];
  double indent = 0, edge = -INFINITY;
  for (const size_t line : lines) edge = std::max(edge, lines_[line].right);
  std::vector<size_t> entries;
  size_t below = 0, flowing = 0;
  for (size_t i = 0; i < lines.size(); ++i) {
    const double in = lefts[i] - column;
    const bool follows_first = !entries.empty() && entries.back() + 1 == i;
    const bool follows_full = follows_first && lines_[lines[i - 1]].right > edge - full * size;
    if (std::abs(in) < exact * size) {
      entries.push_back(i);
      flowing += follows_full;
      continue;
    }
    if (indent == 0) indent = in;
    if (in < least * size || in > most * size || std::abs(in - indent) > exact * size ||
        (follows_first && !follows_full))
      return {};
    ++below;
  }
  return below > 1 && flowing <= below ? entries : std::vector<size_t>();
}

/// All lines begin at one of two places, and those above the outer ones are full: each of the
/// others begins a paragraph, however many have only one line.
std::vector<size_t> ParagraphFinder::indented_starts(const std::vector<size_t>& lines,
                                                     const std::vector<double>& lefts) const {
  constexpr double exact = 0.1, least = 0.7, most = 4;
  const double size = lines_[lines[0]].size, column = std::ranges::min(lefts);
  double indent = 0, edge = -INFINITY;
  for (const size_t line : lines) edge = std::max(edge, lines_[line].right);
  std::vector<size_t> starts{0};
  bool goes_on = false;
  for (size_t i = 0; i < lines.size(); ++i) {
    const double in = lefts[i] - column;
    if (std::abs(in) < exact * size) {
      if (i == 0) continue;
      const Line& above = lines_[lines[i - 1]];
      if (!is_joinable_hyphen(above.text, lines_[lines[i]].text) &&
          above.right + width_of_first_word(lines_[lines[i]]) < edge)
        return {};
      goes_on = true;
      continue;
    }
    if (indent == 0) indent = in;
    if (in < least * size || in > most * size || std::abs(in - indent) > exact * size) return {};
    if (i == 0) continue;
    // Beside a large initial.
    if (u_isULowercase(static_cast<UChar32>(lines_[lines[i]].text[0]))) return {};
    starts.push_back(i);
  }
  return goes_on ? starts : std::vector<size_t>();
}

/// "4. Because", where other items begin with their numbers exactly below each other.
bool ParagraphFinder::is_numbered_like_others(size_t number, const std::vector<size_t>& own) const {
  constexpr double around = 12, exact = 0.05;
  const auto is_numbered_item = [](const Line& line) {
    const size_t blank = line.text.find(U' ');
    return has_marker(line) && blank != line.text.npos && blank + 1 < line.text.size() &&
           u_isdigit(static_cast<UChar32>(line.text[0])) != 0 &&
           u_isUUppercase(static_cast<UChar32>(line.text[blank + 1])) != 0;
  };
  const Line& line = lines_[number];
  return is_numbered_item(line) &&
         std::ranges::any_of(near(line.base, line.base, around * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           return std::ranges::find(own, i) == own.end() && same_frame(line, other) &&
                  is_numbered_item(other) && std::abs(other.left - line.left) < exact * line.size &&
                  entries_[i].font == entries_[number].font &&
                  std::abs(other.size - line.size) < exact * line.size;
         });
}

/// The lines of a chain that begin a new paragraph: with a marker as others have it, with an
/// indent, or hanging out.
std::vector<size_t> ParagraphFinder::starts_in(const std::vector<size_t>& lines) const {
  std::vector<size_t> starts{0}, items;
  // "(1)" may stand in a sentence, too, unless it has an indent.
  double column = INFINITY;
  for (const size_t i : lines) column = std::min(column, lines_[i].left);
  const auto has_indented_number = [&](const Line& line) {
    constexpr double least = 0.3;
    const std::u32string_view text = line.text;
    const size_t end = text.find_first_not_of(U"0123456789", 1);
    return text.starts_with(U'(') && end > 1 && end < 4 && text.substr(end).starts_with(U") ") &&
           line.left > column + least * line.size;
  };
  // And so may "[2]", unless others count on.
  const auto is_reference = [](std::u32string_view text) {
    const size_t end = text.find(U"] ");
    return text.starts_with(U'[') && end != text.npos && end > 1 &&
           text.find_first_not_of(U"0123456789", 1) == end;
  };
  const auto has_counted_reference = [&](const std::u32string& text) {
    return is_reference(text) && std::ranges::any_of(lines, [&](size_t i) {
             const std::u32string& other = lines_[i].text;
             return is_reference(other) && (counts_on(text.substr(1), other.substr(1)) ||
                                            counts_on(other.substr(1), text.substr(1)));
           });
  };
  for (size_t i = 0; i < lines.size(); ++i)
    if ((i == 0 || !begins_with_initial(lines_[lines[i]], lines_[lines[i - 1]])) &&
        (has_marker(lines_[lines[i]]) || has_indented_number(lines_[lines[i]]) ||
         has_counted_reference(lines_[lines[i]].text) || has_sign_before(lines_[lines[i]]) ||
         has_picture_before(lines_[lines[i]])) &&
        (items.empty() ||
         std::ranges::any_of(items,
                             [&](size_t item) {
                               return std::abs(lines_[lines[i]].left - lines_[lines[item]].left) <=
                                      0.5 * lines_[lines[i]].size;
                             }) ||
         has_picture_before(lines_[lines[i]]) ||
         // "[10]" begins further left than "[9]".
         has_counted_reference(lines_[lines[i]].text) ||
         are_numbered(lines_[lines[i - 1]], lines_[lines[i]]) ||
         begins_inner_item(lines_[lines[i - 1]], lines_[lines[i]])))
      items.push_back(i);
  if (items.size() > 1) {
    if (items[0] == 0) items.erase(items.begin());
    starts.insert(starts.end(), items.begin(), items.end());
    return starts;
  }
  if (items.size() == 1 && items[0] > 0 && is_numbered_like_others(lines[items[0]], lines)) {
    starts.push_back(items[0]);
    return starts;
  }
  std::vector<double> lefts;
  for (size_t line : lines) lefts.push_back(lines_[line].left);
  double size = lines_[lines[0]].size;
  auto [left, same] = common_edge(lefts, 0.2 * size);
  bool is_column = same * 5 >= lines.size() * 3;
  if (!is_column) {
    // Two paragraphs of a few lines each, indented alike.
    const double column = std::ranges::min(lefts);
    const auto begin_at = [&](double edge) {
      return static_cast<size_t>(std::ranges::count_if(
          lefts, [&](double other) { return std::abs(other - edge) < 0.1 * size; }));
    };
    is_column = begin_at(column) > 1 && lefts[0] > column + 0.7 * size &&
                begin_at(column) + begin_at(lefts[0]) == lines.size();
    left = column;
  }
  // Labels in the middle of something: two of their lines may be equally long.
  const auto has_centre = [&](size_t line) {
    constexpr double exact = 0.04;
    const Line& first = lines_[lines[0]];
    return std::abs(lines_[line].left + lines_[line].right - first.left - first.right) <
           exact * size;
  };
  if (same < lines.size() && std::ranges::all_of(lines, has_centre)) return starts;
  if (const auto entries = hanging_entries(lines, lefts); entries.size() > 1) return entries;
  if (const auto indented = indented_starts(lines, lefts); indented.size() > 1) return indented;
  // What a function does, below its arguments, which have an indent of their own.
  if (lines.size() > 3 && !is_column && lefts[2] > lefts[0] + 0.7 * size &&
      lefts[1] > lefts[2] + 0.7 * size && std::abs(lefts[3] - lefts[0]) < 0.1 * size)
    return {0, 2};
  if (lines.size() < 3 || !is_column) return starts;
  // The column may go round a picture.
  const auto goes_on = [&](size_t i) {
    const char32_t last = lines_[lines[i - 1]].text.back();
    return std::abs(lefts[i] - lefts[i - 1]) < 0.2 * size && (is_letter(last) || last == U',') &&
           u_isULowercase(static_cast<UChar32>(lines_[lines[i]].text[0]));
  };
  for (size_t i = 1; i < lines.size(); ++i)
    if (std::abs(lefts[i] - left) > 0.7 * size && !goes_on(i) &&
        !is_joinable_hyphen(lines_[lines[i - 1]].text, lines_[lines[i]].text) &&
        (i + 1 == lines.size() || std::abs(lefts[i + 1] - left) <= 0.2 * size))
      starts.push_back(i);
  return starts;
}

}  // namespace pdf_editor::text_edit
