#pragma once

#include "pdf_engine/engine/engine.h"
#include "pdf_engine/engine/saving/savable.h"

namespace pdf_editor::save {

/// A document as it is now, in memory alone. Signatures need not hold there.
struct DocumentCopy {
  SavableDocument document;
  pdf::SourceBytes file;  ///< `document.file_password` opens it

  static Result<DocumentCopy, engine::EngineError> take(const engine::Engine& engine,
                                                        engine::DocumentId document,
                                                        std::optional<engine::Right> needs = {});
};

}  // namespace pdf_editor::save
