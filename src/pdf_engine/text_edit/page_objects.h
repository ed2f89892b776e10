#pragma once

#include "pdf_engine/engine/engine.h"

namespace pdf_editor::text_edit {

/// Where texts and pictures stand on a page that is shown: quickly found, to tell what can be done
/// at some point. EditablePage knows them better.
struct PageObjects {
  std::vector<engine::Rect> texts, pictures;
  bool has_shapes = false;  ///< beside lines and boxes: they may be drawn letters
};
engine::Ticket<PageObjects> page_objects(const engine::Engine& engine, engine::DocumentId document,
                                         engine::PageKey page);

}  // namespace pdf_editor::text_edit
