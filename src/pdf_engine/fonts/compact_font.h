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

/// How large a unit of its letters is, for a size of 1; mostly a thousandth.
double compact_unit(std::string_view font);

/// The same font with nothing in the place of all other glyphs: it packs better, and each glyph
/// keeps its number. Nothing for a font that cannot be understood.
std::optional<std::string> keep_glyphs(std::string_view font, const std::set<uint32_t>& glyphs);

/// The names that every such font shares, by number.
const std::vector<std::string_view>& standard_strings();

}  // namespace pdf_editor::pdf::fonts
