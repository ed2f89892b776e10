#pragma once

#include <string>
#include <vector>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/engine/glyph_texts.h"

namespace pdf_editor::engine {

/// A letter of a page as people read it, and where PDFium has it. Copying, searching and plain
/// texts all go by these.
struct ReadLetter {
  char32_t code = 0;             ///< 0: nothing tells what the glyph means
  int first = 0, last = 0;       ///< PDFium's characters that show it
  bool separates = false;        ///< PDFium put it between others; it takes no room
  bool is_own = false;           ///< PDFium says something else, so its search does not find it
  bool is_joined = false;        ///< with an accent: PDFium knows it without
  bool is_behind_other = false;  ///< PDFium has a text between the letter before and this one that
                                 ///< only lies over them
  bool is_missing = false;       ///< a blank that PDFium does not see; it has the place of the
                                 ///< letter before
  bool is_behind_needless = false;  ///< PDFium has a blank before it that nobody sees
};

std::vector<ReadLetter> read_letters(FPDF_TEXTPAGE text, EngineDocument& document,
                                     uint32_t engine_page);
/// UTF-8, with words whole that run over two lines.
std::string text_of(const std::vector<ReadLetter>& letters);

/// What a sign that stands alone puts on the next letter: some programs write "ü" as "¨u". 0 for
/// all others.
char32_t accent_of(uint32_t sign);
/// The letter with its accent; 0 when there is no such letter.
char32_t composed(uint32_t letter, char32_t accent);

}  // namespace pdf_editor::engine
