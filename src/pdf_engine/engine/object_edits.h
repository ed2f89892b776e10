#pragma once

#include <map>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::engine {

/// The objects of an open document as it is now, to be read and changed together. PDFium, which
/// cannot write most of them, then loads the result in place of its document; everything keeps its
/// object number.
class ObjectEdits {
 public:
  static Result<std::unique_ptr<ObjectEdits>, EngineError> begin(const EngineDocument& document);

  const pdf::Reader& reader() const { return reader_; }
  /// By engine page.
  const std::vector<pdf::PageEntry>& pages() const { return pages_; }

  /// Takes new objects.
  pdf::update::IncrementalUpdate& update() { return *update_; }
  /// Gives an entry of an existing dictionary a new value, or takes it away. The last change of an
  /// entry counts.
  void set(pdf::Reference object, std::string key, const pdf::ObjectText& value);
  void remove(pdf::Reference object, std::string key);

  /// Changes the document and answers what was done, for undo.
  Result<SetObjectValues, EngineError> commit(EngineDocument& document) &&;

 private:
  friend Result<void, EngineError> set_object_values(EngineDocument&, const SetObjectValues&);
  using Values = std::map<std::pair<pdf::Reference, std::string>, std::optional<std::string>>;

  ObjectEdits(pdf::Reader reader, std::vector<pdf::PageEntry> pages)
      : reader_(std::move(reader)), pages_(std::move(pages)) {}
  static Result<std::unique_ptr<ObjectEdits>, EngineError> open(const EngineDocument& document,
                                                                pdf::SourceBytes bytes);
  Result<pdf::SourceBytes, EngineError> with_turned_pages(const EngineDocument& document,
                                                          const std::set<uint32_t>& turned) &&;
  Result<void, EngineError> load(EngineDocument& document) &&;

  pdf::Reader reader_;
  std::vector<pdf::PageEntry> pages_;
  std::optional<pdf::update::IncrementalUpdate> update_;  // refers to the reader
  Values values_;
  size_t file_size_ = 0;  // the beginning of the bytes that is the file as it was opened
};

/// Gives the entries their values of `change.after`.
Result<void, EngineError> set_object_values(EngineDocument& document,
                                            const SetObjectValues& change);

}  // namespace pdf_editor::engine
