#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/pdf/edit.h"

namespace pdf_editor::content {

/// Changes to the document's /AcroForm. Half of all files have it inside the catalog, the others as
/// an object; a document without one gets it.
class FormDictionary {
 public:
  explicit FormDictionary(engine::ObjectEdits& edits);

  const std::optional<pdf::Dictionary>& entries() const { return entries_; }
  void set(std::string key, pdf::ObjectText value) { changes_[std::move(key)] = std::move(value); }
  void remove(std::string key) { changes_[std::move(key)] = std::nullopt; }

  /// The form's fields at the top, and its array of them with one more or one less.
  void add_field(pdf::Reference field);
  void remove_field(pdf::Reference field);
  void replace_field(pdf::Reference field, pdf::Reference by);
  /// Fonts that fields and text boxes name, for programs that write in them.
  void add_fonts(const std::vector<pdf::fonts::StandardFont>& fonts);
  /// Those that fields name that are made here: /Helv for text and /ZaDb for signs.
  void add_field_fonts();
  /// True when the form has a font of this name.
  bool has_font(std::string_view name) const;

  /// To be called once, last.
  void write();

 private:
  void add_missing(std::vector<pdf::edit::EntryEdit> fonts);
  std::vector<pdf::Reference> references(std::string_view key) const;
  std::string text_of(const pdf::FetchedObject& holder, const pdf::Dictionary& dictionary) const;

  engine::ObjectEdits& edits_;
  std::optional<pdf::FetchedObject> holder_;  // the form, or the catalog that it stands in
  bool is_object_ = false;
  std::optional<pdf::Dictionary> entries_;
  std::map<std::string, std::optional<pdf::ObjectText>> changes_;
};

}  // namespace pdf_editor::content
