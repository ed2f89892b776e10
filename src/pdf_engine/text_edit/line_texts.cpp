/*
 * Judges the text of lines, by their characters alone, for signs of where one ends: list markers,
 * titles, postcodes, code and hyphens at a line's end. The functions keep no state and can be
 * called in any order; those that take a Line read nothing but its text. Some build on others:
 * has_marker asks is_bullet, and is_joinable_hyphen first asks stands_for_rest_of_word and then
 * ends_name. Several read the first or last character unasked, so their callers must pass text
 * that is not empty.
 */
#include "pdf_engine/text_edit/line_texts.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "foundation/utf8.h"
#include "pdf_engine/fonts/line_breaks.h"

namespace pdf_editor::text_edit {
namespace {

/// "6500 HD", "NW1 8AG" and "K1A 0B1".
bool has_divided_postcode(std::u32string_view text) {
  // The blanks at both ends let a code match at the start or end of the line, and only as whole
  // words: "K1A 0B1" becomes " A0A 0A0 ". Small letters turn into "?", which no shape contains.
  std::string shape = " ";
  for (const char32_t c : text)
    shape += c >= U'0' && c <= U'9'   ? '0'
             : c >= U'A' && c <= U'Z' ? 'A'
             : c == U' ' || c == U',' ? ' '
                                      : '?';
  shape += ' ';
  constexpr std::string_view shapes[] = {" 0000 AA ",  " A0 0AA ",  " A00 0AA ",  " AA0 0AA ",
                                         " AA00 0AA ", " A0A 0AA ", " AA0A 0AA ", " A0A 0A0 "};
  return std::ranges::any_of(shapes, [&](std::string_view it) { return shape.contains(it); });
}

}  // namespace

bool is_letter(char32_t c) {
  return u_isUAlphabetic(static_cast<UChar32>(c)) != 0;
}

bool is_bullet(char32_t sign) {
  // Fonts of TeX often say "ˆ" for their bullet.
  constexpr std::u32string_view signs = U"•–—·∗∙⋄⋅⋆ˆ";
  // Signs such as "©", "®" and "°" are of the same Unicode category but lie below the arrows, and
  // would pass as bullets without this limit.
  constexpr char32_t first_symbol = 0x2190;
  const auto character = static_cast<UChar32>(sign);
  return signs.find(sign) != signs.npos || u_charType(character) == U_PRIVATE_USE_CHAR ||
         (sign >= first_symbol && u_charType(character) == U_OTHER_SYMBOL);
}

// Returns how many bytes of UTF-8 to skip, with the blank behind the sign, or 0 without a bullet:
// "• one" gives 3 + 1 = 4.
size_t end_of_bullet(std::string_view item) {
  constexpr char32_t unreadable = 0xfffd;
  std::string_view rest = item;
  if (rest.empty()) return 0;
  const char32_t sign = foundation::take_character(rest);
  if (!rest.starts_with(' ')) return 0;
  rest.remove_prefix(1);
  // "- 5" is an amount below zero, while "- five" is an item. A real bullet before a digit still
  // counts.
  const bool is_minus = !rest.empty() && rest[0] >= '0' && rest[0] <= '9';
  const bool is_sign =
      is_bullet(sign) || sign == unreadable || ((sign == U'-' || sign == U'*') && !is_minus);
  return is_sign ? item.size() - rest.size() : 0;
}

bool has_inner_capital(std::u32string_view word) {
  for (size_t i = 1; i < word.size(); ++i)
    if (u_isULowercase(static_cast<UChar32>(word[i - 1])) &&
        u_isUUppercase(static_cast<UChar32>(word[i])))
      return true;
  return false;
}

// Each piece that end_of_first_word cuts off adds to the current word until a blank ends it.
// Without blanks, three pieces make one word, so six give 6 / 3 = 2. A piece in a script that
// needs a dictionary weighs as much as three. Whatever stands between two blanks counts as one
// word at least.
double length_in_words(std::u32string_view text) {
  constexpr double of_word = 3;
  double count = 0, letters = 0;
  while (!text.empty()) {
    letters += pdf::fonts::needs_dictionary(text[0]) ? of_word : 1;
    text.remove_prefix(end_of_first_word(text));
    if (!text.empty() && text[0] != U' ') continue;
    count += std::max(1., std::exchange(letters, 0) / of_word);
    if (!text.empty()) text.remove_prefix(1);
  }
  return count;
}

bool ends_in_sentence(std::u32string_view text) {
  constexpr size_t longest = 3;
  constexpr double several = 3;
  // A comma alone proves little: it also ends the short lines of an address.
  if (text.ends_with(U',')) return length_in_words(text) >= several;
  if (std::ranges::count(text, U'(') > std::ranges::count(text, U')')) return true;
  // Without a blank, rfind gives npos, and npos + 1 is 0, so the word is the whole text. The size
  // test below then refuses it: a lone "of" is no end of a sentence, but "a list of" is.
  const std::u32string_view word = text.substr(text.rfind(U' ') + 1);
  return word.size() < text.size() && word.size() <= longest &&
         std::ranges::all_of(word,
                             [](char32_t c) { return u_isULowercase(static_cast<UChar32>(c)); });
}

bool is_title(const Line& line) {
  // The text must not be empty. A full stop or a number at the end makes it no title.
  return u_isUUppercase(static_cast<UChar32>(line.text.front())) && is_letter(line.text.back());
}

bool is_figure(const Line& line) {
  const auto letters = std::ranges::count_if(line.text, is_letter);
  // Half or more must be something else than letters, blanks included: "12 kg" has 2 of 5 and
  // passes, "Page 12" has 4 of 7 and does not. An empty text passes.
  return letters * 2 <= static_cast<long>(line.text.size());
}

bool is_typed_rule(std::u32string_view text) {
  constexpr size_t shortest = 8;
  return text.size() >= shortest && u_isalnum(static_cast<UChar32>(text[0])) == 0 &&
         text.find_first_not_of(text[0]) == text.npos;
}

bool has_marker(const Line& line) {
  const std::u32string& text = line.text;
  constexpr std::u32string_view marks = U"*:-", bullets = U"•▪●■➢✓";
  if (text.size() > 2 && bullets.find(text[0]) != bullets.npos && is_letter(text[1])) return true;
  // With a blank in second place the answer is final, so "a word" never gets to the test for
  // letters below.
  if (text.size() > 2 && text[1] == U' ')
    return marks.find(text[0]) != marks.npos || is_bullet(text[0]);
  size_t end = 0;
  while (end < text.size() && text[end] >= U'0' && text[end] <= U'9') ++end;
  // Roman numbers are tried only where no digits stand. If the whole text is made of these
  // letters, the search gives npos, which min turns into its length.
  if (end == 0) end = std::min(text.find_first_not_of(U"ivx"), text.size());
  if (end == 0 && !text.empty() && is_letter(text[0])) end = 1;
  // "2.1. Title"
  const size_t number = text.find_first_not_of(U"0123456789.");
  // In "2.1. Title", end is 1 and number is 4, so the capital behind the blank decides; "2.5 kg"
  // fails there. "2. Title" has number 2, no more than end + 1, and goes on to the last test.
  if (number != text.npos && number > end + 1 && end > 0 && end < 4 && text[number] == U' ')
    return u_isUUppercase(static_cast<UChar32>(text[number + 1])) != 0;
  return end > 0 && end < 4 && end + 1 < text.size() && (text[end] == U'.' || text[end] == U')') &&
         (text[end + 1] == U' ' || is_letter(text[end + 1]));
}

bool begins_typed_item(std::u32string_view line, std::u32string_view next) {
  constexpr std::u32string_view open = U",-";
  // The letter "o" serves as a typed bullet here. A line that ends in a letter, a comma or a
  // hyphen may go on, so the "o" might be a word of it.
  return next.size() > 2 && next.starts_with(U"o ") &&
         u_isUUppercase(static_cast<UChar32>(next[2])) != 0 && !line.empty() &&
         !is_letter(line.back()) && !open.contains(line.back());
}

bool begins_with_initial(const Line& line, const Line& above) {
  const std::u32string& text = line.text;
  // has_marker takes "A. Smith" for an item, too. A second initial, as in "A. B. Smith", or a list
  // of names that goes on from above tells them apart.
  return text.size() > 4 && u_isUUppercase(static_cast<UChar32>(text[0])) && text[1] == U'.' &&
         (text[4] == U'.' || above.text.ends_with(U',') || above.text.ends_with(U" and"));
}

bool begins_with_label(std::u32string_view text) {
  constexpr size_t longest = 20;
  const size_t colon = text.find(U':');
  return colon > 1 && colon < longest && colon + 1 < text.size() && text[colon + 1] == U' ' &&
         u_isUUppercase(static_cast<UChar32>(text[0]));
}

bool has_postcode(const Line& line) {
  constexpr size_t shortest = 4, longest = 6;
  size_t digits = 0, start = 0;
  bool found = false;
  // The added blank closes a number that ends the line.
  const std::u32string text = line.text + U' ';
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] >= U'0' && text[i] <= U'9') {
      if (digits++ == 0) start = i;
      continue;
    }
    // Five or six digits count anywhere, four only at the very start of the line, as elsewhere
    // they are often a year.
    found |= text[i] == U' ' && digits <= longest &&
             (digits > shortest || (digits == shortest && start == 0));
    // Any other sign sets the count past the longest, so the digits of "A12345" stay out until a
    // blank or hyphen starts a new number. "D-12345" is found.
    digits = text[i] == U' ' || text[i] == U'-' ? 0 : longest + 1;
  }
  return (found || has_divided_postcode(line.text)) && std::ranges::any_of(line.text, is_letter);
}

