/*
 * Cuts lines into sentences and answers questions about them for a translator: is there anything
 * to translate, did signs get lost, where can a long sentence be parted. The rules look at whole
 * characters, while results are byte positions or views in the caller's UTF-8 text, which must
 * outlive them; `Characters` links the two. `sentences_of` tries each end mark with `next_after`,
 * which also weighs what stands before and behind it. No state is kept between calls.
 */
#include "pdf_engine/translation/sentences.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <optional>
#include <string>

#include "foundation/utf8.h"

namespace pdf_editor::translation {

namespace {

/// Words that a full stop follows within a sentence, in the languages that are translated.
constexpr std::string_view abbreviations[] = {
    "mr",  "mrs", "ms",  "dr",  "prof", "st",  "no",  "nr",   "vs",  "etc",  "e.g", "i.e",
    "fig", "inc", "ltd", "co",  "kft",  "zrt", "bt",  "nyrt", "stb", "pl",   "ill", "kb",
    "ún",  "vö",  "u",   "sz",  "tel",  "ca",  "bzw", "z.b",  "usw", "evtl", "ggf", "str",
    "dl",  "dna", "sr",  "art", "alin", "lit", "pct", "cf",   "jr"};

// Closers behind an end mark still belong to its sentence. Openers may begin the next one although
// they are no capital letters.
constexpr std::u32string_view terminators = U".!?;…", closers = U"!\").?»’”",
                              openers = U"\"(-“„•«0123456789";

bool is_one_of(std::u32string_view characters, char32_t character) {
  return characters.find(character) != characters.npos;
}
bool is_blank(char32_t character) {
  return u_isUWhiteSpace(static_cast<UChar32>(character));
}

/// A line, character by character, with the place of each.
struct Characters {
  // `places` has one entry more than `text`, the length of the line, so that an end can be looked
  // up like a start: "aé." gives 0, 1, 3, 4.
  explicit Characters(std::string_view line) {
    for (std::string_view rest = line; !rest.empty();) {
      places.push_back(line.size() - rest.size());
      text += take_character(rest);
    }
    places.push_back(line.size());
  }
  std::u32string text;
  std::vector<size_t> places;
};

/// "Dr.", "a.", "12."
bool is_shortened(std::u32string_view word) {
  // The word comes without its last full stop: "e.g." arrives as "e.g", as the list has it.
  std::string lower;
  bool has_other = false;
  for (const char32_t character : word) {
    has_other |= character < U'0' || character > U'9';
    add_character(lower, static_cast<char32_t>(u_tolower(static_cast<UChar32>(character))));
  }
  // A full stop right behind a blank or a bracket has no word, and so shortens nothing. Without
  // this line it would pass below as a number, having no character other than digits.
  if (word.empty()) return false;
  return !has_other || (word.size() == 1 && u_isalpha(static_cast<UChar32>(word[0]))) ||
         std::ranges::find(abbreviations, lower) != std::end(abbreviations);
}

/// Where the next sentence begins, if the one from `start` ends with the character at `end`.
std::optional<size_t> next_after(std::u32string_view text, size_t start, size_t end) {
  size_t next = end + 1;
  while (next < text.size() && is_one_of(closers, text[next])) ++next;
  const size_t blanks = next;
  while (next < text.size() && is_blank(text[next])) ++next;
  // Without a blank the mark stands inside something, as in "3.14". In "..." only the last point
  // can get past here.
  if (next == blanks || next == text.size()) return std::nullopt;
  if (!u_isupper(static_cast<UChar32>(text[next])) && !is_one_of(openers, text[next]))
    return std::nullopt;
  // Only a full stop can also shorten a word. The search for that word stops at a blank, at a
  // bracket or where the sentence starts.
  if (text[end] == U'.') {
    size_t word = end;
    while (word > start && !is_blank(text[word - 1]) && text[word - 1] != U'(') --word;
    if (is_shortened(text.substr(word, end - word))) return std::nullopt;
  }
  return next;
}

}  // namespace

std::vector<std::string_view> sentences_of(std::string_view line) {
  const Characters characters(line);
  std::vector<std::string_view> sentences;
  size_t start = 0;
  // `end` is where the next sentence begins, so the blanks go to the one before. An empty stretch
  // adds nothing, and an empty line has no sentences.
  const auto add = [&](size_t end) {
    const size_t from = characters.places[start];
    if (end > start) sentences.push_back(line.substr(from, characters.places[end] - from));
    start = end;
  };
  for (size_t i = 0; i < characters.text.size(); ++i) {
    if (!is_one_of(terminators, characters.text[i])) continue;
    // In "See fig. A here. It ends." the first full stop fails because of "fig"; the one at 15
    // answers 17, where "It" begins.
    if (const auto next = next_after(characters.text, start, i)) {
      add(*next);
      // The loop's own step then leads to the first character of the next sentence.
      i = *next - 1;
    }
  }
  add(characters.text.size());
  return sentences;
}

bool has_words(std::string_view text) {
  // Anything but a letter sets the count back to 0, so "a1b" has no words.
  int letters = 0;
  while (!text.empty() && letters < 2)
    letters = u_isalpha(static_cast<UChar32>(take_character(text))) ? letters + 1 : 0;
  return letters == 2;
}

bool has_lost_signs(std::string_view text, std::string_view translation) {
  const auto signs_of = [](std::string_view rest) {
    std::u32string signs;
    while (!rest.empty()) {
      const char32_t character = take_character(rest);
      // Mathematical, currency and other symbols count, and so do private use characters, which
      // fonts often fill with signs of their own.
      const uint32_t kind = U_GET_GC_MASK(static_cast<UChar32>(character));
      if (kind & (U_GC_SM_MASK | U_GC_SC_MASK | U_GC_SO_MASK | U_GC_CO_MASK)) signs += character;
    }
    std::ranges::sort(signs);
    return signs;
  };
  // Each sign must occur at least as often as before: "€5 + €6" needs two "€" and one "+". Their
  // order may change and more may be added. `includes` needs both sides sorted.
  return !std::ranges::includes(signs_of(translation), signs_of(text));
}

size_t middle_of(std::string_view sentence) {
  const Characters characters(sentence);
  const std::u32string& text = characters.text;
  // The difference in length between the two parts: of 20 characters, a cut at 8 leaves 12 and 8,
  // so 4. A cut at 0 has the full 20, so any place inside beats it.
  const auto distance = [&](size_t place) {
    return std::max(place, text.size() - place) - std::min(place, text.size() - place);
  };
  size_t best = 0, best_blank = 0;
  // The ends are left out: the character before a blank is looked at, and a blank at the very end
  // would leave nothing for the second part.
  for (size_t i = 1; i + 1 < text.size(); ++i) {
    if (!is_blank(text[i])) continue;
    if (distance(i + 1) < distance(best_blank)) best_blank = i + 1;
    if (is_one_of(U",;:–—)", text[i - 1]) && distance(i + 1) < distance(best)) best = i + 1;
  }
  // A comma near one end helps little.
  if (distance(best) > text.size() / 2) best = best_blank;
  return characters.places[best];
}

}  // namespace pdf_editor::translation
