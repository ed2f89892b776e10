#pragma once

#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::text_edit {

/// What small letters fill.
constexpr double small_letters = 0.45;

/// How far large brackets and roots hang down from their place.
constexpr double deepest_sign = 2.4;

/// To their top.
constexpr double capitals = 0.7;

/// Or they call it a letter.
bool is_sign(const PageText& page, size_t glyph);

}  // namespace pdf_editor::text_edit
