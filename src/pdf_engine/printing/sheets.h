#pragma once

#include <vector>

#include "pdf_engine/engine/error.h"
#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/walk/matrix.h"

namespace pdf_editor::printing {

/// In points.
struct Paper {
  double width = 595, height = 842;
  pdf::Rect printable{0, 0, 595, 842};  ///< where the printer can draw
};

/// Enlarge: pages fill what can be printed on. Shrink: only those that would not fit get smaller.
enum class Fit : bool { Shrink, Enlarge };

/// From the page's own space to its place in the middle of the paper, turned if it lies better so.
/// `quarter_turns`: how the page is shown, clockwise. `unit`: how many points its own unit is long.
content::Matrix place_on_paper(const pdf::Rect& page, int quarter_turns, const Paper& paper,
                               Fit fit, double unit = 1);

/// A new document with these pages of the old one (from 0, in this order), each on a sheet of its
/// own. Only what stands on the pages themselves comes along: comments and fields must have been
/// made part of them.
Result<pdf::ByteChain, engine::EngineError> lay_on_paper(const pdf::SourceBytes& document,
                                                         const std::vector<uint32_t>& pages,
                                                         const Paper& paper, Fit fit);

}  // namespace pdf_editor::printing
