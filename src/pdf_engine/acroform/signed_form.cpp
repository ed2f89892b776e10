/*
 * Searches the form's fields from /Fields down through /Kids, with a stack instead of recursion,
 * until one has a /V dictionary with a /ByteRange. Whether that signature is valid is not looked
 * at.
 */
#include "pdf_engine/acroform/signed_form.h"

#include <unordered_set>
#include <vector>

namespace pdf_editor::pdf::acroform {

bool holds_signature(const Reader& reader) {
  const auto catalog = reader.catalog();
  const auto form =
      catalog && catalog->dictionary()
          ? reader.resolve_dictionary(reader.resolve(*catalog->dictionary(), "AcroForm"))
          : std::nullopt;
  if (!form) return false;
  std::vector<Reference> open;
  reader.resolve(*form, "Fields").collect_references(open);
  std::unordered_set<Reference> known;
  while (!open.empty()) {
    const Reference id = open.back();
    open.pop_back();
    // A field that is reached twice is passed over, which also ends a circle in /Kids.
    if (!known.insert(id).second) continue;
    const auto field = reader.resolve_dictionary(Object(id));
    if (!field) continue;
    // The /V of a filled text field is no dictionary, so it does not count.
    if (const auto value = reader.resolve_dictionary(reader.resolve(*field, "V"));
        value && value->find("ByteRange"))
      return true;
    reader.resolve(*field, "Kids").collect_references(open);
  }
  return false;
}

}  // namespace pdf_editor::pdf::acroform
