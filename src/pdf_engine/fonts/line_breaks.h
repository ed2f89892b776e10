#pragma once

#include <string_view>

namespace pdf_editor::pdf::fonts {

/// Chinese and Japanese are written without blanks: a line may end nearly anywhere.
bool may_break_between(char32_t before, char32_t after);

/// Where a line ends between them, no blank was left out.
bool are_written_together(char32_t before, char32_t after);

/// "oder Physikbuch" behind "Mathe-": the other half of the word comes later.
bool joins_half_words(std::u32string_view text);

}  // namespace pdf_editor::pdf::fonts
