#pragma once

#include <string>
#include <string_view>

#include "pdf_engine/engine/handles.h"

// A page's text as PDFium finds it, and the little Unicode that goes with it.

namespace pdf_editor::engine {

Result<PdfiumTextPage, EngineError> load_text(FPDF_PAGE page);

/// What a letter is set in, as far as its font tells.
struct LetterFont {
  std::string name;
  bool bold = false, italic = false;
  int flags = 0;  ///< as its descriptor has them
};
LetterFont font_of(FPDF_TEXTPAGE text, int letter);

/// Headers, page numbers and watermarks that this program has added: a scan with them is still one.
bool is_stamp(FPDF_PAGEOBJECT object);

constexpr bool is_scalar(uint32_t code) {
  return code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff);
}
bool is_white_space(uint32_t code);
/// Letters of Hebrew, Arabic and their like.
bool is_read_leftwards(uint32_t code);
bool is_blank(std::string_view utf8);
/// Bytes that are not UTF-8 become U+FFFD.
std::u16string to_utf16(std::string_view utf8);
/// Unpaired surrogates become U+FFFD.
std::string to_utf8(std::u16string_view utf16);

}  // namespace pdf_editor::engine
