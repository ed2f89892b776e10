#pragma once

#include "pdf_engine/fonts/letter_shape.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::text_edit {

/// What a letter of a Type 3 font looks like: its program draws it as any page does, or has a
/// picture of it, dot by dot. Empty for what is neither one colour nor an area.
pdf::fonts::LetterShape program_shape(const pdf::Reader& reader, const pdf::fonts::ShownFont& font,
                                      uint32_t code);

}  // namespace pdf_editor::text_edit
