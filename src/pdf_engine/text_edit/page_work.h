#pragma once

#include "pdf_engine/engine/document_edit.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/text_edit/editable_page.h"

namespace pdf_editor::text_edit {

/// A page whose own content is about to change.
struct PageWork {
  engine::FoundPage place;
  std::unique_ptr<EditablePage> page;

  static Result<PageWork, engine::EngineError> begin(engine::EngineDocument& document,
                                                     engine::PageKey key);
  /// Into the document. The page's pictures are to be refreshed then.
  Result<engine::Edited, engine::EngineError> write(engine::EngineDocument& document,
                                                    const PageChange& change);
};

}  // namespace pdf_editor::text_edit
