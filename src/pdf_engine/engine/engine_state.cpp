#include "pdf_engine/engine/engine_state.h"

#include <algorithm>

namespace pdf_editor::engine {

Result<EngineDocument*, EngineError> EngineState::document(DocumentId id) {
  auto found = documents_.find(id);
  if (found == documents_.end()) return Err(EngineError(EngineError::Kind::DocumentNotOpen));
  return found->second.get();
}

PageEntry EngineState::new_page(const EngineDocument& document, uint32_t engine_page) {
  PageEntry entry{.key = {.id = new_page_id()}, .engine_page = engine_page};
  refresh(document, entry);
  return entry;
}

void EngineState::refresh(const EngineDocument& document, PageEntry& entry) {
  entry.key.revision = new_revision();
  if (document.is_lost(entry.engine_page)) return;
  auto size = page_size(document.pdf.document.get(), entry.engine_page);
  entry.width = size.width;
  entry.height = size.height;
}

Result<DocumentId, EngineError> EngineState::add(std::unique_ptr<EngineDocument> document,
                                                 const std::vector<PageSize>& sizes) {
  uint32_t count = document->pdf.page_count();
  if (count == 0) return Err(EngineError(EngineError::Kind::NoPages));
  std::vector<PageEntry> pages;
  pages.reserve(count);
  for (uint32_t i = 0; i < count; ++i) {
    auto size = sizes.size() == count ? sizes[i] : page_size(document->pdf.document.get(), i);
    pages.push_back({{new_page_id(), new_revision()}, size.width, size.height, i});
  }
  document->pages = std::make_shared<const std::vector<PageEntry>>(std::move(pages));
  DocumentId id = next_document_id_++;
  documents_.emplace(id, std::move(document));
  return id;
}

void EngineState::remove(DocumentId id) {
  documents_.erase(id);
  published_.remove(id);
}

std::vector<const EngineDocument*> EngineState::documents_of(const FileStamp& file) const {
  std::vector<const EngineDocument*> found;
  for (const auto& [id, document] : documents_) {
    const auto now = document->path ? FileStamp::of(*document->path) : std::nullopt;
    if (now && now->same_file(file)) found.push_back(document.get());
  }
  return found;
}

DocumentSnapshot EngineState::snapshot(DocumentId id) {
  const EngineDocument& document = *documents_.at(id);
  DocumentSnapshot snapshot{
      .document = id,
      .number = published_.next_number(),
      .pages = document.pages,
      .path = document.path,
      .modified = document.is_modified(),
      .access = document.access(),
      .access_of_others = document.access_of_others(),
      .encrypted = document.is_protected(),
      .signed_file = document.signed_file,
      .signatures_stay_valid = document.keeps_signatures(),
      .signatures_allow = document.signatures_allow,
      .was_repaired = document.was_repaired,
      .lost_pages = document.lost_pages,
  };
  const auto step = [](const std::deque<HistoryStep>& steps) -> std::optional<Step> {
    if (steps.empty()) return std::nullopt;
    return Step{steps.back().traits.kind, steps.back().traits.by_assistant};
  };
  snapshot.undo = step(document.undo);
  snapshot.redo = step(document.redo);
  published_.publish(save::SavableDocument::of(document, snapshot));
  return snapshot;
}

}  // namespace pdf_editor::engine
