#include "pdf_engine/pdf/text_string.h"

#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <array>
#include <cstdint>

namespace pdf_editor::pdf {
namespace {

/// The bytes whose character is not the one of Latin-1.
struct SpecialByte {
  uint8_t byte;
  char16_t character;
};
constexpr std::array<SpecialByte, 40> special_bytes = {{
    {0x18, 0x02D8}, {0x19, 0x02C7}, {0x1A, 0x02C6}, {0x1B, 0x02D9}, {0x1C, 0x02DD}, {0x1D, 0x02DB},
    {0x1E, 0x02DA}, {0x1F, 0x02DC}, {0x80, 0x2022}, {0x81, 0x2020}, {0x82, 0x2021}, {0x83, 0x2026},
    {0x84, 0x2014}, {0x85, 0x2013}, {0x86, 0x0192}, {0x87, 0x2044}, {0x88, 0x2039}, {0x89, 0x203A},
    {0x8A, 0x2212}, {0x8B, 0x2030}, {0x8C, 0x201E}, {0x8D, 0x201C}, {0x8E, 0x201D}, {0x8F, 0x2018},
    {0x90, 0x2019}, {0x91, 0x201A}, {0x92, 0x2122}, {0x93, 0xFB01}, {0x94, 0xFB02}, {0x95, 0x0141},
    {0x96, 0x0152}, {0x97, 0x0160}, {0x98, 0x0178}, {0x99, 0x017D}, {0x9A, 0x0131}, {0x9B, 0x0142},
    {0x9C, 0x0153}, {0x9D, 0x0161}, {0x9E, 0x017E}, {0xA0, 0x20AC},
}};

void append_utf8(std::string& text, char32_t character) {
  std::array<char, U8_MAX_LENGTH> bytes;
  size_t length = 0;
  U8_APPEND_UNSAFE(bytes.data(), length, character);
  text.append(bytes.data(), length);
}

std::string decode_utf16(std::string_view bytes, bool big_endian) {
  std::u16string units;
  for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
    const auto first = static_cast<uint8_t>(bytes[i]);
    const auto second = static_cast<uint8_t>(bytes[i + 1]);
    units += static_cast<char16_t>(big_endian ? first << 8 | second : second << 8 | first);
  }
  std::string text;
  for (size_t i = 0; i < units.size();) {
    char32_t character = 0;
    U16_NEXT_OR_FFFD(units, i, units.size(), character);
    append_utf8(text, character);
  }
  return text;
}

}  // namespace

char32_t take_character(std::string_view& text) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
  size_t length = 0;
  char32_t character = 0;
  U8_NEXT_OR_FFFD(bytes, length, text.size(), character);
  text.remove_prefix(length);
  return character;
}

std::optional<std::string> pdf_doc_encoding(std::string_view utf8) {
  std::string bytes;
  while (!utf8.empty()) {
    const char32_t character = take_character(utf8);
    const bool same_as_latin1 = character < 0x18 || (character >= 0x20 && character < 0x7F) ||
                                (character > 0xA0 && character <= 0xFF && character != 0xAD);
    if (same_as_latin1) {
      bytes += static_cast<char>(character);
      continue;
    }
    bool found = false;
    for (const SpecialByte& special : special_bytes) {
      if (special.character != character) continue;
      bytes += static_cast<char>(special.byte);
      found = true;
      break;
    }
    if (!found) return std::nullopt;
  }
  return bytes;
}

std::string text_string(std::string_view utf8) {
  std::string single_bytes;
  std::string utf16 = "\xFE\xFF";
  bool fits = true;
  while (!utf8.empty()) {
    const char32_t character = take_character(utf8);
    // Left out are the codes that some readers take for Latin-1 and others do not.
    fits = fits &&
           (character == '\n' || character == '\r' || (character >= 0x20 && character <= 0x7E) ||
            (character >= 0xA1 && character <= 0xFF && character != 0xAD));
    if (fits) single_bytes += static_cast<char>(character);
    std::array<char16_t, 2> units;
    size_t count = 0;
    U16_APPEND_UNSAFE(units, count, character);
    for (size_t i = 0; i < count; ++i) {
      utf16 += static_cast<char>(units[i] >> 8);
      utf16 += static_cast<char>(units[i]);
    }
  }
  return fits ? single_bytes : utf16;
}

std::string decode_text_string(std::string_view bytes) {
  if (bytes.starts_with("\xFE\xFF")) return decode_utf16(bytes.substr(2), true);
  if (bytes.starts_with("\xFF\xFE")) return decode_utf16(bytes.substr(2), false);
  std::string text;
  if (bytes.starts_with("\xEF\xBB\xBF")) {
    bytes.remove_prefix(3);
    while (!bytes.empty()) append_utf8(text, take_character(bytes));
    return text;
  }
  for (const char byte : bytes) {
    char32_t character = static_cast<uint8_t>(byte);
    for (const SpecialByte& special : special_bytes)
      if (special.byte == character) {
        character = special.character;
        break;
      }
    append_utf8(text, character);
  }
  return text;
}

void add_character(std::string& utf8, char32_t c) {
  if (c > 0x10ffff || (c >= 0xd800 && c < 0xe000)) c = 0xfffd;
  auto tail = [&](int shift) { utf8 += static_cast<char>(0x80 | (c >> shift & 63)); };
  if (c < 0x80) {
    utf8 += static_cast<char>(c);
  } else if (c < 0x800) {
    utf8 += static_cast<char>(0xc0 | c >> 6);
    tail(0);
  } else if (c < 0x10000) {
    utf8 += static_cast<char>(0xe0 | c >> 12);
    tail(6), tail(0);
  } else {
    utf8 += static_cast<char>(0xf0 | c >> 18);
    tail(12), tail(6), tail(0);
  }
}

}  // namespace pdf_editor::pdf
