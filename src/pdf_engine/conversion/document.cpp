/*
 * Helpers for building a Document's paragraphs and for turning notations of file formats, such as
 * list formats, style names and field codes, into plain values. push_run, remove_front and trim
 * keep the rule that no run is empty, so a paragraph with runs has text in its first and last one.
 * List items are recognised by their first characters, headings by the name of their style. The
 * functions share no state and change nothing but the paragraph or blocks they are given.
 */
#include "pdf_engine/conversion/document.h"

#include <unicode/ustring.h>

#include <algorithm>
#include <array>

#include "foundation/ascii.h"
#include "foundation/lower_case.h"
#include "foundation/trim.h"
#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::convert {

using foundation::is_space;

void push_run(Paragraph& paragraph, std::string_view text, RunStyle style, std::string_view link) {
  if (text.empty()) return;
  if (!paragraph.runs.empty() && paragraph.runs.back().style == style &&
      paragraph.runs.back().link == link)
    paragraph.runs.back().text += text;
  else
    paragraph.runs.push_back({std::string(text), style, std::string(link)});
}

std::string plain_text(const Paragraph& paragraph) {
  std::string text;
  for (const TextRun& run : paragraph.runs) text += run.text;
  return text;
}

// The count may span several runs: taking 3 bytes off "ab" and "cd" drops the first run and leaves
// "d". A count beyond the text empties the paragraph. Bytes are counted, not characters, so the
// caller must not end inside a UTF-8 sequence.
void remove_front(Paragraph& paragraph, size_t bytes) {
  while (bytes > 0 && !paragraph.runs.empty()) {
    std::string& text = paragraph.runs.front().text;
    const size_t here = std::min(bytes, text.size());
    text.erase(0, here);
    bytes -= here;
    if (text.empty()) paragraph.runs.erase(paragraph.runs.begin());
  }
}

// Runs of nothing but white space are dropped on the way in from each end, so a blank paragraph
// ends without runs. Blanks next to a run boundary inside the text stay.
void trim(Paragraph& paragraph) {
  auto& runs = paragraph.runs;
  while (!runs.empty()) {
    std::string& text = runs.front().text;
    text.erase(text.begin(), std::ranges::find_if_not(text, is_space));
    if (!text.empty()) break;
    runs.erase(runs.begin());
  }
  while (!runs.empty()) {
    std::string& text = runs.back().text;
    while (!text.empty() && is_space(text.back())) text.pop_back();
    if (!text.empty()) break;
    runs.pop_back();
  }
}

bool is_all_bold(const TableRow& row) {
  bool has_text = false;
  for (const TableCell& cell : row.cells)
    for (const Block& block : cell.blocks)
      if (const auto* paragraph = std::get_if<Paragraph>(&block))
        for (const TextRun& run : paragraph->runs) {
          // Blank runs have no say, as their weight cannot be seen. A row without any text is not
          // bold.
          if (run.text.find_first_not_of(" \t\n") == run.text.npos) continue;
          if (!run.style.bold) return false;
          has_text = true;
        }
  return has_text;
}

