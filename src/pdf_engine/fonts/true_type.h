#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

// The tables of a TrueType font file. Not FreeType's job: PDFium brings a FreeType of its own, and
// two in one program get into each other's way.

namespace pdf_editor::pdf::fonts::true_type {

/// Numbers in the file's order; 0 behind the end.
uint32_t read16(std::string_view bytes, size_t at);
uint32_t read32(std::string_view bytes, size_t at);

/// By their four letters.
using Tables = std::map<std::string_view, std::string_view>;

/// Nothing when a table does not lie inside the file.
std::optional<Tables> read_tables(std::string_view font);
/// Empty when there is none.
std::string_view table(const Tables& tables, std::string_view tag);

/// One of the lists that lead from characters to glyphs.
struct CharacterTable {
  uint32_t platform, encoding;  ///< 3 and 1: Unicode; 3 and 0: codes of the font's own; 1: Mac
  std::map<char32_t, uint16_t> glyphs;
};
/// Those of the table "cmap". Rare forms, which PDF files don't use, are left out.
std::vector<CharacterTable> read_character_tables(std::string_view cmap);

}  // namespace pdf_editor::pdf::fonts::true_type
