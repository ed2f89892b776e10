/*
 * Tells whether an open document with unsaved changes belongs to a given file, even if its path is
 * written differently.
 */
#include "pdf_editor/tool/open_documents.h"

#include <algorithm>

namespace pdf_editor::tool {

bool has_unsaved_changes(const framework::WeakEntity<OpenDocuments>& documents,
                         const std::filesystem::path& file) {
  const auto open = documents.upgrade();
  if (!open) return false;
  return std::ranges::any_of(open->documents(), [&](const DocumentPtr& document) {
    // With an error code equivalent() returns false instead of throwing.
    std::error_code unknown;
    return document->is_unsaved() && document->path() &&
           (*document->path() == file ||
            std::filesystem::equivalent(*document->path(), file, unknown));
  });
}

}  // namespace pdf_editor::tool
