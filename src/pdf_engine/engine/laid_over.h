#pragma once

#include <vector>

#include "pdf_engine/engine/read_letters.h"

namespace pdf_editor::engine {

/// PDFium sorts what stands at about the same height by where it begins: a watermark over a line
/// comes between its letters, "CoDRAFTmmunity". Here it gets a line of its own below. True when
/// some of the text runs askew.
bool take_out_laid_over(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters);

}  // namespace pdf_editor::engine
