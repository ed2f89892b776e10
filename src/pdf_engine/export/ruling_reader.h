#pragma once

#include "pdf_engine/export/frame.h"
#include "pdf_engine/export/own_page.h"
#include "pdf_engine/export/page_content.h"

namespace pdf_editor::exports {

/// The straight lines that a page draws, those of forms on it included, but not of its comments.
/// Engine thread only.
std::vector<Ruling> read_rulings(const OwnPage& page, const engine::PageTransform& transform,
                                 const Frame& frame);

}  // namespace pdf_editor::exports
