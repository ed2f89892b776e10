#pragma once

#include <atomic>
#include <mutex>
#include <unordered_map>

#include "pdf_engine/engine/saving/savable.h"

namespace pdf_editor::engine {

/// The open documents as other threads know them. Saving looks here when the engine's own thread
/// does not answer: a page that keeps it busy for ever costs nobody's work.
class PublishedDocuments {
 public:
  void publish(save::SavableDocument document) {
    std::lock_guard lock(mutex_);
    const DocumentId id = document.snapshot.document;
    documents_.insert_or_assign(id, std::move(document));
  }
  void remove(DocumentId id) {
    std::lock_guard lock(mutex_);
    documents_.erase(id);
  }
  Result<save::SavableDocument, EngineError> find(DocumentId id) const {
    std::lock_guard lock(mutex_);
    auto found = documents_.find(id);
    if (found == documents_.end()) return Err(EngineError(EngineError::Kind::DocumentNotOpen));
    return found->second;
  }
  /// For DocumentSnapshot::number.
  uint64_t next_number() { return ++last_number_; }

 private:
  mutable std::mutex mutex_;
  std::unordered_map<DocumentId, save::SavableDocument> documents_;
  std::atomic<uint64_t> last_number_ = 0;
};

}  // namespace pdf_editor::engine
