#pragma once

#include "pdf_engine/engine/engine_document.h"

namespace pdf_editor::exports {

/// A page that nobody else sees, loaded for one step of an export. What was typed into forms and
/// notes is part of its content, behind everything else. Engine thread only.
struct OwnPage {
  engine::PdfiumDocument copy;  ///< null when the page has no such text
  engine::PdfiumPage page;
  int typed_from = INT32_MAX;  ///< the first letter of text typed into forms and notes

  static Result<OwnPage, engine::EngineError> load(engine::EngineDocument& document,
                                                   uint32_t position);
};

}  // namespace pdf_editor::exports
