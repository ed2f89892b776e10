#include "pdf_engine/pdf/hidden_layers.h"

#include <algorithm>

#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::pdf {

HiddenLayers::HiddenLayers(const Reader& reader) : reader_(&reader) {
  const auto catalog = reader.catalog();
  if (!catalog) return;
  const auto entry = [&](const Object& value, std::string_view key) {
    return value.dictionary() ? reader.resolve(*value.dictionary(), key) : Object();
  };
  const auto listed = [&](const Object& value, std::string_view key) {
    return references_of(reader, entry(value, key)).value_or(std::vector<Reference>());
  };
  const Object layers = reader.resolve(*catalog->dictionary(), "OCProperties");
  const Object look = entry(layers, "D");
  if (entry(look, "BaseState").is_name("OFF"))
    for (const Reference& id : listed(layers, "OCGs")) hidden_.insert(id);
  for (const Reference& id : listed(look, "ON")) hidden_.erase(id);
  for (const Reference& id : listed(look, "OFF")) hidden_.insert(id);
  // A layer may say itself whether it is for the screen.
  for (const Reference& id : listed(layers, "OCGs")) {
    const Object state =
        entry(entry(entry(reader.resolve(Object(id)), "Usage"), "View"), "ViewState");
    if (state.is_name("OFF"))
      hidden_.insert(id);
    else if (!state.is_null())
      hidden_.erase(id);
  }
}

bool HiddenLayers::hide(Reference layer) const {
  if (hidden_.contains(layer)) return true;
  if (hidden_.empty()) return false;
  const auto choice = reader_->resolve_dictionary(Object(layer));
  return choice && hide(*choice);
}

bool HiddenLayers::hide(const Dictionary& choice) const {
  const Object* groups = choice.get("OCGs");
  if (!groups) return false;
  std::vector<Reference> ids;
  reader_->resolve(*groups).collect_references(ids);
  if (ids.empty() && groups->reference()) ids.push_back(*groups->reference());
  const auto is_hidden = [&](Reference id) { return hidden_.contains(id); };
  const Object policy = reader_->resolve(choice, "P");
  if (ids.empty()) return false;
  if (policy.is_name("AllOn")) return std::ranges::any_of(ids, is_hidden);
  if (policy.is_name("AnyOff")) return std::ranges::none_of(ids, is_hidden);
  if (policy.is_name("AllOff")) return !std::ranges::all_of(ids, is_hidden);
  return std::ranges::all_of(ids, is_hidden);
}

}  // namespace pdf_editor::pdf
