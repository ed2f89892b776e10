#pragma once

#include <vector>

#include "pdf_engine/engine/read_letters.h"

namespace pdf_editor::engine {

/// PDFium sorts what stands at about the same height by where it begins. The letters of a word that
/// runs around a stamp get mixed up by that, "Ludmil al". Here each follows where the one before it
/// ends.
void read_along_curves(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters);

}  // namespace pdf_editor::engine
