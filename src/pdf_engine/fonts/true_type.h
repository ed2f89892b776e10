#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>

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

/// What the table "cmap" can be asked for: Unicode, the bytes of a symbol font (from 0xF000), or
/// bytes as an old Macintosh has them.
enum class CharacterTable : uint8_t { Unicode, Symbol, Mac };
std::map<uint32_t, uint16_t> read_characters(std::string_view cmap, CharacterTable kind);

}  // namespace pdf_editor::pdf::fonts::true_type