bool has_signs_of_code(const Line& line) {
  constexpr std::u32string_view signs = U"\\{}=<>_#$&|;@~^%[]";
  constexpr long fewest = 2, most_letters = 25;
  // A remark, but no address.
  if (line.text.starts_with(U"// ") || line.text.find(U" // ") != line.text.npos) return true;
  const auto count =
      std::ranges::count_if(line.text, [&](char32_t c) { return signs.find(c) != signs.npos; });
  // Some programs write marks that nobody sees between the parts of a command.
  const auto seen = std::ssize(line.text) - std::ranges::count(line.text, U'\u200b');
  // One sign in 25 visible characters is enough, but never fewer than two signs: a line with two
  // may have 50 characters.
  return count >= fewest && count * most_letters >= seen;
}

bool counts_on(std::u32string_view upper, std::u32string_view lower) {
  constexpr size_t longest = 4;
  // Those of notes may be raised signs: "\u2074".
  const auto digit_of = [](char32_t sign) {
    const auto character = static_cast<UChar32>(sign);
    const int8_t type = u_charType(character);
    const double value = u_getNumericValue(character);
    // Fractions such as "½" and signs such as "⑩" have numeric values as well, but are no single
    // digits.
    const bool is_digit = (type == U_DECIMAL_DIGIT_NUMBER || type == U_OTHER_NUMBER) &&
                          value >= 0 && value <= 9 && value == std::floor(value);
    return is_digit ? static_cast<int>(value) : -1;
  };
  const auto number_of = [&](std::u32string_view text) {
    int number = 0;
    size_t length = 0;
    for (; length < text.size() && digit_of(text[length]) >= 0; ++length)
      if (length < longest) number = 10 * number + digit_of(text[length]);
    // Digits past the fourth are counted but not added, so the number cannot overflow and is
    // refused here. A number with nothing behind it is refused, too.
    return length > 0 && length <= longest && length < text.size() ? number : -1;
  };
  const int number = number_of(upper);
  // Without the first test, a line with no number (-1) would be followed by one that begins with
  // 0.
  return number > 0 && number_of(lower) == number + 1;
}

