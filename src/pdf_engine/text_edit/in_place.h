#pragma once

#include "pdf_engine/text_edit/layout.h"

namespace pdf_editor::text_edit {

/// Puts new letters where those stood that they replace, while all others stay: what was read as
/// other texts, such as the limits of a sum or the line of a root, still fits then. False if they
/// need more room, or would leave a hole. `dropped`: letters of the page that are gone.
bool set_in_place(std::vector<Row>& rows, const PageText& page, LetterCase& letters,
                  const std::vector<Line>& lines, const Paragraph& paragraph,
                  std::span<const size_t> dropped);

}  // namespace pdf_editor::text_edit
