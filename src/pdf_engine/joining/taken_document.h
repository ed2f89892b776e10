#pragma once

#include "pdf_engine/engine/engine.h"
#include "pdf_engine/joining/join_pages.h"

namespace pdf_editor::joining {

/// An open document as saving would write it now, to make other files of it.
struct TakenDocument {
  engine::PageTable pages;
  InputFile file;

  /// Blocks. `needs`: what the document's owner must allow.
  static Result<TakenDocument, engine::EngineError> take(const engine::Engine& engine,
                                                         engine::DocumentId document,
                                                         engine::Right needs);

  /// A new file of these pages, protected as the document is.
  Result<pdf::ByteChain, engine::EngineError> join(const engine::PageIds& ids) const;
};

}  // namespace pdf_editor::joining
