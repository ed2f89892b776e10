#include "pdf_editor/tool/tab_names.h"

#include <algorithm>

#include "pdf_editor/document/distinct_names.h"

namespace pdf_editor::tool {

std::vector<SharedString> tab_names(const std::vector<DocumentPtr>& documents) {
  std::vector<SharedString> names;
  std::vector<std::filesystem::path> folders;
  for (const DocumentPtr& document : documents) {
    names.push_back(document->name());
    folders.push_back(document->path().value_or(std::filesystem::path()).parent_path());
  }
  return document::names_with_folders(std::move(names), folders);
}

SharedString tab_name(const OpenDocuments& all, const DocumentPtr& document) {
  const auto documents = all.documents();
  const auto found = std::ranges::find(documents, document);
  if (found == documents.end()) return document->name();
  return tab_names(documents)[static_cast<size_t>(found - documents.begin())];
}

}  // namespace pdf_editor::tool