void detect_list_marker(Paragraph& paragraph) {
  if (paragraph.marker || paragraph.kind == ParagraphKind::Heading) return;
  const std::string text = plain_text(paragraph);
  size_t at = text.find_first_not_of(" \t");
  if (at == text.npos) return;
  const std::string_view rest = std::string_view(text).substr(at);
  size_t used = 0;
  // A bullet counts when a blank or tab follows it: "-5" and a lone "-" stay text. The different
  // signs all become the same marker.
  for (std::string_view bullet : {"*", "-", "·", "–", "•", "‣", "⁃", "▪", "▫", "◦", "\uf0b7"})
    if (rest.starts_with(bullet) && rest.size() > bullet.size() &&
        (rest[bullet.size()] == ' ' || rest[bullet.size()] == '\t')) {
      paragraph.marker = "•";
      used = bullet.size();
    }
  size_t letters = 0, digits = 0;
  // Looks at up to four characters but accepts three, so that "2024." is seen as too long instead
  // of being cut to "202".
  while (letters < std::min<size_t>(rest.size(), 4) &&
         std::isalnum(static_cast<unsigned char>(rest[letters]))) {
    digits += rest[letters] >= '0' && rest[letters] <= '9';
    ++letters;
  }
  if (!paragraph.marker && letters >= 1 && letters <= 3) {
    const char next = letters < rest.size() ? rest[letters] : '\0';
    // A tab has to follow the dot or bracket: "1. May" with a plain blank may be a sentence and
    // stays text.
    if ((next == '.' || next == ')') && letters + 1 < rest.size() && rest[letters + 1] == '\t') {
      paragraph.marker = rest.substr(0, letters + 1);
      used = letters + 1;
    } else if (next == '\t' && digits == letters) {
      // Without a dot or bracket, just digits count: "12" and a tab give "12.", while "ab" and a
      // tab stay text.
      paragraph.marker = std::string(rest.substr(0, letters)) + ".";
      used = letters;
    }
  }
  if (!paragraph.marker) return;
  // `at` counts from the start of the paragraph, with the leading blanks. For two blanks, "1.", a
  // tab and "Milk" it goes from 2 to 4 and past the tab to 5, and removing 5 bytes leaves "Milk".
  at += used;
  while (at < text.size() && (text[at] == ' ' || text[at] == '\t')) ++at;
  remove_front(paragraph, at);
}

std::optional<uint8_t> heading_level_of_style(std::string_view name) {
  const std::string text = foundation::lower_case(foundation::trimmed(name));
  if (text == "title" || text == "titel") return 1;
  constexpr std::string_view names[] = {"heading", "überschrift", "Überschrift", "berschrift",
                                        "cmsor",   "címsor",      "nadpis",      "titre",
                                        "ttulo",   "título"};
  for (std::string_view prefix : names) {
    if (!text.starts_with(prefix)) continue;
    // The first digit after the name decides: "heading 2" gives 2 and "heading 7" is held to 3. A
    // name with no digit there, such as "heading char", or with 0 is no heading.
    const size_t digit = text.find_first_not_of(' ', prefix.size());
    if (digit == text.npos || text[digit] < '0' || text[digit] > '9') return std::nullopt;
    const int level = text[digit] - '0';
    return level == 0 ? std::nullopt : std::optional<uint8_t>(std::min(level, 3));
  }
  return std::nullopt;
}

std::string format_list_number(uint32_t number, std::string_view format) {
  std::string text;
  if (format == "lowerLetter" || format == "a" || format == "upperLetter" || format == "A") {
    // Letters have no zero, hence the n - 1. For 28 the first round gives "b" and leaves 1, the
    // second puts "a" in front: "ab". 26 gives "z" and 27 "aa". The number 0 gives no letter, just
    // the dot.
    for (uint32_t n = number; n > 0; n = (n - 1) / 26)
      text.insert(text.begin(), static_cast<char>('a' + (n - 1) % 26));
  } else if ((format == "lowerRoman" || format == "i" || format == "upperRoman" || format == "I") &&
             number < 4000) {
    // The pairs such as "cm" and "iv" stand in falling order among the others, so taking the
    // largest that fits is enough: 1994 becomes "m", "cm", "xc", "iv". From 4000 on, digits are
    // used.
    constexpr std::pair<uint32_t, std::string_view> parts[] = {
        {1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
        {40, "xl"},  {10, "x"},   {9, "ix"},  {5, "v"},    {4, "iv"},  {1, "i"}};
    for (auto [value, letters] : parts)
      for (; number >= value; number -= value) text += letters;
  } else {
    text = std::to_string(number);
  }
  if (format.starts_with("upper") || format == "A" || format == "I")
    for (char& c : text)
      if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 32);
  return text + ".";
}

Crop sound(const Crop& crop) {
  constexpr float most = 0.99f;
  // One bad part drops the whole crop. Halves cut from the left and the right add up to 1 and
  // leave nothing, so the picture is shown whole. A part that is not a number fails the comparison
  // too.
  const bool is_sound = std::ranges::all_of(crop, [](float part) { return part >= -1; }) &&
                        crop[0] + crop[2] < most && crop[1] + crop[3] < most;
  return is_sound ? crop : Crop();
}

