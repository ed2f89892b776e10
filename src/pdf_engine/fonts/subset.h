#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// Cutting TrueType fonts down to the glyphs that are used. Glyphs keep their numbers: those left
// out are empty. So text written for one subset can be shown with any other that has its glyphs.
// Fonts are foreign bytes: whatever does not fit together gives no result.

namespace pdf_editor::pdf::fonts {

using GlyphSet = std::set<uint16_t>;
/// Glyphs with the text that each stands for.
using GlyphTexts = std::map<uint16_t, std::u32string>;
using CharacterMap = std::map<char32_t, uint16_t>;

/// Each glyph's program inside `font`; empty for a glyph without an outline.
std::optional<std::vector<std::string_view>> glyph_slices(std::string_view font);

struct SubsetNames {
  std::string_view family, style, postscript;
};
/// What makes small letters sharper on coarse screens, and half of a font's size.
enum class Hints : bool { Drop, Keep };
/// A complete font file with these glyphs, and those that they are made of. Without `characters` it
/// has the character map of `font`.
std::optional<std::string> build_font_subset(std::string_view font, const GlyphSet& glyphs,
                                             const SubsetNames& names,
                                             const CharacterMap* characters = nullptr,
                                             Hints hints = Hints::Keep);

/// The table "cmap" of a font file.
std::string character_table(const CharacterMap& characters);

struct FontTable {
  std::string tag;  ///< four letters
  std::string bytes;
};
/// The same with tables that are added, or take the place of the font's own.
std::optional<std::string> subset_true_type(std::string_view font, const GlyphSet& glyphs,
                                            std::vector<FontTable> extra,
                                            Hints hints = Hints::Keep);

}  // namespace pdf_editor::pdf::fonts
