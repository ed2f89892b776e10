#pragma once

#include <memory>

#include "pdf_engine/engine/file_contents.h"

namespace pdf_editor::engine {

/// PDFium's own letters for fonts that a file names but does not bring are those of Western Europe:
/// "ő", "č" and whole Cyrillic pages would stay blank. Documents that have others get whole fonts.
/// Call it once, before the first document.
void provide_system_fonts();

/// The document whose fonts PDFium reads from now on.
void remember_font_user(const std::shared_ptr<const ReadFile>& file);

}  // namespace pdf_editor::engine
