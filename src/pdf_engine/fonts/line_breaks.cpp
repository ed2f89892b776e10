/*
 * Tells where lines of text may be broken and where words start, also in scripts that put no
 * blanks between words. Classes of letters from ICU decide between East Asian neighbours, and
 * blanks alone divide Latin text. For scripts such as Thai the classes are not enough:
 * end_of_first_word first takes all up to a blank or an allowed break, then lets ICU's dictionary
 * shorten that. word_starts repeats this along the text.
 */
#include "pdf_engine/fonts/line_breaks.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

namespace pdf_editor::pdf::fonts {
namespace {

int32_t break_class(char32_t c) {
  return u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_LINE_BREAK);
}

// The ranges are for signs such as U+3001, which ICU counts to no single script. Hangul is left
// out, as Korean has blanks between words.
bool is_written_without_blanks(char32_t c) {
  const bool is_sign = (c >= 0x3000 && c < 0x3040) || (c >= 0xff00 && c < 0xff66);
  UErrorCode error = U_ZERO_ERROR;
  const UScriptCode script = uscript_getScript(static_cast<UChar32>(c), &error);
  return is_sign || needs_dictionary(c) || script == USCRIPT_HAN || script == USCRIPT_HIRAGANA ||
         script == USCRIPT_KATAKANA || script == USCRIPT_BOPOMOFO;
}

/// Where the dictionary ends the first word.
size_t end_of_known_word(std::u32string_view text) {
  constexpr size_t longest = 80;
  // An iterator holds its text and position, so each thread needs its own. It is opened once and
  // used again. Without one the whole text counts as one word.
  static thread_local const std::unique_ptr<UBreakIterator, decltype(&ubrk_close)> breaks(
      [] {
        UErrorCode error = U_ZERO_ERROR;
        return ubrk_open(UBRK_LINE, "", nullptr, 0, &error);
      }(),
      &ubrk_close);
  if (!breaks) return text.size();
  constexpr char16_t ring = 0xe4d, aa = 0xe32, am = 0xe33;  // which many pages have in two parts
  std::u16string letters;
  std::vector<size_t> places;
  for (size_t i = 0; i < std::min(text.size(), longest); ++i) {
    // The ring before it becomes the joined vowel and keeps its place, and this letter gets none.
    // If letters 1 and 2 of a text are such a pair, places is 0, 1, 3, and an end of 2 means
    // letter 3 of the text.
    if (text[i] == aa && letters.ends_with(ring)) {
      letters.back() = am;
      continue;
    }
    // One unit for each letter, as a surrogate pair would put the iterator's positions out of step
    // with places.
    letters += text[i] < 0x10000 ? static_cast<char16_t>(text[i]) : u'\ufffd';
    places.push_back(i);
  }
  UErrorCode error = U_ZERO_ERROR;
  // ICU does not copy the letters, which are gone after the return. So the text must be set anew
  // before each use of the iterator.
  ubrk_setText(breaks.get(), letters.data(), static_cast<int32_t>(letters.size()), &error);
  const int32_t end = U_SUCCESS(error) ? ubrk_following(breaks.get(), 0) : UBRK_DONE;
  return end == UBRK_DONE || std::cmp_equal(end, places.size()) ? text.size()
                                                                : places[static_cast<size_t>(end)];
}

}  // namespace

bool needs_dictionary(char32_t letter) {
  constexpr char32_t first = 0x0e00;
  // Spares the lookup for Latin and other letters before the Thai block.
  return letter >= first && break_class(letter) == U_LB_COMPLEX_CONTEXT;
}

size_t end_of_first_word(std::u32string_view text) {
  // At least one letter, unless the text is empty; otherwise word_starts would never get on. A
  // blank at the start would be taken into the word, so callers skip it first.
  size_t end = std::min<size_t>(text.size(), 1);
  while (end < text.size() && text[end] != U' ' && !may_break_between(text[end - 1], text[end]))
    ++end;
  text = text.substr(0, end);
  return std::ranges::any_of(text, needs_dictionary) ? end_of_known_word(text) : end;
}

std::vector<bool> word_starts(std::u32string_view text) {
  std::vector<bool> starts(text.size());
  for (size_t i = 0; i < text.size();) {
    // For "ab 日本" the starts are a, 日 and 本: Latin letters stay together, ideographs are words of
    // their own.
    starts[i] = text[i] != U' ';
    i += starts[i] ? end_of_first_word(text.substr(i)) : 1;
  }
  return starts;
}

bool may_break_between(char32_t before, char32_t after) {
  // Text with neither side East Asian is only divided at blanks, not even after a hyphen.
  if (before < 0x2e80 && after < 0x2e80) return false;
  // Quotation marks are in both lists, since their class does not say whether they open or close.
  constexpr int32_t not_at_the_start[] = {U_LB_CLOSE_PUNCTUATION,
                                          U_LB_CLOSE_PARENTHESIS,
                                          U_LB_EXCLAMATION,
                                          U_LB_NONSTARTER,
                                          U_LB_INFIX_NUMERIC,
                                          U_LB_QUOTATION,
                                          U_LB_GLUE,
                                          U_LB_COMBINING_MARK,
                                          U_LB_BREAK_SYMBOLS,
                                          U_LB_WORD_JOINER,
                                          U_LB_CONDITIONAL_JAPANESE_STARTER};
  constexpr int32_t not_at_the_end[] = {U_LB_OPEN_PUNCTUATION, U_LB_QUOTATION, U_LB_GLUE,
                                        U_LB_WORD_JOINER};
  const int32_t left = break_class(before), right = break_class(after);
  const auto is_free = [](int32_t it) {
    return it == U_LB_IDEOGRAPHIC || it == U_LB_CLOSE_PUNCTUATION || it == U_LB_NONSTARTER ||
           it == U_LB_CONDITIONAL_JAPANESE_STARTER;
  };
  // One free side is enough: 日 and "a" may be parted, but 日 and "。" may not, as the full stop
  // cannot start a line. Two Hangul syllables have no free side.
  return (is_free(left) || is_free(right)) &&
         std::ranges::find(not_at_the_start, right) == std::end(not_at_the_start) &&
         std::ranges::find(not_at_the_end, left) == std::end(not_at_the_end);
}

// True between any two Thai letters, even inside a word; only end_of_first_word knows where the
// word ends.
bool may_go_on_between(char32_t last, char32_t next) {
  return may_break_between(last, next) || (needs_dictionary(last) && needs_dictionary(next));
}

bool are_written_together(char32_t before, char32_t after) {
  return is_written_without_blanks(before) && is_written_without_blanks(after);
}

bool joins_half_words(std::u32string_view text) {
  // None is the end of a divided word, as "tai" would be in Finnish.
  constexpr std::u32string_view joints[] = {U"and", U"or",  U"und",   U"oder", U"bzw", U"sowie",
                                            U"og",  U"och", U"eller", U"és",   U"vagy"};
  // Only the first run of letters and digits counts: "and/or" gives "and", while "android" or
  // "And" fits none. Text that starts with a sign gives an empty word and so false.
  const auto end = std::ranges::find_if(
      text, [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) == 0; });
  return std::ranges::find(joints, std::u32string_view(text.begin(), end)) != std::end(joints);
}

}  // namespace pdf_editor::pdf::fonts
