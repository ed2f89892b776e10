#pragma once

#include "pdf_engine/engine/edits.h"
#include "pdf_engine/engine/engine_state.h"

// Edits of whole pages. PDFium's document only grows: added pages go to its end, and the page table
// puts them in their place; pages that are moved or deleted change the table alone. Saving follows
// the table.

namespace pdf_editor::content {

/// What an edit leaves: the new page table, and what it did inside PDFium, for undo.
struct Edited {
  std::vector<engine::PageEntry> pages;
  std::vector<engine::PageEdit> changes;
};
using EditResult = Result<Edited, engine::EngineError>;

EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::RotatePages&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::DeletePages&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::MovePages&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::DuplicatePages&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::InsertBlankPage&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::CropPages&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::RemoveCrop&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::EditOutline&);

/// Puts copies of these engine pages after the last one and answers the number of the first copy.
/// Copies share content, pictures and fonts with their originals; links, marks and form widgets are
/// their own. PDFium separates shared content by itself when one of the pages is changed.
Result<uint32_t, engine::EngineError> copy_pages(engine::EngineDocument& document,
                                                 const std::vector<uint32_t>& originals);

}  // namespace pdf_editor::content
