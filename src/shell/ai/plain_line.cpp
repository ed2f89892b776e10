#include "shell/ai/plain_line.h"

#include <algorithm>
#include <utility>

#include "foundation/trim.h"
#include "foundation/utf8.h"

namespace shell::ai {

namespace {

bool is_between(std::string_view character, std::string_view first, std::string_view last) {
  return character.size() == first.size() && character >= first && character <= last;
}

/// Words of many scripts need them, and they change nothing else.
bool is_harmless(std::string_view character) {
  return character == "\u00ad" || character == "\ufeff" ||
         is_between(character, "\u200b", "\u200d") || is_between(character, "\u2060", "\u2064");
}

}  // namespace

bool is_unseen(std::string_view character) {
  const auto first = static_cast<unsigned char>(character.front());
  return first < 0x20 || first == 0x7f || is_between(character, "\u0080", "\u009f") ||
         is_harmless(character) || character == "\u061c" ||
         is_between(character, "\u200e", "\u200f") || is_between(character, "\u2028", "\u202e") ||
         is_between(character, "\u2065", "\u206f");
}

std::string plain_line(std::string_view text) {
  std::string line;
  bool blank = false;
  text = foundation::trimmed(text);
  for (std::string_view character; !text.empty(); text.remove_prefix(character.size())) {
    character = foundation::first_characters(text, 1);
    constexpr std::string_view blanks = " \t\n\v\f\r";
    if (blanks.find(character) != blanks.npos || character == "\u0085" ||
        is_between(character, "\u2028", "\u2029")) {
      blank = true;
      continue;
    }
    if (std::exchange(blank, false)) line += ' ';
    line += is_unseen(character) && !is_harmless(character) ? "\ufffd" : character;
  }
  return line;
}

}  // namespace shell::ai
