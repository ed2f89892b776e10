#pragma once

#include <set>

#include "pdf_engine/engine/engine.h"
#include "pdf_engine/redaction/redact.h"

namespace pdf_editor::redact {

/// What redaction leaves as it is, and where the same words may stand once more.
enum class PlaceLeft : uint8_t {
  Bookmarks,
  Properties,
  Scripts,
  // Nobody looks into these: they count whenever there are any.
  Attachments,
  FormFields,  ///< see is_drawn_from_form
};

/// To be told before `edit` is applied.
engine::Ticket<std::set<PlaceLeft>> places_left(const engine::Engine& engine,
                                                engine::DocumentId document, Redact edit);

}  // namespace pdf_editor::redact
