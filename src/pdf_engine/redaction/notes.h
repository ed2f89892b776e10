#pragma once

#include "pdf_engine/forms/form_edits.h"
#include "pdf_engine/redaction/cut_picture.h"
#include "pdf_engine/redaction/words.h"

namespace pdf_editor::redact {

/// Notes under the marks go, with their answers and windows. Text boxes and form fields stay
/// without the words that are covered, and so does every note without `words`, wherever it lies.
void cut_notes(forms::FormEdits& edits, content::walk::Walk& walk, const pdf::PageEntry& page,
               const Areas& areas, const Words& words, PictureCutter& pictures);

}  // namespace pdf_editor::redact
