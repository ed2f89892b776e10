#pragma once

#include "pdf_engine/content/pages.h"

// Edits of marks. All of them change the file's own annotations, whoever made these.

namespace pdf_editor::content {

EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::AddMarks&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::DeleteMarks&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::MoveMark&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::EditMark&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::RestyleMark&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::RecolorMark&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::ResizeMark&);
EditResult apply(engine::EngineState&, engine::EngineDocument&, const engine::ArrangeMark&);

}  // namespace pdf_editor::content
