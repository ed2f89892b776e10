#pragma once

#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

/// Rules a little below their text, and a minus in front of it, reach into the lines beside it
/// before the text does.
bool runs_into_text(const PageModel& model, const Paragraph& paragraph, const Line& frame,
                    const SetText::Moved& moved);

/// The white behind a title on the line of a frame would hide something else when it grows, such as
/// the corner of the frame. Nor has such a title a second row.
bool hides_more(const PageModel& model, const Paragraph& paragraph, const Line& frame,
                const SetText::Moved& moved);

/// The colour behind a word begins at the edge of the column, the word a little behind that:
/// another one in front of the row begins where the colour did.
void align_grounds(std::vector<Row>& rows, const std::vector<Attached>& attached,
                   const PageModel& model, const Paragraph& paragraph, const Setting& setting);

/// A link over the end of a row has an underline in each: they meet when its words do. So do the
/// colours of a marker, which end with their letters.
void join_underlines(std::vector<SetText::Moved>& attached, const PageModel& model,
                     const Paragraph& paragraph, double size);

}  // namespace pdf_editor::text_edit
