#pragma once

#include "pdf_engine/content/marks/annotation.h"

namespace pdf_editor::content::marks {

/// What changes in a highlight, underline or strikethrough that lies over other lines now, given in
/// the page's own space. Nothing for one that cannot be drawn.
Entries marked_anew(const pdf::Dictionary& annotation, const std::vector<pdf::Rect>& lines,
                    const pdf::PageEntry& page, pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::content::marks
