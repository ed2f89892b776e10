#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8, their characters code points. Places in them are bytes.

namespace foundation {

/// Takes one character off the front. Damaged bytes become U+FFFD, one for each character that was
/// cut short: what follows it stays whole.
char32_t take_character(std::string_view& utf8);
/// U+FFFD for what is none.
void add_character(std::string& utf8, char32_t character);

std::u32string to_utf32(std::string_view utf8);
std::string to_utf8(std::u32string_view characters);

/// Whether a byte belongs to a character that began before it.
constexpr bool continues_character(char byte) {
  return (byte & 0xc0) == 0x80;
}
constexpr size_t count_characters(std::string_view utf8) {
  return utf8.size() - static_cast<size_t>(std::ranges::count_if(utf8, continues_character));
}

// A place inside a character moves to one of its ends, one behind the text to the text's end.
size_t character_start(std::string_view utf8, size_t place);
size_t character_end(std::string_view utf8, size_t place);
std::string_view first_characters(std::string_view utf8, size_t count);
/// Each with all its bytes.
std::vector<std::string_view> characters_of(std::string_view utf8);

}  // namespace foundation

using foundation::add_character;
using foundation::take_character;
