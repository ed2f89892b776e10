#pragma once

#include "pdf_engine/engine/form_index.h"
#include "pdf_engine/export/frame.h"
#include "pdf_engine/export/page_content.h"

namespace pdf_editor::exports {

/// What stands in fields whose look nobody has drawn yet: programs do that when they show them.
void add_undrawn_entries(const std::vector<engine::FormField>& fields, const Frame& frame,
                         std::vector<TextLine>& typed);

}  // namespace pdf_editor::exports
