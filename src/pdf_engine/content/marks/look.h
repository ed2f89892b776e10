#pragma once

#include "pdf_engine/content/marks/mark.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::content::marks {

/// What is drawn in place of a page while one of its marks is moved about. Both pictures show the
/// mark's box.
struct MarkLook {
  engine::PageBitmap mark;  ///< alone, on white: to be multiplied with what lies beneath
  engine::PageBitmap page;  ///< without it
};

/// `scale`: pixels for each point.
engine::Ticket<MarkLook> look_of(const engine::Engine& engine, engine::DocumentId document,
                                 MarkId mark, Rect box, float scale);

}  // namespace pdf_editor::content::marks
