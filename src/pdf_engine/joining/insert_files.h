#pragma once

#include <memory>

#include "pdf_engine/engine/document_edit.h"
#include "pdf_engine/engine/requests.h"
#include "pdf_engine/joining/join_pages.h"

namespace pdf_editor::joining {

/// Puts all pages of other files into an open document, with their links, fields, bookmarks and
/// layers; lost pages of damaged ones are left out.
struct InsertFiles {
  engine::InsertPosition to;
  std::shared_ptr<const std::vector<InputFile>> files;

  engine::EditTraits traits() const {
    return {engine::EditKind::Insert, engine::Right::Assemble, engine::SaveLevel::Pages};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

}  // namespace pdf_editor::joining
