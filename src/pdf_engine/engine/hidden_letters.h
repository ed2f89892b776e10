#pragma once

#include <optional>

#include "pdf_engine/engine/font_texts.h"

namespace pdf_editor::engine {

/// Knows which letters of a page are on a layer that is not shown. Most documents have none: there
/// it costs nothing.
class HiddenLetters {
 public:
  HiddenLetters(FPDF_TEXTPAGE text, EngineDocument& document, uint32_t engine_page);
  bool empty() const { return !texts_; }
  /// `letter` is one of PDFium's characters.
  bool has(int letter) const;

 private:
  FPDF_TEXTPAGE text_;
  std::optional<FontTexts> texts_;
};

}  // namespace pdf_editor::engine
