#pragma once

#include <string>
#include <vector>

#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::joining {

/// What stands at the end of a path of keys from the catalog of an existing file. Its dictionaries
/// may lie inside each other or be objects of their own.
class CatalogValue {
 public:
  CatalogValue(const pdf::Reader& reader, const std::vector<std::string>& keys);

  /// Null when there is nothing yet.
  const pdf::Object& value() const { return value_; }
  /// The object that has it, or will.
  pdf::Reference owner() const { return owner_.id; }
  /// It is the owner itself, not just a part of it.
  bool is_object() const { return path_.empty(); }

  /// `text` is ready to be written into the owner.
  void set(pdf::update::IncrementalUpdate& update, const std::string& text) const;
  /// More elements at the end of an array, which is made if it is missing.
  void append(pdf::update::IncrementalUpdate& update, const std::vector<std::string>& items) const;

 private:
  const pdf::Reader& reader_;
  pdf::FetchedObject owner_;
  pdf::edit::KeyPath path_;
  pdf::Object value_;
};

}  // namespace pdf_editor::joining
