#pragma once

#include <filesystem>

#include "foundation/job_control.h"
#include "pdf_engine/engine/engine.h"
#include "pdf_engine/export/format.h"
#include "pdf_engine/export/workbook.h"

namespace pdf_editor::exports {

struct ExportOptions {
  Format format = Format::Text;  ///< not one of pictures: `Engine::export_pictures` writes them
  std::vector<uint32_t> pages;   ///< by their places in the document, in this order
  std::filesystem::path target;
  SheetOptions sheets;           ///< for Excel
  bool slides_with_text = true;  ///< to edit; otherwise slides are pictures only
};

/// Writes pages of a document as a file for another program, all of it or nothing. For a thread
/// that may block. When a page can't be read, the error has its number, from 1.
Result<void, engine::EngineError> export_document(const engine::Engine& engine,
                                                  engine::DocumentId document,
                                                  const ExportOptions& options,
                                                  const JobControl& job = {});

}  // namespace pdf_editor::exports
