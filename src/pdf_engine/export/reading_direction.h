#pragma once

#include "pdf_engine/export/page_content.h"

// Hebrew and Arabic run leftwards, numbers and other scripts among them do not, and Japanese may be
// written downwards. A page only tells where each letter stands.

namespace pdf_editor::exports {

/// Letters of one line as they are read.
std::vector<Letter> as_read(std::vector<Letter> letters);

/// Puts all lines of a page with such letters in the order in which they are read. The others stay.
void put_in_reading_direction(std::vector<TextLine>& lines);

/// Makes lines of what is written downwards, as if the page were turned by a quarter. False when
/// there is nothing of that kind.
bool join_columns(std::vector<TextLine>& lines, float page_width);

/// Most of its letters do.
bool runs_leftwards(const TextLine& line);

}  // namespace pdf_editor::exports
