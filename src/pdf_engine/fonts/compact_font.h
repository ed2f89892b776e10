#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/fonts/font_program.h"

namespace pdf_editor::pdf::fonts {

/// Of a font in the Compact Font Format: /FontFile3, or the table "CFF " of an OpenType font.
std::optional<FontProgram> read_compact_font(std::string_view font);

/// The same font with nothing in the place of all other glyphs: it packs better, and each glyph
/// keeps its number. Nothing for a font that cannot be understood.
std::optional<std::string> keep_glyphs(std::string_view font, const std::set<uint32_t>& glyphs);

/// Some programs write into the parts of a font how it is underlined, which belongs to the whole.
/// HarfBuzz reads no such font; here, they tell their names in its place.
std::string without_underlines(std::string_view font);

/// The names that every such font shares, by number.
const std::vector<std::string_view>& standard_strings();

}  // namespace pdf_editor::pdf::fonts
