#pragma once

#include "pdf_editor/tool/open_documents.h"

namespace pdf_editor::tool {

/// What the tabs of open documents are called: those of the same name are told apart by their
/// folders.
std::vector<SharedString> tab_names(const std::vector<DocumentPtr>& documents);
SharedString tab_name(const OpenDocuments& all, const DocumentPtr& document);

}  // namespace pdf_editor::tool
