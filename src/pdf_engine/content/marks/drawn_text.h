#pragma once

#include "pdf_engine/content/marks/annotation.h"

namespace pdf_editor::content::marks {

/// How most letters of an annotation are drawn. What it says about them in words is often something
/// else: each program reads another one of its entries.
struct DrawnText {
  std::string font;  ///< "ABCDEF+Arial-BoldMT"
  float size = 0;
  Rgb colour = {0, 0, 0};
  int turns = 0;  ///< quarters, clockwise, as the page is shown
};
/// Nothing without an appearance, or for one without text.
std::optional<DrawnText> read_drawn_text(const pdf::Reader& reader,
                                         const pdf::Dictionary& annotation, const ShownPage& page);

}  // namespace pdf_editor::content::marks
