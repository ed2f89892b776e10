#pragma once

#include "pdf_engine/engine/engine.h"

// What open documents have that their files do not have yet: whatever is made of the files lacks
// it.

namespace pdf_editor::engine {

struct Unsaved {
  bool has_changes = false;
  /// The first file that still has what was redacted in its open document.
  std::optional<std::filesystem::path> not_redacted;
};
Ticket<Unsaved> unsaved_in(const Engine& engine, std::vector<std::filesystem::path> files);

/// Whether the document's file still has what was redacted in the open document.
Ticket<bool> is_redaction_unsaved(const Engine& engine, DocumentId document);

}  // namespace pdf_editor::engine
