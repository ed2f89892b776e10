#pragma once

#include "pdf_engine/content/pages.h"

namespace pdf_editor::content {

EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::AddStamps&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::RemoveStamps&);

namespace stamps {

/// After an edit that adds, moves or removes pages: draws the numbers anew that are not right any
/// more, as a part of that edit.
Result<void, engine::EngineError> renumber_pages(engine::EngineState& state,
                                                 engine::EngineDocument& document, Edited& edited);

}  // namespace stamps
}  // namespace pdf_editor::content
