/*
 * Guesses the language of a text from points for common small words and for typical letters.
 * detect_language goes through the text once, scoring each character as it comes and each word
 * when it ends, and answers only if one language is clearly ahead. The word lists, the codes and
 * the scores are indexed by the value of Language, so their order must change together with the
 * enum.
 */
#include "pdf_engine/translation/language.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <string>
#include <unordered_map>

#include "foundation/utf8.h"

namespace pdf_editor::translation {

namespace {

using Scores = std::array<float, language_count>;

// In the order of Language.
constexpr std::string_view small_words[] = {
    "the and of to in is for that with on are this be by or it as from at you your we will an not "
    "have",
    "a az és hogy nem is egy meg van ez de csak már mint vagy kell szerint pedig volt amely "
    "illetve valamint fel ki",
    "și în de la cu pe un o este care din pentru nu sau mai sunt fi prin acest această ale lui se "
    "să",
    "der die und das ist nicht mit zu den von sie ein eine auf für dem sich des auch wir werden "
    "bei oder wird",
    "le la les et des est une du que pour dans pas qui sur au avec ce nous vous par sont aux cette "
    "ou",
    "el los las que y en del se por con una para es al lo como más pero sus su este esta son o"};

struct LetterWeight {
  std::u32string_view letters;
  Language language;
  float weight;
};
constexpr LetterWeight letter_weights[] = {
    {U"¡¿ñ", Language::Spanish, 3},           {U"ß", Language::German, 3},
    {U"ä", Language::German, 0.5f},           {U"àçèêùœ", Language::French, 0.5f},
    {U"áéíóöúü", Language::Hungarian, 0.15f}, {U"őű", Language::Hungarian, 3},
    {U"âî", Language::Romanian, 0.5f},        {U"ăşţșț", Language::Romanian, 3}};

// Maps a word to a set of bits, one for each language that lists it: "la" is Romanian (bit 2) and
// French (bit 4), so 20. The keys are views into the literals above and need no storage of their
// own.
const std::unordered_map<std::string_view, uint8_t>& languages_of_word() {
  static const auto table = [] {
    std::unordered_map<std::string_view, uint8_t> words;
    for (size_t i = 0; i < language_count; ++i)
      for (std::string_view rest = small_words[i]; !rest.empty();) {
        const std::string_view word = rest.substr(0, rest.find(' '));
        words[word] |= static_cast<uint8_t>(1 << i);
        // The last word has no space behind it, so the step is limited to what is left.
        rest.remove_prefix(std::min(word.size() + 1, rest.size()));
      }
    return words;
  }();
  return table;
}

void score_word(const std::string& word, Scores& scores) {
  const auto found = languages_of_word().find(word);
  if (found == languages_of_word().end()) return;
  for (size_t i = 0; i < language_count; ++i)
    if (found->second & 1 << i) scores[i] += 1;
}

void score_letter(char32_t letter, Scores& scores) {
  for (const LetterWeight& it : letter_weights)
    if (it.letters.find(letter) != it.letters.npos)
      scores[static_cast<size_t>(it.language)] += it.weight;
}

}  // namespace

std::string_view code_of(Language language) {
  constexpr std::string_view codes[] = {"en", "hu", "ro", "de", "fr", "es"};
  return codes[static_cast<size_t>(language)];
}

std::optional<Language> detect_language(std::string_view text) {
  Scores scores{};
  size_t words = 0;
  std::string word;
  const auto end_word = [&] {
    if (word.empty()) return;
    ++words;
    score_word(word, scores);
    word.clear();
  };
  while (!text.empty()) {
    const auto character = static_cast<UChar32>(take_character(text));
    const auto lower = static_cast<char32_t>(u_tolower(character));
    // Comes before the test for letters, because "¿" and "¡" give points though they end a word.
    score_letter(lower, scores);
    if (!u_isalpha(character))
      end_word();
    else
      add_character(word, lower);
  }
  // A text that ends in a letter still has its last word open.
  end_word();
  if (words <= 2) return std::nullopt;

  const auto best = std::ranges::max_element(scores);
  float second = 0;
  // Compared by address, not by value, so another language with the same score becomes the second
  // and the tie gives no answer.
  for (const float& score : scores)
    if (&score != &*best) second = std::max(second, score);
  // The lead must be more than a fifth: 5 against 4 is enough (4.8), 6 against 5.5 is not (6.6).
  if (*best < 2 || *best <= 1.2f * second) return std::nullopt;
  return static_cast<Language>(best - scores.begin());
}

}  // namespace pdf_editor::translation
