#pragma once

#include <set>

#include "pdf_engine/engine/engine_document.h"

namespace pdf_editor::redact {

/// A font that was cut down to the letters of a name still tells them when the name has gone. Takes
/// out what the document shows no more: from subsets that this program has written letter by
/// letter, others, of which `fonts` have lost some, as a whole.
Result<void, engine::EngineError> drop_unused_letters(engine::EngineDocument& document,
                                                      const std::set<pdf::Reference>& fonts);

}  // namespace pdf_editor::redact
