#pragma once

#include "pdf_engine/engine/engine.h"

namespace pdf_editor::text_edit {

/// What lies behind a text: a part of a page without the texts in `hidden`, both as it is shown.
struct BackdropRequest {
  engine::PageKey page;
  engine::Rect area;
  std::vector<engine::Rect> hidden;
  float scale = 1;  ///< pixels for each point
};
engine::Ticket<engine::PageBitmap> backdrop(const engine::Engine& engine,
                                            engine::DocumentId document, BackdropRequest request);

}  // namespace pdf_editor::text_edit
