#pragma once

#include "pdf_engine/content/stamps/stamp.h"
#include "pdf_engine/engine/document_edit.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::content {

/// Draws texts into the pages themselves, see content/stamps/stamp.h.
struct AddStamps {
  engine::PageIds pages;
  stamps::StampSettings settings;

  engine::EditTraits traits() const;
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// Takes all of them out again.
struct RemoveStamps {
  engine::PageIds pages;

  engine::EditTraits traits() const {
    return {engine::EditKind::RemoveStamps, engine::Right::Change, engine::SaveLevel::Pages};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

namespace stamps {

/// What the program has written into the margins of an open document: for each of the six places
/// the first text that a page has there.
engine::Ticket<HeaderFooter> margin_texts(const engine::Engine& engine,
                                          engine::DocumentId document);

/// After an edit that adds, moves or removes pages: draws the numbers anew that are not right any
/// more, as a part of that edit.
Result<void, engine::EngineError> renumber_pages(engine::EngineState& state,
                                                 engine::EngineDocument& document,
                                                 engine::Edited& edited);

}  // namespace stamps
}  // namespace pdf_editor::content
