#pragma once

#include <memory>

#include "pdf_engine/fonts/letter_shape.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::pdf::fonts {

/// The letters of a TrueType font after its own program has put them on a grid, as PDFium draws
/// them: always on one of 64 dots, whatever the size. In some fonts of East Asia the program puts
/// the strokes together, too.
class HintedLetters {
 public:
  /// Null for other fonts.
  static std::unique_ptr<HintedLetters> open(const SourceBytes& file);
  ~HintedLetters();

  LetterShape glyph(uint32_t number) const;

 private:
  struct State;
  explicit HintedLetters(std::unique_ptr<State> state);
  std::unique_ptr<State> state_;
};

}  // namespace pdf_editor::pdf::fonts
