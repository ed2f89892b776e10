#include "pdf_engine/text_edit/line_words.h"

#include <unicode/uchar.h>

#include "pdf_engine/fonts/line_breaks.h"

namespace pdf_editor::text_edit {

bool is_name_in_program(std::u32string_view word) {
  constexpr std::u32string_view signs = U"_[]{}=:;<>\\@";
  return word.find_first_of(signs) != word.npos || word.contains(U"()");
}

bool has_no_case(char32_t letter) {
  const auto c = static_cast<UChar32>(letter);
  return u_charType(c) == U_OTHER_LETTER;
}

double height_of_script(const Line& line) {
  constexpr double higher = 1.25;
  return pdf::fonts::needs_dictionary(line.text[0]) ? higher : 1;
}

}  // namespace pdf_editor::text_edit
