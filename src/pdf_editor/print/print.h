#pragma once

#include "framework/print_dialog.h"
#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/printing/sheets.h"

namespace pdf {
KELVO_ACTION(pdf, Print);
}

namespace pdf_editor::print {

/// Prints what was chosen in the system's dialog, on a printer or into a file. Answers the pages
/// (from 0) that stay empty. Blocks.
Result<std::vector<uint32_t>, engine::EngineError> print_pages(
    const engine::Engine& engine, const engine::DocumentSnapshot& document,
    const std::string& title, const framework::PrintChoice& choice, printing::Fit fit,
    const JobControl& job = {});

/// Asks for the printer and prints the document.
extern const tool::ToolType print;

}  // namespace pdf_editor::print
