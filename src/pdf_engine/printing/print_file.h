#pragma once

#include "foundation/job_control.h"
#include "pdf_engine/engine/engine.h"
#include "pdf_engine/printing/sheets.h"

namespace pdf_editor::printing {

struct PrintFile {
  pdf::ByteChain sheets;
  std::vector<uint32_t> empty;  ///< pages that could not be drawn: their sheets are blank
};

/// What a printer gets: these pages of the document as it is now (places from 0) with the comments
/// and form fields that are meant to be printed. Text stays text, unless the document's owner
/// allows only coarse prints. Blocks.
Result<PrintFile, engine::EngineError> make_print_file(const engine::Engine& engine,
                                                       const engine::DocumentSnapshot& document,
                                                       std::vector<uint32_t> pages,
                                                       const Paper& paper, Fit fit,
                                                       const JobControl& job = {});

}  // namespace pdf_editor::printing
