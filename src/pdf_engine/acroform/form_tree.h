#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::pdf::acroform {

/// The form of a document, and which field stands below which: read once for many widgets. The
/// reader must outlive it.
class FormTree {
 public:
  explicit FormTree(const Reader& reader);

  const Reader& reader() const { return *reader_; }
  /// The catalog's /AcroForm.
  const std::optional<Dictionary>& form() const { return form_; }

  struct Place {
    Reference parent;    ///< the field that lists it among its /Kids
    uint32_t index = 0;  ///< where
  };
  std::optional<Place> place(Reference id) const;
  /// The dictionary of a field that has others below it, without its /Kids; null when there is
  /// none.
  std::shared_ptr<const Dictionary> group(Reference id) const;

 private:
  const Reader* reader_;
  std::optional<Dictionary> form_;
  std::unordered_map<Reference, Place> places_;
  mutable std::unordered_map<Reference, std::shared_ptr<const Dictionary>> groups_;
};

/// A widget, its field and those above: what one does not say it has from the next.
class FieldChain {
 public:
  FieldChain(const FormTree& tree, Reference widget, Dictionary dictionary);

  /// From the nearest dictionary that has it; null when there is none.
  Object value(std::string_view key) const;
  /// The same, and last from the form itself.
  Object value_or_form(std::string_view key) const;
  /// The nearest dictionary that has the key, as it is in there; null when there is none.
  const Object* find(std::string_view key) const;

  /// The nearest with a name; the widget itself when there is none.
  Reference field() const;
  std::string full_name() const;
  /// The field whose widget this is, though the widget does not say so.
  std::optional<Reference> untold_parent() const { return untold_parent_; }

 private:
  struct Level {
    Reference id;
    std::shared_ptr<const Dictionary> dictionary;
  };
  const FormTree* tree_;
  std::vector<Level> levels_;  // the widget first
  std::optional<Reference> untold_parent_;
};

}  // namespace pdf_editor::pdf::acroform
