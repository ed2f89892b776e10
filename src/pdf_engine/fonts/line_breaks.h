#pragma once

#include <string_view>
#include <vector>

namespace pdf_editor::pdf::fonts {

/// Chinese and Japanese are written without blanks: a line may end nearly anywhere.
bool may_break_between(char32_t before, char32_t after);

/// Thai, Lao, Khmer and Burmese: only a dictionary knows where their words end.
bool needs_dictionary(char32_t letter);

/// Where a line may end first, if the text is one without a blank in front of that.
size_t end_of_first_word(std::u32string_view text);
/// For each letter whether a line may begin with it, behind a blank or without one.
std::vector<bool> word_starts(std::u32string_view text);

/// Whether a sentence may go on from one line to the next without a blank.
bool may_go_on_between(char32_t last, char32_t next);

/// Where a line ends between them, no blank was left out.
bool are_written_together(char32_t before, char32_t after);

/// "oder Physikbuch" behind "Mathe-": the other half of the word comes later.
bool joins_half_words(std::u32string_view text);

}  // namespace pdf_editor::pdf::fonts
