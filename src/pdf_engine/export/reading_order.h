#pragma once

#include "pdf_engine/export/page_content.h"

namespace pdf_editor::exports {

/// How a line lies on the page. Raised figures and the like do not make it higher.
struct LineBox {
  float left = 0, right = 0, top = 0, bottom = 0;
  float size = 0;  ///< of its main letters; 0 when it is blank

  float height() const { return bottom - top; }
};
LineBox box_of(const TextLine& line);

/// Puts lines together again that were cut at raised figures, and reads columns one after the other
/// when the file has them line by line.
std::vector<TextLine> reading_order(std::vector<TextLine> lines);

/// Puts what was typed into a form where a reader meets it.
void put_beside_labels(std::vector<TextLine>& lines, std::vector<TextLine> typed);

}  // namespace pdf_editor::exports
