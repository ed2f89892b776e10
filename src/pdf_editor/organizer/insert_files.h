#pragma once

#include "pdf_editor/document/change.h"
#include "pdf_editor/viewer/pdf_viewer.h"

namespace pdf_editor::organizer {

/// Puts all pages of PDFs and pictures into the document. When one of them cannot be read, the user
/// is told so, and nothing is inserted. True once the pages are there.
Task<bool> insert_files(document::DocumentPtr document, engine::InsertPosition to,
                        std::vector<std::filesystem::path> files, framework::WindowHandle window);
/// The same with a look at the new pages, which may lie below what is in view: without it nothing
/// seems to happen.
Task<bool> insert_and_show(framework::Entity<viewer::PdfViewer> viewer, engine::InsertPosition to,
                           std::vector<std::filesystem::path> files,
                           framework::WindowHandle window);

}  // namespace pdf_editor::organizer
