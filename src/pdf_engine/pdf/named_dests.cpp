#include "pdf_engine/pdf/named_dests.h"

#include <unordered_set>

namespace pdf_editor::pdf::dests {
namespace {

constexpr int most_nodes = 100'000;
constexpr size_t most_elements = 4'000'000;  // of all arrays together, which nodes may share

void read_name_tree(const Reader& reader, const Object& root,
                    std::unordered_map<std::string, Object>& names) {
  std::vector<Object> waiting = {root};
  std::unordered_set<Reference> visited;
  size_t elements = 0;
  for (int nodes = 0; !waiting.empty() && nodes < most_nodes && elements < most_elements; ++nodes) {
    const Object next = std::move(waiting.back());
    waiting.pop_back();
    if (next.reference() && !visited.insert(*next.reference()).second) continue;
    const Object node = reader.resolve(next);
    if (!node.dictionary()) continue;
    const Object pairs = reader.resolve(*node.dictionary(), "Names");
    if (const auto* list = pairs.array())
      for (size_t i = 0; i + 1 < list->size(); i += 2)
        if (const Object key = reader.resolve((*list)[i].value); key.string())
          names.try_emplace(*key.string(), (*list)[i + 1].value);
    const Object kids = reader.resolve(*node.dictionary(), "Kids");
    elements += pairs.array() ? pairs.array()->size() : 0;
    elements += kids.array() ? kids.array()->size() : 0;
    if (const auto* list = kids.array())
      for (const Spanned& kid : *list) waiting.push_back(kid.value);
  }
}

}  // namespace

NamedDests NamedDests::build(const Reader& reader) {
  NamedDests dests;
  const auto catalog = reader.catalog();
  if (!catalog) return dests;
  const Object by_name = reader.resolve(*catalog->dictionary(), "Dests");
  if (const Dictionary* entries = by_name.dictionary())
    for (const DictEntry& entry : entries->entries)
      dests.by_name.insert_or_assign(entry.key, entry.value);
  const Object names = reader.resolve(*catalog->dictionary(), "Names");
  if (names.dictionary())
    if (const Object* root = names.dictionary()->get("Dests"))
      read_name_tree(reader, *root, dests.by_string);
  return dests;
}

std::optional<Destination> resolve_destination(const Reader& reader, const NamedDests& names,
                                               const Object& value) {
  const auto look_up = [](const auto& table, const std::string& key) {
    const auto found = table.find(key);
    return found == table.end() ? Object() : found->second;
  };
  Object current = value;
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
