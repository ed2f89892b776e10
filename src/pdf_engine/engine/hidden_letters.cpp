#include "pdf_engine/engine/hidden_letters.h"

namespace pdf_editor::engine {

HiddenLetters::HiddenLetters(FPDF_TEXTPAGE text, EngineDocument& document, uint32_t engine_page)
    : text_(text) {
  if (document.file && document.file->hides_layers())
    texts_ = FontTexts::read(document, engine_page);
}

bool HiddenLetters::has(int letter) const {
  double x, y;
  if (!texts_ || !pdfium.FPDFText_GetCharOrigin(text_, letter, &x, &y)) return false;
  const FontTexts::Letter* own = texts_->at(x, y);
  return own && own->is_hidden;
}

}  // namespace pdf_editor::engine