bool is_link_target(std::string_view text) {
  constexpr size_t longest = 4096;  // each run of a linked text has it
  if (text.size() > longest) return false;
  // Eight bytes hold the longest of the three beginnings. Other schemes and relative addresses are
  // refused; upper and lower case are the same.
  const std::string start = foundation::lower_case(text.substr(0, 8));
  return start.starts_with("http://") || start.starts_with("https://") ||
         start.starts_with("mailto:");
}

std::string_view button_text(std::string_view code) {
  const auto skip = [&](bool blanks) {
    size_t end = 0;
    while (end < code.size() && (code[end] == ' ' || code[end] == '\t') == blanks) ++end;
    const std::string_view skipped = code.substr(0, end);
    code.remove_prefix(end);
    return skipped;
  };
  skip(true);
  if (skip(false) != "MACROBUTTON") return {};
  // Passes over the blanks, the macro's name and the blanks behind it. For "MACROBUTTON None Your
  // name" that leaves "Your name". The result is a view into the caller's text and lives no longer
  // than that.
  skip(true), skip(false), skip(true);
  return code;
}

std::string in_capitals(std::string_view text) {
  // Capitals can take more room: "ß" becomes "SS", and some letters become three units. The room
  // is for the longest case, and the returned length cuts off the rest.
  std::u16string units = engine::to_utf16(text), result(3 * units.size(), u'\0');
  UErrorCode error = U_ZERO_ERROR;
  const int32_t length = u_strToUpper(result.data(), static_cast<int32_t>(result.size()),
                                      units.data(), static_cast<int32_t>(units.size()), "", &error);
  return engine::to_utf8(std::u16string_view(result).substr(0, static_cast<size_t>(length)));
}

std::string at_height(std::string_view text, Height height) {
  constexpr std::string_view plain = "0123456789+-=()";
  constexpr std::string_view raised[] = {"⁰", "¹", "²", "³", "⁴", "⁵", "⁶", "⁷",
                                         "⁸", "⁹", "⁺", "⁻", "⁼", "⁽", "⁾"};
  constexpr std::string_view lowered[] = {"₀", "₁", "₂", "₃", "₄", "₅", "₆", "₇",
                                          "₈", "₉", "₊", "₋", "₌", "₍", "₎"};
  if (height == Height::OnLine) return std::string(text);
  std::string shifted;
  // Works byte by byte, which leaves UTF-8 intact: bytes of longer characters are not in `plain`.
  // Its order has to match both tables. "x2" raised becomes "x²".
  for (const char c : text)
    if (const size_t i = plain.find(c); i != plain.npos)
      shifted += height == Height::Raised ? raised[i] : lowered[i];
    else
      shifted += c;
  return shifted;
}

void number_heading(Paragraph& heading, std::string_view number) {
  number = foundation::trimmed(number);
  const bool says_something = std::ranges::any_of(
      number, [](char c) { return std::isalnum(static_cast<unsigned char>(c)) != 0; });
  // A number that is just a bullet or a dot is left out. The new run has the default style,
  // whatever the heading's own runs have.
  if (says_something) heading.runs.insert(heading.runs.begin(), {std::string(number) + " "});
}

std::string raised_number(size_t number) {
  return at_height(std::to_string(number), Height::Raised);
}

void append_notes(std::vector<Block>& blocks, std::vector<std::vector<Block>> notes) {
  if (notes.empty()) return;
  blocks.push_back(Rule{});
  for (size_t i = 0; i < notes.size(); ++i) {
    auto* first = notes[i].empty() ? nullptr : std::get_if<Paragraph>(&notes[i].front());
    // A note that is empty or begins with something else, such as a table, gets a paragraph for
    // its number. The pointer is taken from the insertion's result because inserting can move the
    // blocks.
    if (!first) first = &std::get<Paragraph>(*notes[i].insert(notes[i].begin(), Paragraph()));
    first->runs.insert(first->runs.begin(), {raised_number(i + 1) + " "});
    std::ranges::move(notes[i], std::back_inserter(blocks));
  }
}

}  // namespace pdf_editor::convert
