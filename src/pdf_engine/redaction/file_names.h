#pragma once

#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/redaction/words.h"

namespace pdf_editor::redact {

/// Takes words out of the names under which files are attached, and of those of the pictures and
/// drawings that pages were made of, which some programs leave in a document.
void forget_file_names(engine::ObjectEdits& objects, const Words& words);

}  // namespace pdf_editor::redact
