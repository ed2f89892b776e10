#pragma once

#include "pdf_engine/text_edit/new_letters.h"

namespace pdf_editor::text_edit {

constexpr char32_t first_foreign = 0x80;

/// Only East Asian letters are really as wide as they are high.
bool is_square(char32_t character);

/// A Thai sign that may stand above a vowel.
bool is_thai_mark(char32_t character);
bool is_lower(char32_t character);

/// As capitals are.
bool is_high(char32_t character);

/// How thick the strokes of a letter are: its ink, spread along its outline.
double stroke_of(const pdf::fonts::LetterShape& shape);
bool has_width(const ShownFont& font, ShownFont::Code code, char32_t character);
bool is_word_character(char32_t c);

}  // namespace pdf_editor::text_edit
