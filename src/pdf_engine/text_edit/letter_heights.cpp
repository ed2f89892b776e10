/*
 * Judges a glyph by its first character alone: empty text counts as a sign, and so do digits.
 */
#include "pdf_engine/text_edit/letter_heights.h"

#include <unicode/uchar.h>

namespace pdf_editor::text_edit {

bool is_sign(const PageText& page, size_t glyph) {
  const std::u32string& text = page.glyphs[glyph].text;
  return text.empty() || !u_isUAlphabetic(static_cast<UChar32>(text.front()));
}

}  // namespace pdf_editor::text_edit
