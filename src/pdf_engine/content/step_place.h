#pragma once

#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/engine/file_contents.h"

namespace pdf_editor::content {

/// The page that the next step of Undo or Redo changes, as it is before; nothing if there are
/// several.
struct PageBeforeStep {
  std::shared_ptr<const engine::ReadFile> file = {};
  uint32_t page = 0;  ///< of the file
  std::vector<marks::MarkEntry> marks = {};
};
/// It is known before steps that are asked for later.
engine::Ticket<PageBeforeStep> page_before_step(const engine::Engine& engine,
                                                engine::DocumentId document, bool undo);

/// Where the page draws something else now: pictures, lines, texts of another colour, form fields.
/// What has gone counts where nothing is new.
engine::Ticket<std::optional<engine::Rect>> redrawn_place(const engine::Engine& engine,
                                                          engine::DocumentId document,
                                                          engine::PageSelector page,
                                                          PageBeforeStep before);

}  // namespace pdf_editor::content
