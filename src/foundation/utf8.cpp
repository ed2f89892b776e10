/*
 * Converts between UTF-8 and code points and cuts UTF-8 at character borders. The conversions go
 * through take_character and add_character, which put U+FFFD for what is no character. The cutting
 * functions only look for continuation bytes and decode nothing, so damaged bytes stay in their
 * pieces unchanged.
 */
#include "foundation/utf8.h"

#include <unicode/utf8.h>

#include <cstdint>

namespace foundation {

char32_t take_character(std::string_view& utf8) {
  if (utf8.empty()) return 0xfffd;
  const auto* bytes = reinterpret_cast<const uint8_t*>(utf8.data());
  size_t length = 0;
  char32_t character = 0;
  // Moves length on by at least one byte, so loops that call this end.
  U8_NEXT_OR_FFFD(bytes, length, utf8.size(), character);
  utf8.remove_prefix(length);
  return character;
}

void add_character(std::string& utf8, char32_t character) {
  // The macro below checks nothing, so invalid values must be replaced first.
  if (character > 0x10ffff || U_IS_SURROGATE(character)) character = 0xfffd;
  char bytes[U8_MAX_LENGTH];
  size_t length = 0;
  U8_APPEND_UNSAFE(bytes, length, character);
  utf8.append(bytes, length);
}

std::u32string to_utf32(std::string_view utf8) {
  std::u32string characters;
  while (!utf8.empty()) characters += take_character(utf8);
  return characters;
}

std::string to_utf8(std::u32string_view characters) {
  std::string utf8;
  for (const char32_t character : characters) add_character(utf8, character);
  return utf8;
}

size_t character_start(std::string_view utf8, size_t place) {
  if (place >= utf8.size()) return utf8.size();
  while (place > 0 && continues_character(utf8[place])) --place;
  return place;
}

size_t character_end(std::string_view utf8, size_t place) {
  while (place < utf8.size() && continues_character(utf8[place])) ++place;
  return std::min(place, utf8.size());
}

std::string_view first_characters(std::string_view utf8, size_t count) {
  size_t end = 0;
  // The + 1 steps off the first byte: over a two-byte character, end goes from 0 to 1, then to 2.
  for (; end < utf8.size() && count > 0; --count) end = character_end(utf8, end + 1);
  return utf8.substr(0, end);
}

std::vector<std::string_view> characters_of(std::string_view utf8) {
  std::vector<std::string_view> characters;
  for (; !utf8.empty(); utf8.remove_prefix(characters.back().size()))
    characters.push_back(first_characters(utf8, 1));
  return characters;
}

}  // namespace foundation
