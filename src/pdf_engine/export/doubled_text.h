#pragma once

#include <vector>

#include "pdf_engine/export/page_content.h"

namespace pdf_editor::exports {

/// Takes out words that were drawn once more at the same place: for a shadow, to look bold, or
/// because a drawing has them twice. Who reads the page sees them once.
void take_out_doubled_words(std::vector<TextLine>& lines);

}  // namespace pdf_editor::exports
