#include "pdf_engine/text_edit/paragraph_text.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/line_breaks.h"
#include "pdf_engine/text_edit/korean_words.h"
#include "pdf_engine/text_edit/row_words.h"

namespace pdf_editor::text_edit {

using pdf::fonts::may_break_between;

namespace {

/// "config." goes on with "txt".
bool ends_file_name(std::u32string_view word, std::u32string_view next) {
  constexpr std::u32string_view endings =
      U" bib bmp cfg conf cpp csv dat doc docx dvi eps exe gif htm html ini jpg json log lua pdf "
      U"png "
      U"ps py sh sty svg tex toml txt xls xlsx xml yaml zip ";
  size_t length = 0;
  while (length < next.size() && u_islower(static_cast<UChar32>(next[length]))) ++length;
  return word.size() > 2 && word.back() == U'.' &&
         u_isalnum(static_cast<UChar32>(word[word.size() - 2])) && length > 1 &&
         !next.substr(length).starts_with(U'_') &&
         endings.find(U' ' + std::u32string(next.substr(0, length)) + U' ') != endings.npos;
}

/// Nobody divides the words of an address.
bool is_address(std::u32string_view line) {
  const std::u32string_view word = line.substr(line.rfind(U' ') + 1);
  return word.size() > 1 && word.find(U"://") != word.npos &&
         u_isalnum(static_cast<UChar32>(word[word.size() - 2])) != 0;
}

/// "R-project.org/" behind "https://www.", but not "This is" behind the end of a sentence.
bool goes_on_as_address(std::u32string_view line) {
  std::u32string_view word = line.substr(0, line.find(U' '));
  while (!word.empty() && u_isalnum(static_cast<UChar32>(word.back())) == 0) word.remove_suffix(1);
  return word.find_first_of(U"./") != word.npos;
}

/// "scipy.cluster." and "hierarchy", "10.18637/jss." and "v014.i06": no sentence begins in small
/// letters.
bool ends_inside_name(std::u32string_view word, char32_t next) {
  constexpr size_t shortest = 3;
  if (!word.ends_with(U'.') || !u_islower(static_cast<UChar32>(next))) return false;
  if (word.starts_with(U"10.") && word.find(U'/') != word.npos) return true;
  size_t parts = 0;
  for (size_t start = 0; start < word.size(); ++parts) {
    const size_t end = word.find(U'.', start);
    const std::u32string_view part = word.substr(start, end - start);
    if (part.size() < shortest || !std::ranges::all_of(part, [](char32_t c) {
          return u_islower(static_cast<UChar32>(c)) || u_isdigit(static_cast<UChar32>(c)) ||
                 c == U'_';
        }))
      return false;
    start = end + 1;
  }
  return parts > 1;
}

/// Behind "Addison-", "MAX_" and "https://" no blank was left out, nor inside of the rest of an
/// address.
bool ends_inside_word(std::u32string_view line, std::u32string_view next_line) {
  const char32_t next = next_line.front();
  constexpr std::u32string_view signs = U"-/_\u2013\u2014", signs_of_address = U"._?=&%#";
  const std::u32string_view word = line.substr(line.rfind(U' ') + 1);
  if ((word.find(U"://") != word.npos || word.find(U"www.") != word.npos) &&
      signs_of_address.find(word.back()) != word.npos)
    return u_islower(static_cast<UChar32>(next)) || u_isdigit(static_cast<UChar32>(next)) ||
           (u_isUUppercase(static_cast<UChar32>(next)) &&
            ((word.back() != U'.' && word.back() != U'?') || goes_on_as_address(next_line)));
  if (ends_file_name(word, next_line) || ends_inside_name(word, next) ||
      (word.ends_with(U':') && next_line.starts_with(U"//")))
    return true;
  // "--" and "main-menu", where other options stand as well: else it is a dash.
  const auto has_option = [&](std::u32string_view text) {
    const size_t option = text.find(U" " + std::u32string(word)), end = option + 1 + word.size();
    return option != text.npos && end < text.size() &&
           u_islower(static_cast<UChar32>(text[end])) != 0;
  };
  if (word == U"--" || word == U"-")
    return u_islower(static_cast<UChar32>(next)) && (has_option(line) || has_option(next_line));
  if (line.size() < 2 || signs.find(line.back()) == signs.npos ||
      stands_for_rest_of_word(line, next_line))
    return false;
  const char32_t before = line[line.size() - 2];
  // What begins with a sign is no more of an address.
  constexpr std::u32string_view within_address = U"-_.~%$#?=&<{";
  if (line.back() == U'/' && !u_isalnum(static_cast<UChar32>(next)) &&
      !within_address.contains(next))
    return false;
  // But "names begin with MAX_" ends there.
  if (line.back() == U'_' &&
      (!u_isalnum(static_cast<UChar32>(next)) ||
       u_isUUppercase(static_cast<UChar32>(before)) != u_isUUppercase(static_cast<UChar32>(next))))
    return false;
  // "(the “–" and "with-jack”"
  constexpr std::u32string_view opening = U"([\"'\u201c\u2018\u201e";
  if (opening.contains(before) && u_islower(static_cast<UChar32>(next))) return true;
  return u_isalnum(static_cast<UChar32>(before)) != 0 || (line.back() == U'/' && before == U'/');
}

/// Korean particles never stand by themselves.
bool begins_with_particle(std::u32string_view line) {
  constexpr std::u32string_view particles = U"을를은는가의에로와과도";
  return particles.contains(line.front()) && (line.size() == 1 || !is_hangul(line[1]));
}

/// Whether the Korean word that two lines may share is one in another line.
bool stands_whole(const std::vector<Line>& lines, std::u32string_view line,
                  std::u32string_view next) {
  size_t start = line.size(), end = 0;
  while (start > 0 && is_hangul(line[start - 1])) --start;
  while (end < next.size() && is_hangul(next[end])) ++end;
  std::u32string word(line.substr(start));
  word += next.substr(0, end);
  constexpr size_t shortest = 3;
  return word.size() >= shortest && std::ranges::any_of(lines, [&](const Line& other) {
           const std::u32string& text = other.text;
           const size_t at = text.find(word), behind = at + word.size();
           return at != text.npos && (at == 0 || !is_hangul(text[at - 1])) &&
                  (behind == text.size() || !is_hangul(text[behind]));
         });
}

/// Where a page has too few words to tell. Most of a sentence end with a particle or the ending of
/// a verb.
bool ends_inside_korean(const std::vector<Line>& lines, std::u32string_view line,
                        std::u32string_view next) {
  constexpr std::u32string_view endings =
      U"을를은는이가의에로와과도만고며면지게서한할된될인던든나라야해여다요까들적및등수것니";
  if (!is_hangul(line.back()) || !is_hangul(next.front())) return false;
  if (begins_with_particle(next)) return true;
  return stands_whole(lines, line, next) ||
         (!endings.contains(line.back()) && std::ranges::any_of(lines, [](const Line& other) {
           return begins_with_particle(other.text);
         }));
}

}  // namespace

ParagraphText ParagraphText::read(const std::vector<Line>& lines, const Paragraph& paragraph) {
  ParagraphText result;
  for (size_t i = 0; i < paragraph.lines.size(); ++i) {
    const Line& line = lines[paragraph.lines[i]];
    for (size_t k = 0; k < line.text.size(); ++k) {
      result.text += line.text[k];
      result.sources.push_back({line.sources[k], i});
    }
    result.hyphens.push_back(nothing);
    if (i + 1 == paragraph.lines.size()) break;
    const Line& next = lines[paragraph.lines[i + 1]];
    // Manuals of programs divide long names with an arrow that has a hook.
    constexpr std::u32string_view arrow = U"\u2190\ufffd";
    if (!paragraph.ends_early[i] && line.text.size() > arrow.size() && line.text.ends_with(arrow) &&
        line.sources[line.sources.size() - 3] != nothing) {
      const size_t hook = result.sources.back().glyph;
      result.text.resize(result.text.size() - arrow.size());
      result.hyphens[i] = result.sources[result.text.size()].glyph;
      result.sources.resize(result.text.size());
      result.hooks.emplace(result.hyphens[i], hook);
      continue;
    }
    if (!paragraph.ends_early[i] && !line.has_own_hyphen &&
        (line.divides_word ||
         (!is_address(line.text) && is_joinable_hyphen(line.text, next.text)))) {
      result.hyphens[i] = result.sources.back().glyph;
      result.text.pop_back();
      result.sources.pop_back();
      continue;
    }
    if (!paragraph.ends_early[i] &&
        (line.has_own_hyphen || may_break_between(line.text.back(), next.text.front()) ||
         (!line.ends_name && ends_inside_word(line.text, next.text)) ||
         (line.goes_on ? *line.goes_on : ends_inside_korean(lines, line.text, next.text))))
      continue;
    const size_t breaks = 1 + (paragraph.empty_below.empty() ? 0 : paragraph.empty_below[i]);
    result.text.append(breaks, paragraph.ends_early[i] ? U'\n' : U' ');
    result.sources.insert(result.sources.end(), breaks, {nothing, i});
  }
  return result;
}

std::vector<Change> changes_between(std::u32string_view before, std::u32string_view after) {
  auto a = pieces_of(before), b = pieces_of(after);
  auto same = [&](size_t i, size_t k) {
    return before.substr(a[i].start, a[i].end - a[i].start) ==
           after.substr(b[k].start, b[k].end - b[k].start);
  };
  size_t head = 0, tail = 0, shorter = std::min(a.size(), b.size());
  while (head < shorter && same(head, head)) ++head;
  while (tail < shorter - head && same(a.size() - tail - 1, b.size() - tail - 1)) ++tail;
  size_t rows = a.size() - head - tail, columns = b.size() - head - tail;
  if (rows == 0 && columns == 0) return {};

  // The longest common sequence of what lies between; too much of it is one change.
  std::vector<Change> changes;
  auto add = [&](size_t a_start, size_t a_end, size_t b_start, size_t b_end) {
    if (a_start == a_end && b_start == b_end) return;
    size_t start = a_start < a.size() ? a[a_start].start : before.size();
    size_t end = a_end < a.size() ? a[a_end].start : before.size();
    size_t from = b_start < b.size() ? b[b_start].start : after.size();
    size_t to = b_end < b.size() ? b[b_end].start : after.size();
    changes.push_back(
        {.start = start, .end = end, .text = std::u32string(after.substr(from, to - from))});
  };
  constexpr size_t most = 4'000'000;
  if (rows * columns > most) {
    add(head, head + rows, head, head + columns);
    return changes;
  }
  std::vector<uint16_t> longest((rows + 1) * (columns + 1));
  auto at = [&](size_t i, size_t k) -> uint16_t& { return longest[i * (columns + 1) + k]; };
  for (size_t i = rows; i-- > 0;)
    for (size_t k = columns; k-- > 0;)
      at(i, k) = same(head + i, head + k) ? static_cast<uint16_t>(at(i + 1, k + 1) + 1)
                                          : std::max(at(i + 1, k), at(i, k + 1));
  size_t i = 0, k = 0, from_i = 0, from_k = 0;
  while (i < rows && k < columns) {
    if (same(head + i, head + k)) {
      add(head + from_i, head + i, head + from_k, head + k);
      from_i = ++i, from_k = ++k;
    } else if (at(i + 1, k) >= at(i, k + 1)) {
      ++i;
    } else {
      ++k;
    }
  }
  add(head + from_i, head + rows, head + from_k, head + columns);
  return changes;
}

}  // namespace pdf_editor::text_edit
