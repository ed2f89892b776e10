#pragma once

#include "pdf_engine/engine/handles.h"
#include "pdf_engine/redaction/area.h"
#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::redact {

/// Whether PDFium still finds letters under the areas. It reads pages in its own way, so that it
/// tells where broken content means something else to other programs.
bool has_letters_under(engine::FPDF_PAGE page, const Areas& areas);
/// For PageText::hanging.
std::map<size_t, pdf::Rect> hanging_signs(engine::FPDF_PAGE page, const text_edit::PageText& text);

}  // namespace pdf_editor::redact
