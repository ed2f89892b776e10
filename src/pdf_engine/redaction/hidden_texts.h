#pragma once

#include <set>

#include "pdf_engine/redaction/cut_page.h"
#include "pdf_engine/redaction/file_names.h"

namespace pdf_editor::redact {

/// Elements of the structure tree, which repeat for screen readers what pages show.
struct Elements {
  std::set<pdf::Reference> texts;     ///< of marked content and drawings, and those around them
  std::set<pdf::Reference> pictures;  ///< what they say describes a covered picture
};
/// `drawings` are forms and pictures that have lost something.
Elements elements_of(const pdf::Reader& reader, const std::set<MarkedContent>& texts,
                     const std::set<MarkedContent>& pictures,
                     const std::set<pdf::Reference>& drawings);

/// Takes words out of texts that no page shows as its own. `everywhere` go from all notes, form
/// fields and elements of the structure tree; `spoken` from the `elements` alone, whose spoken text
/// goes as a whole when the words cannot be found in it; `labels` from names and tooltips there.
/// Links and bookmarks lead to `places` by their new names, elements have new `identifiers`. False
/// when something could not be written without them.
bool forget_texts(engine::ObjectEdits& objects, content::walk::Walk& walk, const Words& everywhere,
                  const Words& spoken, const Words& labels, const Elements& elements,
                  const Renamed& places, const Renamed& identifiers);

/// The same for the property lists that stand in the resources of pages and forms, once these have
/// been written: what they say in place of letters. `spoken` goes as a whole.
Result<void, engine::EngineError> forget_properties(engine::EngineDocument& document,
                                                    const Words& everywhere,
                                                    const std::set<std::string>& spoken);

}  // namespace pdf_editor::redact
