#pragma once

#include "pdf_engine/text_edit/lines.h"

namespace pdf_editor::text_edit {

/// "root_ctx", "evaluate()", "size:" or an address: no sentence goes on from or with it.
bool is_name_in_program(std::u32string_view word);

/// Korean, Hindi or Thai: any word may go on with a sentence.
bool has_no_case(char32_t letter);

/// Letters with marks above and below them, sometimes two, have higher lines.
double height_of_script(const Line& line);

}  // namespace pdf_editor::text_edit
