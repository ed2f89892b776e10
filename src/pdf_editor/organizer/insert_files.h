#pragma once

#include "pdf_editor/document/change.h"

namespace pdf_editor::organizer {

/// Puts all pages of PDFs and pictures into the document. When one of them cannot be read, the user
/// is told so, and nothing is inserted.
Task<void> insert_files(document::DocumentPtr document, engine::InsertPosition to,
                        std::vector<std::filesystem::path> files, framework::WindowHandle window);

}  // namespace pdf_editor::organizer
