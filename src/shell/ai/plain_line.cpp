#include "shell/ai/plain_line.h"

#include <algorithm>
#include <utility>

#include "foundation/trim.h"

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

std::string_view take_character(std::string_view& text) {
  size_t end = 1;
  while (end < text.size() && (text[end] & 0xc0) == 0x80) ++end;
  const std::string_view character = text.substr(0, std::min(end, text.size()));
  text.remove_prefix(character.size());
  return character;
}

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
  for (text = foundation::trimmed(text); !text.empty();) {
    const std::string_view character = take_character(text);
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
