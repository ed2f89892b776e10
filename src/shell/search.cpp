#include "shell/search.h"

#include <unicode/locid.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <vector>

#include "foundation/trim.h"

namespace shell::search {
namespace {

std::vector<std::string> words_of(std::string_view text, bool (*belongs)(UChar32)) {
  std::vector<std::string> words(1);
  auto source = icu::UnicodeString::fromUTF8({text.data(), static_cast<int32_t>(text.size())});
  for (int32_t i = 0; i < source.length(); i = source.moveIndex32(i, 1)) {
    UChar32 letter = source.char32At(i);
    if (belongs(letter))
      icu::UnicodeString(letter).toUTF8String(words.back());
    else if (!words.back().empty())
      words.emplace_back();
  }
  if (words.back().empty()) words.pop_back();
  return words;
}

}  // namespace

std::string fold(std::string_view text) {
  UErrorCode error = U_ZERO_ERROR;
  const icu::Normalizer2* decompose = icu::Normalizer2::getNFDInstance(error);
  auto source = icu::UnicodeString::fromUTF8({text.data(), static_cast<int32_t>(text.size())});
  source.toLower(icu::Locale::getRoot());
  if (U_SUCCESS(error)) source = decompose->normalize(source, error);

  icu::UnicodeString plain;
  for (int32_t i = 0; i < source.length(); i = source.moveIndex32(i, 1)) {
    UChar32 letter = source.char32At(i);
    if (u_charType(letter) == U_NON_SPACING_MARK) continue;
    // Their strokes are no accents of their own.
    if (letter == U'ø') letter = 'o';
    if (letter == U'ł') letter = 'l';
    plain.append(letter);
  }
  std::string folded;
  plain.toUTF8String(folded);
  return folded;
}

std::optional<uint32_t> score(std::string_view query, std::string_view title,
                              std::string_view text) {
  std::string wanted = fold(query), in_title = fold(title), in_text = fold(text);
  auto words = words_of(wanted, [](UChar32 letter) { return !u_isUWhiteSpace(letter); });
  if (words.empty()) return std::nullopt;
  auto title_words = words_of(in_title, [](UChar32 letter) { return u_isalnum(letter) != 0; });

  uint32_t score = 0;
  for (const std::string& word : words) {
    bool starts_word = false;
    for (const std::string& it : title_words) starts_word |= it.starts_with(word);
    if (starts_word)
      score += 3;
    else if (in_title.find(word) != in_title.npos)
      score += 2;
    else if (in_text.find(word) != in_text.npos)
      score += 1;
    else
      return std::nullopt;
  }
  return in_title.starts_with(foundation::trimmed(wanted)) ? score + 2 : score;
}

}  // namespace shell::search
