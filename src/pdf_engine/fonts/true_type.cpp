#include "pdf_engine/fonts/true_type.h"

namespace pdf_editor::pdf::fonts::true_type {

uint32_t read16(std::string_view bytes, size_t at) {
  if (at + 2 > bytes.size()) return 0;
  return static_cast<uint32_t>(static_cast<uint8_t>(bytes[at]) << 8 |
                               static_cast<uint8_t>(bytes[at + 1]));
}
uint32_t read32(std::string_view bytes, size_t at) {
  return read16(bytes, at) << 16 | read16(bytes, at + 2);
}

std::optional<Tables> read_tables(std::string_view font) {
  if (font.size() < 12) return std::nullopt;
  size_t count = read16(font, 4);
  if (count == 0 || font.size() < 12 + 16 * count) return std::nullopt;
  Tables tables;
  for (size_t i = 0; i < count; ++i) {
    size_t record = 12 + 16 * i;
    uint64_t offset = read32(font, record + 8), length = read32(font, record + 12);
    if (offset + length > font.size()) return std::nullopt;
    tables[font.substr(record, 4)] = font.substr(offset, length);
  }
  return tables;
}

std::string_view table(const Tables& tables, std::string_view tag) {
  auto found = tables.find(tag);
  return found == tables.end() ? std::string_view() : found->second;
}

namespace {

using Characters = std::map<uint32_t, uint16_t>;

/// More than any font has; overlapping ranges could go on for ever.
constexpr size_t most_steps = 1 << 21;

void read_segments(std::string_view cmap, size_t start, Characters& glyphs) {
  size_t width = read16(cmap, start + 6), ends = start + 14, starts = ends + width + 2, steps = 0;
  for (size_t segment = 0; segment < width; segment += 2) {
    uint32_t first = read16(cmap, starts + segment), last = read16(cmap, ends + segment);
    uint32_t delta = read16(cmap, starts + width + segment);
    size_t offset_at = starts + 2 * width + segment, offset = read16(cmap, offset_at);
    for (uint32_t character = first; character <= last && character < 0xffff; ++character) {
      if (++steps > most_steps) return;
      uint32_t glyph = character;
      if (offset) glyph = read16(cmap, offset_at + offset + 2 * (character - first));
      if (!offset || glyph) glyph = (glyph + delta) & 0xffff;
      if (glyph) glyphs.emplace(character, static_cast<uint16_t>(glyph));
    }
  }
}

void read_groups(std::string_view cmap, size_t start, Characters& glyphs) {
  size_t steps = 0;
  for (size_t i = 0, count = read32(cmap, start + 12); i < count; ++i) {
    size_t group = start + 16 + 12 * i;
    if (group >= cmap.size()) return;
    uint32_t first = read32(cmap, group), last = read32(cmap, group + 4);
    for (uint32_t k = 0; first + k <= last && k <= 0x10ffff; ++k) {
      if (++steps > most_steps) return;
      glyphs.emplace(first + k, static_cast<uint16_t>(read32(cmap, group + 8) + k));
    }
  }
}

}  // namespace

std::map<uint32_t, uint16_t> read_characters(std::string_view cmap, CharacterTable kind) {
  Characters glyphs;
  for (size_t i = 0; i < read16(cmap, 2); ++i) {
    size_t record = 4 + 8 * i, start = read32(cmap, record + 4);
    uint32_t platform = read16(cmap, record), encoding = read16(cmap, record + 2);
    CharacterTable held = platform == 1                    ? CharacterTable::Mac
                          : platform == 3 && encoding == 0 ? CharacterTable::Symbol
                                                           : CharacterTable::Unicode;
    if (held != kind) continue;
    uint32_t format = read16(cmap, start);
    if (format == 4) read_segments(cmap, start, glyphs);
    if (format == 12) read_groups(cmap, start, glyphs);
    // A list of bytes, or of a part of the characters.
    uint32_t first = format == 6 ? read16(cmap, start + 6) : 0;
    uint32_t count = format == 6 ? read16(cmap, start + 8) : format == 0 ? 256 : 0;
    for (uint32_t k = 0; k < count; ++k) {
      uint32_t glyph = format == 6 ? read16(cmap, start + 10 + 2 * size_t{k})
                                   : read16(cmap, start + 5 + size_t{k}) & 0xff;
      if (glyph) glyphs.emplace(first + k, static_cast<uint16_t>(glyph));
    }
  }
  return glyphs;
}

}  // namespace pdf_editor::pdf::fonts::true_type
