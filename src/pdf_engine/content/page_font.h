#pragma once

#include "pdf_engine/engine/pdfium.h"
#include "pdf_engine/fonts/font_names.h"

namespace pdf_editor::pdf::fonts {

/// What a font of a page looks like. Engine thread only.
FontLook generic_family(engine::FPDF_FONT font);

}  // namespace pdf_editor::pdf::fonts
