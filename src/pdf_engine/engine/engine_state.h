#pragma once

#include <unordered_map>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/engine/published.h"

namespace pdf_editor::engine {

/// What the engine thread owns. Jobs get it one at a time.
class EngineState {
 public:
  explicit EngineState(PublishedDocuments& published) : published_(published) {}

  Result<EngineDocument*, EngineError> document(DocumentId id);

  uint64_t new_page_id() { return ++last_page_id_; }
  uint64_t new_revision() { return ++last_revision_; }
  PageEntry new_page(const EngineDocument& document, uint32_t engine_page);
  /// The entry after a change that may show: new revision, size read again.
  void refresh(const EngineDocument& document, PageEntry& entry);

  /// Takes a loaded document in. It must have a page. `sizes` of another number of pages than
  /// PDFium sees are not believed.
  Result<DocumentId, EngineError> add(std::unique_ptr<EngineDocument> document,
                                      const std::vector<PageSize>& sizes = {});
  void remove(DocumentId id);
  /// Also tells the other threads about it: to be called after every change.
  DocumentSnapshot snapshot(DocumentId id);
  /// Those that were opened from this file, or saved to it.
  std::vector<const EngineDocument*> documents_of(const FileStamp& file) const;

 private:
  std::unordered_map<DocumentId, std::unique_ptr<EngineDocument>> documents_;
  DocumentId next_document_id_ = 1;
  uint64_t last_page_id_ = 1;
  uint64_t last_revision_ = 1;
  PublishedDocuments& published_;
};

}  // namespace pdf_editor::engine
