#include "pdf_engine/redaction/words.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::redact {
namespace {

/// One character of a text as it is compared. A ligature is several, all at the same place.
struct Character {
  char32_t folded;
  size_t start, end;  // where it stands in the text
};

/// Case, ligatures and the forms of Arabic letters make no difference; accents stand behind their
/// letters.
void add_folded(std::vector<Character>& to, char32_t character, size_t at) {
  if (character < 0x80) {
    to.push_back({character >= 'A' && character <= 'Z' ? character + 32 : character, at, at + 1});
    return;
  }
  UErrorCode error = U_ZERO_ERROR;
  const icu::Normalizer2* parts = icu::Normalizer2::getNFKDInstance(error);
  icu::UnicodeString text(static_cast<UChar32>(character));
  if (U_SUCCESS(error)) text = parts->normalize(text, error);
  for (int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1))
    to.push_back({static_cast<char32_t>(u_foldCase(text.char32At(i), 0)), at, at + 1});
}

/// Runs of white space count as one blank; hyphens that only divide words as nothing.
std::vector<Character> characters_of(const std::u32string& text) {
  std::vector<Character> list;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == 0xad) continue;
    if (!text_edit::is_blank(text[i]))
      add_folded(list, text[i], i);
    else if (!list.empty() && list.back().folded == ' ')
      list.back().end = i + 1;
    else
      list.push_back({' ', i, i + 1});
  }
  return list;
}

/// Pages draw Hebrew and Arabic from the left, so they read backwards letter by letter.
std::vector<Character> backwards(const std::vector<Character>& characters) {
  std::vector<Character> list;
  for (size_t end = characters.size(); end > 0;) {
    size_t start = end - 1;
    while (start > 0 && characters[start - 1].start == characters[start].start) --start;
    for (size_t i = start; i < end; ++i) list.push_back(characters[i]);
    end = start;
  }
  return list;
}

bool is_right_to_left(char32_t character) {
  const auto direction = u_charDirection(static_cast<UChar32>(character));
  return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

bool is_accent(char32_t character) {
  return u_getCombiningClass(static_cast<UChar32>(character)) != 0;
}

}  // namespace

Words::Words(const std::vector<std::string>& words) {
  for (const std::string& word : words) {
    std::u32string text, folded;
    for (std::string_view rest = word; !rest.empty();) text += pdf::take_character(rest);
    for (const Character& character : characters_of(text)) folded += character.folded;
    while (!folded.empty() && folded.front() == ' ') folded.erase(0, 1);
    while (!folded.empty() && folded.back() == ' ') folded.pop_back();
    has_right_to_left_ |= std::ranges::any_of(folded, is_right_to_left);
    if (!folded.empty()) words_.push_back(std::move(folded));
  }
  std::ranges::stable_sort(words_, std::greater(), &std::u32string::size);
}

std::vector<Words::Range> Words::find(const std::u32string& text) const {
  std::vector<Range> found;
  if (words_.empty()) return found;
  auto look_through = [&](const std::vector<Character>& characters) {
    std::u32string plain;
    for (const Character& character : characters) plain += character.folded;
    for (const std::u32string& word : words_)
      for (size_t at = plain.find(word); at != plain.npos; at = plain.find(word, at + 1)) {
        const size_t end = at + word.size();
        if (end < plain.size() && is_accent(plain[end])) continue;  // another letter
        const Character &first = characters[at], &last = characters[end - 1];
        found.push_back({std::min(first.start, last.start), std::max(first.end, last.end)});
        at = end - 1;
      }
  };
  const auto characters = characters_of(text);
  look_through(characters);
  if (has_right_to_left_) look_through(backwards(characters));
  return found;
}

bool Words::take_out_of(std::string& utf8) const {
  if (words_.empty()) return false;
  std::u32string text;
  for (std::string_view rest = utf8; !rest.empty();) text += pdf::take_character(rest);
  const auto found = find(text);
  if (found.empty()) return false;
  std::vector<bool> gone(text.size());
  for (const auto [start, end] : found)
    std::fill(gone.begin() + static_cast<ptrdiff_t>(start),
              gone.begin() + static_cast<ptrdiff_t>(end), true);
  utf8.clear();
  for (size_t i = 0; i < text.size(); ++i)
    if (!gone[i]) pdf::add_character(utf8, text[i]);
  return true;
}

}  // namespace pdf_editor::redact
