#pragma once

#include "framework/element.h"
#include "pdf_editor/document/document.h"

namespace pdf_editor::workspace {

/// The rows above a document's pages that tell what its owner forbids, and how its signatures are.
struct DocumentNotices {
  framework::Entity<document::Document> document;
  bool is_unsaved = false;
  bool shows_signatures = true;  ///< false while the tool that lists them is open
  /// How far that will reach which is still being typed.
  engine::SaveLevel typed = engine::SaveLevel::None;

  framework::Element render(framework::Window& window) const;
};

}  // namespace pdf_editor::workspace
