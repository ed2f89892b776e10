#pragma once

#include <optional>

#include "pdf_engine/fonts/letter_shape.h"

namespace pdf_editor::pdf::fonts {

/// The same letter of another font, with an accent and without.
struct AccentedLetter {
  LetterShape whole, plain;
  float width = 1, height = 1;  ///< how much larger it must be to go with the first font
};
/// A letter with the accent of another font. Nothing when that one touches its letter, or stands
/// beside it.
std::optional<LetterShape> with_accent(const LetterShape& letter, const AccentedLetter& other);

}  // namespace pdf_editor::pdf::fonts
