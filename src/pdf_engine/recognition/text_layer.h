#pragma once

#include "pdf_engine/engine/document_edit.h"
#include "pdf_engine/recognition/recognise.h"

namespace pdf_editor::recognise {

/// Lays recognised words over their places as text that nobody sees: the pages look as before, and
/// can be searched, selected and copied.
struct AddTextLayer {
  std::vector<RecognisedPage> pages;

  engine::EditTraits traits() const {
    return {engine::EditKind::RecogniseText, engine::Right::Change, engine::SaveLevel::Pages};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

}  // namespace pdf_editor::recognise
