#pragma once

#include "pdf_engine/engine/engine_document.h"

namespace pdf_editor::engine {

/// Comments may leave it to every program to draw them, and PDFium leaves out lines, polygons,
/// drawings and texts. This gives them a look in its document, which is never saved.
void draw_undrawn_comments(FPDF_PAGE page, const EngineDocument& document, uint32_t engine_page);

}  // namespace pdf_editor::engine
