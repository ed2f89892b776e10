#pragma once

#include <set>
#include <span>

#include "pdf_engine/content/marks/mark.h"
#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::text_edit {

using pdf::fonts::FontLook;

/// How wide the letters are that a page shows, by their codes.
using CodeWidths = std::map<uint32_t, double>;

/// Which of the built-in fonts comes nearest to a font of the page: what it calls itself, and how
/// wide the letters are that it shows. Names alone mislead: many subsets have none that says more.
FontLook nearest_look(const pdf::Reader& reader, const ShownFont& font, const CodeWidths& widths);

/// TeX used to draw its letters as pictures, in fonts without a name: that of an installed font
/// with exactly these widths. Empty when there is none.
std::string tex_name_by_widths(const pdf::Reader& reader, const ShownFont& font,
                               const std::set<uint32_t>& shown_codes);

/// Of the operators that chose it, as far as they say it themselves.
content::marks::Colour seen_colour(const std::string& fill);
/// Of one number, which is a grey, of three or of four. Black for all else.
content::marks::Colour plain_colour(std::span<const double> numbers);

/// Codes that the page shows, by font.
std::map<const ShownFont*, std::set<uint32_t>> shown_codes(const PageText& page);

}  // namespace pdf_editor::text_edit
