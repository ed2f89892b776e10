#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace pdf_editor::pdf::fonts {

/// A text as fonts draw it: accents are one with their letters, and signs that only say how to set
/// it are gone. Some fonts have pictures of these.
struct ComposedText {
  std::u32string letters;
  std::vector<size_t> starts;  ///< of each letter, in the text it was made of

  /// `shown`: a text that the signs were seen in, and stay for that reason.
  static ComposedText of(std::u32string_view text, std::u32string_view shown = {});
};

/// The other way round: "é" as "e" and its accent, as many pages have it.
std::u32string with_accents_apart(std::u32string_view text);

/// Fonts for Thai may have each mark several times, for letters of all heights, under codes of
/// their own: says which one stands behind the letter `before`. Any other sign is itself.
char32_t thai_mark(char32_t before, char32_t sign);

/// The accents of the alphabets, and the parts of Korean letters.
bool joins_letter(char32_t character);

/// Letters of India, Tibet, Burma and Cambodia join and change places: one by one they are wrong.
bool changes_in_word(char32_t character);
/// These, and those of Thailand and Laos, whose signs make room for each other.
bool needs_neighbours(std::string_view text);

}  // namespace pdf_editor::pdf::fonts
