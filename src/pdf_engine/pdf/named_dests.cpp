/*
 * Reads a catalog's two kinds of named destinations into tables, one keyed by name and one by
 * string, and later follows a value through them until it reaches an explicit array. The tables
 * hold values as found, so resolving happens at look-up.
 */
#include "pdf_engine/pdf/named_dests.h"

#include "pdf_engine/pdf/leaf_entries.h"

namespace pdf_editor::pdf::dests {

NamedDests NamedDests::build(const Reader& reader) {
  NamedDests dests;
  const auto catalog = reader.catalog();
  if (!catalog) return dests;
  const Object by_name = reader.resolve(*catalog->dictionary(), "Dests");
  // A later duplicate replaces an earlier one here, as in Dictionary::find; in the name tree
  // below, the first one stays.
  if (const Dictionary* entries = by_name.dictionary())
    for (const DictEntry& entry : entries->entries)
      dests.by_name.insert_or_assign(entry.key, entry.value);
  const Object names = reader.resolve(*catalog->dictionary(), "Names");
  if (names.dictionary())
    if (const Object* root = names.dictionary()->get("Dests"))
      for (auto& [name, value] : leaf_entries(reader, *root, "Names"))
        if (name.string()) dests.by_string.try_emplace(*name.string(), std::move(value));
  return dests;
}

std::optional<Destination> resolve_destination(const Reader& reader, const NamedDests& names,
                                               const Object& value) {
  // A missing key gives null, which ends the search in the next step. The result is a copy,
  // because the key belongs to the value about to be overwritten.
  const auto look_up = [](const auto& table, const std::string& key) {
    const auto found = table.find(key);
    return found == table.end() ? Object() : found->second;
  };
  Object current = value;
  // The limit ends names that lead back to themselves. With (ch1) standing for << /D [12 0 R /XYZ
  // 0 792 0] >>, step one finds the dictionary, step two its array, and step three returns page 12
  // 0 R with four view items.
  for (int steps = 0; steps < 8; ++steps) {
    current = reader.resolve(current);
    if (const std::string* name = current.name()) {
      current = look_up(names.by_name, *name);
    } else if (const std::string* string = current.string()) {
      current = look_up(names.by_string, *string);
    } else if (const Dictionary* dictionary = current.dictionary()) {
      current = reader.resolve(*dictionary, "D");
    } else if (const auto* list = current.array(); list && !list->empty()) {
      Destination destination;
      const Object& page = list->front().value;
      if (page.reference())
        destination.page = *page.reference();
      else
        destination.index = page.integer();
      if (!destination.page && !destination.index) return std::nullopt;
      for (size_t i = 1; i < list->size(); ++i) destination.view.push_back((*list)[i].value);
      return destination;
    } else {
      return std::nullopt;
    }
  }
  return std::nullopt;
}

}  // namespace pdf_editor::pdf::dests
