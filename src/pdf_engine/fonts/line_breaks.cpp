#include "pdf_engine/fonts/line_breaks.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>

namespace pdf_editor::pdf::fonts {
namespace {

int32_t break_class(char32_t c) {
  return u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_LINE_BREAK);
}

bool is_written_without_blanks(char32_t c) {
  const bool is_sign = (c >= 0x3000 && c < 0x3040) || (c >= 0xff00 && c < 0xff66);
  UErrorCode error = U_ZERO_ERROR;
  const UScriptCode script = uscript_getScript(static_cast<UChar32>(c), &error);
  return is_sign || script == USCRIPT_HAN || script == USCRIPT_HIRAGANA ||
         script == USCRIPT_KATAKANA || script == USCRIPT_BOPOMOFO;
}

}  // namespace

bool may_break_between(char32_t before, char32_t after) {
  if (before < 0x2e80 && after < 0x2e80) return false;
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
  return (is_free(left) || is_free(right)) &&
         std::ranges::find(not_at_the_start, right) == std::end(not_at_the_start) &&
         std::ranges::find(not_at_the_end, left) == std::end(not_at_the_end);
}

bool are_written_together(char32_t before, char32_t after) {
  return is_written_without_blanks(before) && is_written_without_blanks(after);
}

bool joins_half_words(std::u32string_view text) {
  constexpr std::u32string_view joints[] = {U"and", U"or", U"und", U"oder", U"bzw", U"sowie"};
  const auto end = std::ranges::find_if(
      text, [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) == 0; });
  return std::ranges::find(joints, std::u32string_view(text.begin(), end)) != std::end(joints);
}

}  // namespace pdf_editor::pdf::fonts
