#pragma once

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::engine {

/// Comments may leave it to every program to draw them, and PDFium leaves out lines, polygons,
/// drawings and texts. This gives them a look in its document, which is never saved.
void draw_undrawn_comments(FPDF_PAGE page, const EngineDocument& document, uint32_t engine_page);

/// Writes such looks into the file itself, and those of marked text, rectangles and circles, which
/// PDFium draws but forgets when it writes a page.
void write_undrawn_comments(pdf::update::IncrementalUpdate& update, pdf::Reference page);

}  // namespace pdf_editor::engine
