#pragma once

#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::text_edit {

/// How high letters are, in sizes of their font.
constexpr double small_letters = 0.45, capitals = 0.7;

/// How far large brackets and roots hang down from their place.
constexpr double deepest_sign = 2.4;

/// No letter, as far as the font tells: some call a sign one.
bool is_sign(const PageText& page, size_t glyph);

}  // namespace pdf_editor::text_edit
