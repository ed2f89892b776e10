/*
 * Brings text into forms that can be compared or drawn letter by letter. Accents and Korean vowels
 * and finals are joined to the letter before them, or taken apart again, by the composition rules
 * of ICU. Other functions replace private codes of Thai marks and tell which text cannot be
 * treated one character at a time.
 */
#include "pdf_engine/fonts/composed_text.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <array>

#include "foundation/utf8.h"

namespace pdf_editor::pdf::fonts {

bool joins_letter(char32_t character) {
  // The second range holds Korean vowels and final consonants: U+1112 stays a letter of its own,
  // U+1161 joins it to U+D558, and U+11AB then makes that U+D55C.
  return (character >= 0x300 && character < 0x370) || (character > 0x1160 && character < 0x11c3);
}

char32_t thai_mark(char32_t before, char32_t sign) {
  constexpr char32_t first = 0xf700, first_thai = 0xe00, last_thai = 0xe7f;
  constexpr std::u32string_view marks =
      U"\u0e10\u0e34\u0e35\u0e36\u0e37\u0e48\u0e49\u0e4a\u0e4b\u0e4c\u0e48\u0e49\u0e4a\u0e4b\u0e4c"
      U"\u0e0d\u0e31\u0e4d\u0e47\u0e48\u0e49\u0e4a\u0e4b\u0e4c\u0e38\u0e39\u0e3a";
  const auto is_mark = [&](char32_t c) { return c >= first && c < first + marks.size(); };
  const bool is_thai = (before >= first_thai && before <= last_thai) || is_mark(before);
  // The distance from U+F700 is the index in `marks`, whose order must therefore stay. Without a
  // Thai character or another such mark before it, a private code may mean something else and is
  // kept.
  return is_thai && is_mark(sign) ? marks[sign - first] : sign;
}

bool changes_in_word(char32_t character) {
  constexpr std::pair<char32_t, char32_t> scripts[] = {
      {0x0900, 0x0dff},  // of India and Sri Lanka
      {0x0f00, 0x109f},  // Tibetan, Burmese
      {0x1780, 0x18af},  // Khmer, Mongolian
  };
  return std::ranges::any_of(scripts, [&](const auto& script) {
    return character >= script.first && character <= script.second;
  });
}

bool needs_neighbours(std::string_view text) {
  while (!text.empty())
    if (const char32_t character = take_character(text);
        changes_in_word(character) || (character >= 0xe00 && character < 0xf00))
      return true;
  return false;
}

ComposedText ComposedText::of(std::u32string_view text, std::u32string_view shown) {
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* accents = unorm2_getNFCInstance(&error);
  ComposedText result;
  auto& letters = result.letters;
  for (size_t i = 0; i < text.size(); ++i) {
    const auto code = static_cast<UChar32>(text[i]);
    if (u_hasBinaryProperty(code, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) && !shown.contains(text[i]))
      continue;
    const bool joins = joins_letter(text[i]) && !letters.empty() && U_SUCCESS(error);
    // Tried with what is already joined, so accents add up: e, U+0302 and U+0301 become one
    // letter. A negative answer means that the two have no common character.
    const UChar32 both =
        joins ? unorm2_composePair(accents, static_cast<UChar32>(letters.back()), code) : -1;
    if (both >= 0) {
      letters.back() = static_cast<char32_t>(both);
      continue;
    }
    letters += text[i];
    // One entry for each letter, the index where it began: e, U+0301, x gives two letters with the
    // starts 0 and 2.
    result.starts.push_back(i);
  }
  return result;
}

std::u32string with_accents_apart(std::u32string_view text) {
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* rules = unorm2_getNFCInstance(&error);
  std::u32string apart;
  for (const char32_t character : text) {
    std::array<UChar, 8> parts;
    const int32_t length = U_SUCCESS(error)
                               ? unorm2_getDecomposition(rules, static_cast<UChar32>(character),
                                                         parts.data(), parts.size(), &error)
                               : -1;
    if (length < 0 || U_FAILURE(error)) apart += character;
    for (int32_t i = 0; i < length && U_SUCCESS(error);) {
      UChar32 part = 0;
      // Moves i on by one or two units, as a character beyond U+FFFF takes a pair.
      U16_NEXT(parts, i, length, part);
      apart += static_cast<char32_t>(part);
    }
  }
  return apart;
}

}  // namespace pdf_editor::pdf::fonts
