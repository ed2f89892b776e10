#pragma once

#include "pdf_engine/engine/engine.h"
#include "pdf_engine/joining/join_pages.h"

namespace pdf_editor::flattening {

/// The same file with comments and form fields drawn into the pages, where nobody can change them.
/// What does not show is gone; links stay. So does what leaves it to every program how it looks.
Result<joining::InputFile, engine::EngineError> flattened(const joining::InputFile& file);

/// A new document like this one, flattened, and protected by the same password. Blocks.
Result<std::string, engine::EngineError> flatten_document(const engine::Engine& engine,
                                                          engine::DocumentId document);

}  // namespace pdf_editor::flattening
