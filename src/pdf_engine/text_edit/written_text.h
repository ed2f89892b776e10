#pragma once

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

/// Whether a page shows what was planned, letter by letter: each one that stays or moves is at its
/// place, the new ones are there, and no others came or went. `old` is the page as it was.
bool shows_planned(const PageText& old, const PageChange& change, const PageText& now);

/// Reads a page once more that has been written. `TextNotEditable` if it shows anything else.
Result<void, EngineError> check_written(const PageText& old, const PageChange& change,
                                        const engine::EngineDocument& document, uint32_t page);

}  // namespace pdf_editor::text_edit
