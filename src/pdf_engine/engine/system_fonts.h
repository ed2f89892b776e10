#pragma once

#include <memory>

#include "pdf_engine/engine/file_contents.h"

namespace pdf_editor::engine {

/// PDFium's own letters for fonts that a file names but does not bring are those of Western Europe:
/// "ő", "č" and whole Cyrillic pages would stay blank. Pages that have others get whole fonts. Call
/// it once, before the first document.
void provide_system_fonts();

/// The page whose fonts PDFium reads from now on.
void remember_font_user(const std::shared_ptr<const ReadFile>& file, uint32_t page);

}  // namespace pdf_editor::engine
