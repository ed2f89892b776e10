#pragma once

#include <string>

#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::sign {

/// Makes the new object `field` a field of the document's form, which need not exist, and a widget
/// of the page. False when the file's structure makes no sense there.
bool add_signature_field(pdf::update::IncrementalUpdate& update, pdf::Reference page,
                         pdf::Reference field);

/// "Signature3", the first that no field has.
std::string new_field_name(const pdf::Reader& reader);

/// The author certified the document so that nothing may be added, not even a signature.
bool docmdp_forbids_changes(const pdf::Reader& reader);

/// Tells programs to show the fields as they are. Those that draw them anew lose the picture of a
/// signature. Nothing happens when a field has no look to show.
void keep_appearances(pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::sign
