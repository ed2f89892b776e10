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

/// More than any honest table lists, even one whose parts overlap.
constexpr size_t most_characters = 1 << 18;

using Glyphs = std::map<char32_t, uint16_t>;

/// Segments with a shift each, or a list of glyphs.
void read_segments(std::string_view cmap, size_t start, Glyphs& glyphs) {
  size_t width = read16(cmap, start + 6), ends = start + 14, starts = ends + width + 2;
  size_t left = most_characters;
  for (size_t segment = 0; segment < width; segment += 2) {
    uint32_t first = read16(cmap, starts + segment), last = read16(cmap, ends + segment);
    uint32_t delta = read16(cmap, starts + width + segment);
    size_t offset_at = starts + 2 * width + segment, offset = read16(cmap, offset_at);
    for (uint32_t character = first; character <= last && character < 0xffff; ++character) {
      if (left-- == 0) return;
      uint32_t glyph = character;
      if (offset) glyph = read16(cmap, offset_at + offset + 2 * (character - first));
      if (!offset || glyph) glyph = (glyph + delta) & 0xffff;
      if (glyph) glyphs.emplace(character, static_cast<uint16_t>(glyph));
    }
  }
}

void read_groups(std::string_view cmap, size_t start, Glyphs& glyphs) {
  size_t left = most_characters;
  for (size_t i = 0; i < read32(cmap, start + 12); ++i) {
    size_t group = start + 16 + 12 * i;
    if (group + 12 > cmap.size()) return;
    uint32_t first = read32(cmap, group), last = read32(cmap, group + 4);
    for (uint64_t character = first; character <= last; ++character) {
      if (left-- == 0) return;
      glyphs.emplace(static_cast<char32_t>(character),
                     static_cast<uint16_t>(read32(cmap, group + 8) + character - first));
    }
  }
}

}  // namespace

std::vector<CharacterTable> read_character_tables(std::string_view cmap) {
  std::vector<CharacterTable> maps;
  for (size_t i = 0; i < read16(cmap, 2) && maps.size() < 32; ++i) {
    size_t record = 4 + 8 * i, start = read32(cmap, record + 4);
    CharacterTable map{read16(cmap, record), read16(cmap, record + 2), {}};
    switch (read16(cmap, start)) {
      case 0:
        for (char32_t code = 0; code < 256 && start + 6 + code < cmap.size(); ++code)
          if (auto glyph = static_cast<uint8_t>(cmap[start + 6 + code])) map.glyphs[code] = glyph;
        break;
      case 4:
        read_segments(cmap, start, map.glyphs);
        break;
      case 6:
        for (uint32_t code = 0; code < read16(cmap, start + 8); ++code)
          if (uint32_t glyph = read16(cmap, start + 10 + 2 * code))
            map.glyphs[read16(cmap, start + 6) + code] = static_cast<uint16_t>(glyph);
        break;
      case 12:
        read_groups(cmap, start, map.glyphs);
        break;
      default:
        continue;
    }
    maps.push_back(std::move(map));
  }
  return maps;
}

}  // namespace pdf_editor::pdf::fonts::true_type
