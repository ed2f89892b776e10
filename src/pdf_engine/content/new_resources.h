#pragma once

#include <string>
#include <vector>

#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/object_copy.h"

namespace pdf_editor::content {

/// The resources of a page or a form as text, to be written with more in them. Everything that was
/// there stays as it is.
class NewResources {
 public:
  /// Those of `holder`, a page or a stream; a page may have them from the nodes above it, and a
  /// form without any uses those of its `page`. They are written into the object `target`.
  NewResources(const pdf::Reader& reader, pdf::Reference holder, pdf::Reference page,
               pdf::Reference target);

  /// Adds an entry, "Font" and "12 0 R" for example, and answers its new name, which begins with
  /// `prefix`. What is there already under a name of its own gets no second one.
  std::string add(std::string_view category, std::string_view prefix, const std::string& value);

  /// What no content names any more.
  void remove(std::string_view category, std::string_view name);
  /// What a category has, as written.
  std::vector<std::string> names(std::string_view category);

  bool is_changed() const { return changed_; }
  std::string text() const;

 private:
  using Entry = pdf::EntryText;
  struct Category {
    std::string key;
    std::string value;  // as it stood, when it was not looked into
    std::vector<Entry> entries;
    bool is_open = false;
  };
  Category& open(std::string_view category);

  const pdf::Reader& reader_;
  pdf::Reference target_;
  std::vector<Category> categories_;
  bool changed_ = false;
};

}  // namespace pdf_editor::content
