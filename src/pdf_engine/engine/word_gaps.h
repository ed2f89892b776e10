#pragma once

#include <span>
#include <vector>

#include "foundation/function_ref.h"
#include "pdf_engine/engine/read_letters.h"

namespace pdf_editor::engine {

/// A letter on its line, as wide as its font says.
struct GapLetter {
  char32_t code = 0;
  float start = 0, end = 0;
  float height = 0;
  float size = 0;  ///< of the font
};

/// Ghostscript writes the blank in "for full" as room between the letters "r" and "f", which PDFium
/// takes for one word. Answers the places in such a word that have a blank behind them. A word
/// whose letters all stand apart is whole.
std::vector<size_t> missing_blanks(std::span<const GapLetter> word);

/// PDFium puts a blank behind each letter of "\fi" where a font says that its letters are narrower
/// than they are, or where they are spread. `letters` have one between each. Answers the places of
/// those that have none.
std::vector<size_t> needless_blanks(std::span<const GapLetter> letters);

/// Where all letters are a bit apart, as in listings of TeX, PDFium sees blanks beside the narrow
/// ones: "bi bli ography". Answers the places of these among `count` letters. `gap` is the room
/// between two on one line, as a part of their height.
std::vector<size_t> blanks_in_spread_text(size_t count,
                                          foundation::FunctionRef<bool(size_t)> is_added_blank,
                                          foundation::FunctionRef<char32_t(size_t)> code,
                                          foundation::FunctionRef<float(size_t, size_t)> gap);

/// Whether nobody sees this character, a blank that the file has: some writers move letters closer
/// with one and take its room away again, "librar y".
bool is_squeezed_blank(FPDF_TEXTPAGE text, int index);

/// An accent or a vowel that is drawn on a letter.
bool is_sign(char32_t code);

/// Puts in the missing blanks and takes out those that nobody sees.
void mend_blanks(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters);

}  // namespace pdf_editor::engine
