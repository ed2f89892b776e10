#pragma once

#include "pdf_engine/engine/document_edit.h"

namespace pdf_editor::text_edit {

/// Puts another word, or a few, in the place of those that a page shows.
struct ReplaceWord {
  engine::PageKey page;
  std::string old_text, new_text;

  engine::EditTraits traits() const {
    return {engine::EditKind::EditText, engine::Right::Change, engine::SaveLevel::Pages};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

}  // namespace pdf_editor::text_edit
