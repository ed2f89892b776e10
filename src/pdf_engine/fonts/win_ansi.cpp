/*
 * Maps a character to its WinAnsiEncoding byte, directly where both have the same number and
 * otherwise by its place in a table, and tests UTF-8 texts by asking for one character after
 * another until one has no byte.
 */
#include "pdf_engine/fonts/win_ansi.h"

#include <algorithm>
#include <array>

#include "foundation/utf8.h"

namespace pdf_editor::content {
namespace {

/// The characters of the bytes 0x80 to 0x9F; five have none.
constexpr std::array<char16_t, 32> upper_controls = {
    0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0,      0x017D, 0,      0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};

}  // namespace

std::optional<uint8_t> winansi_code(char32_t character) {
  if ((character >= 0x20 && character < 0x7f) || (character >= 0xa0 && character <= 0xff))
    return static_cast<uint8_t>(character);
  auto found = std::ranges::find(upper_controls, character);
  // Zero fills the gaps of the table, so without this check it would be found there and give 0x81.
  if (character == 0 || found == upper_controls.end()) return std::nullopt;
  // U+2019 stands at place 18 and gives 0x92.
  return static_cast<uint8_t>(0x80 + (found - upper_controls.begin()));
}

bool fits_win_ansi_line(std::string_view text) {
  while (!text.empty())
    if (!winansi_code(take_character(text))) return false;
  return true;
}

// Only here does a line break pass; a tab has no byte and fails in both tests.
bool fits_win_ansi(std::string_view text) {
  while (!text.empty())
    if (char32_t character = take_character(text); character != '\n' && !winansi_code(character))
      return false;
  return true;
}

}  // namespace pdf_editor::content
