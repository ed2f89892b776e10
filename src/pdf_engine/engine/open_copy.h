#pragma once

#include "pdf_engine/engine/engine.h"

namespace pdf_editor::engine {

/// A document's present state with what is still being typed, as a document of its own with the
/// same page ids: for files that are made of it. An edit that fails is left out.
Ticket<DocumentSnapshot> open_copy(const Engine& engine, DocumentId document,
                                   std::vector<TypedEdit> typed);

/// For the engine's own jobs.
Result<std::unique_ptr<EngineDocument>, EngineError> copy_with(EngineState& state,
                                                               const EngineDocument& document,
                                                               const std::vector<TypedEdit>& edits);

}  // namespace pdf_editor::engine
