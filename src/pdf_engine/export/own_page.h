#pragma once

#include <memory>
#include <set>
#include <vector>

#include "pdf_engine/engine/engine_document.h"

namespace pdf_editor::exports {

/// The document loaded once more, for pages that are kept over several steps: the open one may be
/// another then. Loading takes as long as drawing many pages, so they share it. Engine thread only.
class SecondPdf {
 public:
  Result<std::shared_ptr<const engine::LoadedPdf>, engine::EngineError> of(
      const engine::EngineDocument& document);

 private:
  std::shared_ptr<const engine::LoadedPdf> pdf_;
  int uses_ = 0;
};

/// A page that nobody else sees, loaded for an export. What was typed into forms and notes is part
/// of its content, behind everything else. Engine thread only.
struct OwnPage {
  std::shared_ptr<const engine::LoadedPdf> pdf;  ///< what the page is kept from
  engine::PdfiumDocument copy;                   ///< null when the page has no such text
  engine::PdfiumPage page;
  int typed_from = INT32_MAX;               ///< the first letter of text typed into forms and notes
  std::vector<engine::FS_RECTF> comments;   ///< where those lie that became part of it
  std::set<engine::FPDF_PAGEOBJECT> looks;  ///< what draws them

  /// With `second` the page may be kept longer than for one step.
  static Result<OwnPage, engine::EngineError> load(engine::EngineDocument& document,
                                                   uint32_t position, SecondPdf* second = nullptr);
};

}  // namespace pdf_editor::exports
