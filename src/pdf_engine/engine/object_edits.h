#pragma once

#include <map>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::engine {

/// The objects of an open document as it is now, for reading.
struct DocumentObjects {
  pdf::Reader reader;
  pdf::PageTree tree;

  /// By engine page.
  const std::vector<pdf::PageEntry>& pages() const { return tree.pages; }

  static Result<DocumentObjects, EngineError> read(const EngineDocument& document);
};

/// The same to be changed. PDFium, which cannot write most of them, then loads the result in place
/// of its document; everything keeps its object number.
///
///   auto objects = TRY(ObjectEdits::begin(document));
///   objects->set(objects->pages()[engine_page].page, "Rotate", "90");
///   TRY(std::move(*objects).commit(document));
class ObjectEdits {
 public:
  static Result<std::unique_ptr<ObjectEdits>, EngineError> begin(EngineDocument& document);

  const pdf::Reader& reader() const { return objects_.reader; }
  /// By engine page.
  const std::vector<pdf::PageEntry>& pages() const { return objects_.pages(); }
  pdf::Reference page_root() const { return objects_.tree.root; }

  /// Takes new objects.
  pdf::update::IncrementalUpdate& update() { return *update_; }
  /// Gives an entry of an existing dictionary a new value, or takes it away. The last change of an
  /// entry counts.
  void set(pdf::Reference object, std::string key, const pdf::ObjectText& value);
  void remove(pdf::Reference object, std::string key);
  /// Puts a new page, whose /Parent is `page_root`, behind the last one. Answers its engine page.
  uint32_t add_page(pdf::Reference page);

  /// Changes the document. After a failure it is as it was.
  Result<void, EngineError> commit(EngineDocument& document) &&;

 private:
  explicit ObjectEdits(DocumentObjects objects) : objects_(std::move(objects)) {}
  void write_values();

  DocumentObjects objects_;
  std::optional<pdf::update::IncrementalUpdate> update_;  // refers to the reader
  std::map<std::pair<pdf::Reference, std::string>, std::optional<std::string>> values_;
  std::vector<pdf::Reference> new_pages_;
};

}  // namespace pdf_editor::engine
