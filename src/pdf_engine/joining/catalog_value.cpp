/*
 * Follows a path of keys from the catalog and keeps the value, the last object entered and the
 * keys from there to the value. Writing goes by that object and the remaining keys, so the path
 * need not exist yet.
 */
#include "pdf_engine/joining/catalog_value.h"

#include "pdf_engine/pdf/object_copy.h"

namespace pdf_editor::joining {

using pdf::Object;

CatalogValue::CatalogValue(const pdf::Reader& reader, const std::vector<std::string>& keys)
    : reader_(reader) {
  if (auto catalog = reader.catalog()) owner_ = std::move(*catalog);
  value_ = owner_.value;
  // If AcroForm refers to object 7 and holds Fields directly, the owner is 7 and the path just
  // Fields.
  for (const std::string& key : keys) {
    const Object* next = value_.dictionary() ? value_.dictionary()->get(key) : nullptr;
    path_.push_back(key);
    Object found = next ? *next : Object();
    // The limit ends rings of references.
    for (int hops = 0; found.reference() && hops < 32; ++hops) {
      auto object = reader.get_object(*found.reference());
      if (!object) {
        found = Object();
        break;
      }
      owner_ = std::move(*object);
      path_.clear();
      found = owner_.value;
    }
    value_ = std::move(found);
  }
}

void CatalogValue::set(pdf::update::IncrementalUpdate& update, const std::string& text) const {
  update.set_value(owner_.id, path_, text);
}

void CatalogValue::append(pdf::update::IncrementalUpdate& update,
                          const std::vector<std::string>& items) const {
  if (items.empty()) return;
  std::vector<std::string> all;
  // The array is written anew as a whole, old elements first.
  if (value_.array())
    for (const pdf::Spanned& element : *value_.array())
      all.push_back(text_for(reader_, owner_, element.value, element.span, owner_.id));
  all.insert(all.end(), items.begin(), items.end());
  update.set_array(owner_.id, path_, all);
}

}  // namespace pdf_editor::joining
