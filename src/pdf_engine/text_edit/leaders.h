#pragma once

#include "pdf_engine/text_edit/layout.h"
#include "pdf_engine/text_edit/room.h"

namespace pdf_editor::text_edit {

/// In another size or font, too, dots stand below those of the line above.
void keep_places_of_dots(Row& row, const PageText& page, const Line& line, const Room& room);

/// A shorter title has more dots behind it, as far apart as the others.
void lengthen_leaders(std::vector<Row>& rows, const PageText& page, LetterCase& letters);

}  // namespace pdf_editor::text_edit
