#include "pdf_engine/pdf/text_string.h"

#include <unicode/utf16.h>

#include <array>
#include <cstdint>

#include "foundation/utf8.h"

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
    add_character(text, character);
  }
  return text;
}

}  // namespace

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
    while (!bytes.empty()) add_character(text, take_character(bytes));
    return text;
  }
  for (const char byte : bytes) {
    char32_t character = static_cast<uint8_t>(byte);
    for (const SpecialByte& special : special_bytes)
      if (special.byte == character) {
        character = special.character;
        break;
      }
    add_character(text, character);
  }
  return text;
}

}  // namespace pdf_editor::pdf
