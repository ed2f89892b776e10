#pragma once

#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

/// Writes the changed operators into the page's content, new fonts into its resources. Forms get
/// copies, because others may draw the originals; everything else stays byte for byte. A model of a
/// form changes that form itself.
Result<void, EngineError> write_change(engine::ObjectEdits& objects, const PageModel& model,
                                       const PageChange& change, LetterCase& letters);

}  // namespace pdf_editor::text_edit
