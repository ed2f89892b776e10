#pragma once

#include <set>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::text_edit {

using pdf::fonts::FontLook;

/// Which of the built-in fonts comes nearest to a font of the page: what it calls itself, and how
/// wide the letters are that it shows. Names alone mislead: many subsets have none that says more.
FontLook nearest_look(const pdf::Reader& reader, const ShownFont& font,
                      const std::set<uint32_t>& shown_codes);

/// Codes that the page shows, by font.
std::map<const ShownFont*, std::set<uint32_t>> shown_codes(const PageText& page);

}  // namespace pdf_editor::text_edit
