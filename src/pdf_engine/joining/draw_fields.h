#pragma once

#include "pdf_engine/joining/join_pages.h"

namespace pdf_editor::joining {

/// Some forms leave it to every program to draw their fields. In a document with other fields, too,
/// that would go for all of them, and some would lose what they show: so this draws them.
void draw_fields(InputFile& file, const std::string& password);

}  // namespace pdf_editor::joining