bool are_statements(std::u32string_view line, std::u32string_view next) {
  // "name(": how long the name is.
  const auto call_in = [](std::u32string_view text) {
    const size_t end = text.find(U'(');
    return end != text.npos && end > 1 && text.substr(0, end).find(U' ') == text.npos ? end : 0;
  };
  // "f(a, b);"
  if (line.ends_with(U");")) {
    const size_t bracket = line.rfind(U'(');
    // This ending is enough by itself, whatever the next line says; the tests below need both
    // lines.
    if (bracket != line.npos && bracket > 0 && is_letter(line[bracket - 1])) return true;
  }
  if (line.ends_with(U')') && call_in(line) > 0 && call_in(next) > 0) return true;
  // "size - how many there are"
  const auto is_explained = [](std::u32string_view text) {
    constexpr std::u32string_view dashes = U"-\u2010–—=";
    const size_t blank = text.find(U' ');
    return blank != text.npos && blank > 1 && blank + 2 < text.size() && text[blank + 2] == U' ' &&
           dashes.contains(text[blank + 1]);
  };
  if (is_explained(line) && is_explained(next)) return true;
  // What was typed behind one prompt: "sim> run"
  constexpr std::u32string_view prompts = U">$#";
  const size_t prompt = line.find(U' ');
  // The blank is compared as well: "sim> run" and "sim> stop" share "sim> ".
  return prompt != line.npos && prompt > 0 && prompts.contains(line[prompt - 1]) &&
         next.starts_with(line.substr(0, prompt + 1));
}

