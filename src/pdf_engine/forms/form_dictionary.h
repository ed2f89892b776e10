#pragma once

#include <map>
#include <optional>
#include <string>

#include "pdf_engine/engine/object_edits.h"

namespace pdf_editor::forms {

/// Changes to the document's /AcroForm. Half of all files have it inside the catalog, the others as
/// an object; a document without one gets it.
class FormDictionary {
 public:
  explicit FormDictionary(engine::ObjectEdits& edits);

  const std::optional<pdf::Dictionary>& entries() const { return entries_; }
  void set(std::string key, pdf::ObjectText value) { changes_[std::move(key)] = std::move(value); }
  void remove(std::string key) { changes_[std::move(key)] = std::nullopt; }

  /// To be called once, last.
  void write();

 private:
  engine::ObjectEdits& edits_;
  pdf::Reference catalog_;
  std::optional<pdf::Reference> object_;  // none: it stands in the catalog
  std::optional<pdf::Dictionary> entries_;
  std::map<std::string, std::optional<pdf::ObjectText>> changes_;
};

}  // namespace pdf_editor::forms
