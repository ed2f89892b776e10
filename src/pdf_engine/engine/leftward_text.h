#pragma once

#include <vector>

#include "pdf_engine/engine/glyph_texts.h"
#include "pdf_engine/engine/read_letters.h"

// Hebrew and Arabic run leftwards; numbers and other scripts among them do not. A page only tells
// where each letter stands.

namespace pdf_editor::engine {

/// A letter of one line, where the page shows it.
struct PlacedLetter {
  static constexpr size_t no_place = SIZE_MAX;

  char32_t code = 0;
  float x = 0, width = 0, size = 0;
  size_t place = no_place;  ///< of the caller's; none: a blank that nobody wrote
  Reach reach = {};

  float right() const { return x + width; }
};

/// The letters of a line as they are read. They come without blanks, in PDFium's order; the gaps
/// tell where blanks belong.
std::vector<PlacedLetter> as_read(const std::vector<PlacedLetter>& line);

/// Puts the lines of a page that have such letters in this order.
void read_leftwards(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters, GlyphTexts& glyphs);

}  // namespace pdf_editor::engine
