#pragma once

#include <set>

#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/redaction/file_names.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::redact {

/// The elements of the structure tree that stand for marked content of a page, and those around
/// them: they repeat its words for screen readers.
std::set<pdf::Reference> elements_of(const pdf::Reader& reader, pdf::Reference page,
                                     const std::set<int64_t>& marked_content);

/// Takes words out of texts that no page shows as its own. `everywhere` go from all notes, form
/// fields and elements of the structure tree; `spoken` from the `elements` alone, whose spoken text
/// goes as a whole when the words cannot be found in it; `labels` from names and tooltips there.
/// Links and bookmarks lead to `places` by their new names. False when something could not be
/// written without them.
bool forget_texts(engine::ObjectEdits& objects, content::walk::Walk& walk, const Words& everywhere,
                  const Words& spoken, const Words& labels,
                  const std::set<pdf::Reference>& elements, const Renamed& places);

}  // namespace pdf_editor::redact
