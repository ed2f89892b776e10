#pragma once

#include "pdf_engine/fonts/line_breaks.h"
#include "pdf_engine/text_edit/lines.h"

// What the text of a line tells by itself, wherever it stands.

namespace pdf_editor::text_edit {

using pdf::fonts::end_of_first_word;

bool is_letter(char32_t c);
/// A sign that stands in front of items.
bool is_bullet(char32_t sign);
/// Where the words of an item begin behind its bullet, in bytes; 0 if it has none.
size_t end_of_bullet(std::string_view item);
/// "BarChart"
bool has_inner_capital(std::u32string_view word);
/// Three East Asian letters are as good as one.
double length_in_words(std::u32string_view text);
/// Its sentence goes on below: "... is part of the", "one, two,", "a house (with".
bool ends_in_sentence(std::u32string_view text);
/// It begins with a capital letter, and no sign ends it.
bool is_title(const Line& line);
/// "~~~~~~~~~~", to part what stands above and below.
bool is_typed_rule(std::u32string_view text);
/// Amounts, dates and codes: no more than half of them are letters.
bool is_figure(const Line& line);
/// It begins as an item does: "• ", "12.", "b)".
bool has_marker(const Line& line);
/// Typed texts have the letter "o" for a bullet.
bool begins_typed_item(std::u32string_view line, std::u32string_view next);
/// "and Miller," goes on with "E. L.", which is no item.
bool begins_with_initial(const Line& line, const Line& above);
/// "Result type: a number"
bool begins_with_label(std::u32string_view text);
/// "12345 Town" or "4321 Town". At the end, four digits are a year.
bool has_postcode(const Line& line);
/// More of them than prose has.
bool has_signs_of_code(const Line& line);
/// "10 ..." above "11 ...", as footnotes have them.
bool counts_on(std::u32string_view upper, std::u32string_view lower);
/// Lines of a program, of a list of functions or of names and what they mean, whatever their font.
bool are_statements(std::u32string_view line, std::u32string_view next);

/// With the same three words: one item below the other.
bool begin_alike(std::u32string_view line, std::u32string_view next);

/// An accent, which lies over the letter before it: some fonts write "é" as two letters.
bool is_mark(char32_t character);
/// A hyphen, as in "parallel- and serial ports".
bool stands_for_rest_of_word(std::u32string_view line, std::u32string_view next);
/// Whether the hyphen at the end of a line only divides a word: "exam-" and "ple".
bool is_joinable_hyphen(std::u32string_view line, std::u32string_view next);
/// Whether a line ends in a name that goes on with `next`. Those of programs have capital letters
/// inside, as "CrcOf-" and "Word".
bool ends_name(std::u32string_view line, char32_t next);

}  // namespace pdf_editor::text_edit
