#pragma once

#include <map>
#include <string>

#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/redaction/words.h"

namespace pdf_editor::redact {

/// New names, as written, by the old ones.
using Renamed = std::map<std::string, std::string>;

/// Takes words out of the names of places in the document. Whatever leads there needs the new ones.
Renamed forget_place_names(engine::ObjectEdits& objects, const Words& words);

/// The same for the identifiers of elements of the structure tree: web pages become documents with
/// headings in them.
Renamed forget_element_names(engine::ObjectEdits& objects, const Words& words);

/// The same for the names under which files are attached, and for all other lists of names.
void forget_file_names(engine::ObjectEdits& objects, const Words& words);

}  // namespace pdf_editor::redact