bool begin_alike(std::u32string_view line, std::u32string_view next) {
  constexpr size_t long_name = 8;
  constexpr std::u32string_view joints = U"._:(";
  // "File 1: a1.txt" and "File 2: a2.txt"
  if (std::ranges::equal(line, next, [](char32_t a, char32_t b) {
        return a == b || (u_isdigit(static_cast<UChar32>(a)) && u_isdigit(static_cast<UChar32>(b)));
      }))
    return true;
  // "* One remark" and "** another one"
  const auto begins_remark = [](std::u32string_view text) {
    const size_t end = text.find_first_not_of(U"*†‡");
    return end != text.npos && end > 0 && text[end] == U' ';
  };
  if (begins_remark(line) && begins_remark(next)) return true;
  // "+ one" and "+ another"
  if (std::min(line.size(), next.size()) > 2 && line[0] == next[0] && line[1] == U' ' &&
      next[1] == U' ' && u_isalnum(static_cast<UChar32>(line[0])) == 0)
    return true;
  size_t words = 0, same = 0;
  bool has_joint = false;
  // Afterwards, same is the length of the common beginning and words the number of blanks in it,
  // so a word that differs halfway is not counted.
  for (; same < std::min(line.size(), next.size()) && line[same] == next[same]; ++same) {
    words += line[same] == U' ';
    has_joint |= joints.find(line[same]) != joints.npos;
  }
  // Or with the name of one module: "os.path.join(a)" and "os.path.split(a)", "int my_a(" and "int
  // my_b(". In a sentence, a file may follow another one.
  constexpr long longest_name = 3;
  const bool are_calls = line.ends_with(U')') && next.contains(U'(');
  const bool are_names = words == 0 && std::ranges::count(line, U' ') <= longest_name;
  // "prof. dr. A. Smith" and "prof. dr. B. Jones"
  const std::u32string_view title = line.substr(0, line.substr(0, same).rfind(U' ') + 1);
  const bool have_titles = words == 2 && title.ends_with(U". ") &&
                           title.find(U'.') + 1 == title.find(U' ') && title.find(U'.') > 1 &&
                           u_isalpha(static_cast<UChar32>(title[0]));
  // "This is alpha: α" and "This is beta: β"
  const auto ends_with_sample = [](std::u32string_view text) {
    constexpr size_t sample = 3;
    return text.size() > sample && text.substr(text.size() - sample).starts_with(U": ");
  };
  if (words > 1 && ends_with_sample(line) && ends_with_sample(next)) return true;
  // One word over and over, as in a sample, begins each line by accident.
  const bool repeats = line.find(line.substr(0, same), 1) != line.npos;
  // "os.path." has just the 8 characters that a common name needs.
  return (words > 2 && !repeats) || have_titles ||
         (has_joint && words < 2 && (are_calls || are_names) && same >= long_name);
}

bool ends_name(std::u32string_view line, char32_t next) {
  const std::u32string_view word = line.substr(line.rfind(U' ') + 1);
  if (!u_isUUppercase(static_cast<UChar32>(next))) return false;
  for (size_t i = 1; i < word.size(); ++i)
    if (u_isULowercase(static_cast<UChar32>(word[i - 1])) &&
        u_isUUppercase(static_cast<UChar32>(word[i])))
      return true;
  return false;
}

bool is_mark(char32_t character) {
  return u_charType(static_cast<UChar32>(character)) == U_NON_SPACING_MARK;
}

bool stands_for_rest_of_word(std::u32string_view line, std::u32string_view next) {
  constexpr std::u32string_view hyphens = U"-\u00ad\u058a\u2010";
  return !line.empty() && hyphens.contains(line.back()) && pdf::fonts::joins_half_words(next);
}

bool is_joinable_hyphen(std::u32string_view line, std::u32string_view next) {
  // Asked first, since such a hyphen must stay even if it is a soft one.
  if (line.empty() || next.empty() || stands_for_rest_of_word(line, next)) return false;
  char32_t last = line.back(), first = next.front();
  // These signs are hyphens without doubt, so a capital may follow. A plain "-" may also be a
  // minus or a dash and has to pass the tests below.
  if (last == 0xad || last == 0x58a || last == 0x2010) return is_letter(first);
  const bool is_in_address =
      line.ends_with(U"/-") && line.substr(line.rfind(U' ') + 1).find(U"://") != line.npos;
  if (last != '-' || line.size() < 2) return false;
  const char32_t before = line[line.size() - 2];
  if (!is_letter(before) && !is_in_address && !is_mark(before)) return false;
  // A capital usually means that the hyphen belongs to the text, unless the word before it has
  // capitals inside, as in "getMax-" above "Value".
  return u_isULowercase(static_cast<UChar32>(first)) || ends_name(line, first);
}

}  // namespace pdf_editor::text_edit
