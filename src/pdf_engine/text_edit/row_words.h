#pragma once

#include "pdf_engine/text_edit/paragraph_text.h"

namespace pdf_editor::text_edit {

/// White in sizes of the font that parts a sign from a word, but would not part two words.
constexpr double thin_beside_sign = 0.25;

struct Piece {
  size_t start, end;
};

/// Words, and each blank by itself. East Asian letters are words.
std::vector<Piece> pieces_of(std::u32string_view text);
size_t count_words(std::u32string_view text);

}  // namespace pdf_editor::text_edit
