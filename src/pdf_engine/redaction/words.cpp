#include "pdf_engine/redaction/words.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::redact {
namespace {

struct Character {
  char32_t folded;
  size_t start, end;  // its bytes
};

char32_t folded(char32_t character) {
  return static_cast<char32_t>(u_foldCase(static_cast<UChar32>(character), 0));
}

/// Runs of white space count as one blank; hyphens that only divide words as nothing.
std::vector<Character> characters_of(std::string_view utf8) {
  std::vector<Character> list;
  std::string_view rest = utf8;
  while (!rest.empty()) {
    const size_t start = utf8.size() - rest.size();
    char32_t character = pdf::take_character(rest);
    const size_t end = utf8.size() - rest.size();
    if (character == 0xad) continue;
    if (text_edit::is_blank(character)) {
      if (!list.empty() && list.back().folded == ' ')
        list.back().end = end;
      else
        list.push_back({' ', start, end});
      continue;
    }
    list.push_back({folded(character), start, end});
  }
  return list;
}

}  // namespace

Words::Words(const std::vector<std::string>& words) {
  for (const std::string& word : words) {
    std::u32string folded;
    for (const Character& character : characters_of(word)) folded += character.folded;
    while (!folded.empty() && folded.front() == ' ') folded.erase(0, 1);
    while (!folded.empty() && folded.back() == ' ') folded.pop_back();
    if (!folded.empty()) words_.push_back(std::move(folded));
  }
  std::ranges::stable_sort(words_, std::greater(), &std::u32string::size);
}

std::vector<Words::Range> Words::find(const std::u32string& text) const {
  std::u32string plain = text;
  for (char32_t& character : plain)
    character = text_edit::is_blank(character) ? U' ' : folded(character);
  std::vector<Range> found;
  for (const std::u32string& word : words_)
    for (size_t at = plain.find(word); at != plain.npos; at = plain.find(word, at + word.size()))
      found.push_back({at, at + word.size()});
  return found;
}

bool Words::take_out_of(std::string& utf8) const {
  if (words_.empty()) return false;
  const auto characters = characters_of(utf8);
  std::vector<bool> gone(utf8.size());
  bool found = false;
  for (const std::u32string& word : words_)
    for (auto at = characters.begin();;) {
      at = std::search(at, characters.end(), word.begin(), word.end(),
                       [](const Character& a, char32_t b) { return a.folded == b; });
      if (at == characters.end()) break;
      found = true;
      const auto last = at + static_cast<ptrdiff_t>(word.size()) - 1;
      std::fill(gone.begin() + static_cast<ptrdiff_t>(at->start),
                gone.begin() + static_cast<ptrdiff_t>(last->end), true);
      at = last + 1;
    }
  if (!found) return false;
  std::string left;
  for (size_t i = 0; i < utf8.size(); ++i)
    if (!gone[i]) left += utf8[i];
  utf8 = std::move(left);
  return true;
}

}  // namespace pdf_editor::redact
