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

}  // namespace pdf_editor::pdf::fonts::true_type
