#pragma once

#include <set>
#include <vector>

#include "pdf_engine/engine/engine_document.h"

namespace pdf_editor::exports {

/// A page that nobody else sees, loaded for an export. What was typed into forms and notes is part
/// of its content, behind everything else. Engine thread only.
struct OwnPage {
  std::optional<engine::LoadedPdf> pdf;  ///< what the page is kept from
  engine::PdfiumDocument copy;           ///< null when the page has no such text
  engine::PdfiumPage page;
  int typed_from = INT32_MAX;               ///< the first letter of text typed into forms and notes
  std::vector<engine::FS_RECTF> comments;   ///< where those lie that became part of it
  std::set<engine::FPDF_PAGEOBJECT> looks;  ///< what draws them

  enum class For : uint8_t {
    OneStep,   ///< the open document may be another one in the next
    AllSteps,  ///< takes longer: the document is loaded once more
  };
  static Result<OwnPage, engine::EngineError> load(engine::EngineDocument& document,
                                                   uint32_t position, For use = For::OneStep);
};

}  // namespace pdf_editor::exports
