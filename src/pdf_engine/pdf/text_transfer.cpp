#include "pdf_engine/pdf/text_transfer.h"

#include <algorithm>
#include <array>

#include "foundation/utf8.h"

namespace pdf_editor::pdf {
namespace {

/// Among so many bytes beyond ASCII, the rest of packed data shows that it is none.
constexpr size_t enough_to_tell = 300;

constexpr bool is_high(char byte) {
  return static_cast<uint8_t>(byte) >= 0x80;
}

std::optional<std::string> without_added_returns(std::string_view file) {
  size_t high = 0;
  for (size_t i = 0; i < file.size(); ++i) {
    if (file[i] == '\n' && (i == 0 || file[i - 1] != '\r')) return std::nullopt;
    high += is_high(file[i]);
  }
  if (high < enough_to_tell) return std::nullopt;
  std::string original;
  original.reserve(file.size());
  for (size_t i = 0; i < file.size(); ++i)
    if (file[i] != '\r' || i + 1 == file.size() || file[i + 1] != '\n') original += file[i];
  return original;
}

/// Windows has other characters than Latin-1 for these bytes.
char byte_of(char32_t character) {
  constexpr std::array<char16_t, 32> windows = {
      0x20ac, 0x81,   0x201a, 0x192,  0x201e, 0x2026, 0x2020, 0x2021, 0x2c6,  0x2030, 0x160,
      0x2039, 0x152,  0x8d,   0x17d,  0x8f,   0x90,   0x2018, 0x2019, 0x201c, 0x201d, 0x2022,
      0x2013, 0x2014, 0x2dc,  0x2122, 0x161,  0x203a, 0x153,  0x9d,   0x17e,  0x178};
  if (character < 0x100) return static_cast<char>(character);
  const auto found = std::ranges::find(windows, character);
  return found == windows.end() ? '\0' : static_cast<char>(0x80 + (found - windows.begin()));
}

std::optional<std::string> bytes_of_characters(std::string_view file) {
  std::string original;
  size_t high = 0;
  while (!file.empty()) {
    const char32_t character = take_character(file);
    const char byte = byte_of(character);
    if (character >= 0x100 && byte == '\0') return std::nullopt;
    high += is_high(byte);
    original += byte;
  }
  return high < enough_to_tell ? std::nullopt : std::optional(std::move(original));
}

}  // namespace

std::optional<std::string> undo_text_transfer(std::string_view file) {
  if (auto bytes = bytes_of_characters(file))
    return without_added_returns(*bytes).value_or(std::move(*bytes));
  return without_added_returns(file);
}

}  // namespace pdf_editor::pdf
