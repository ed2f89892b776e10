/*
 * Walks a tree of dictionaries depth first with its own stack instead of recursion, and gathers
 * the pairs found in each node's leaf array. Limits on nodes and array elements bound the work,
 * and what was gathered until then is returned.
 */
#include "pdf_engine/pdf/leaf_entries.h"

#include <unordered_set>

namespace pdf_editor::pdf {

std::vector<std::pair<Object, Object>> leaf_entries(const Reader& reader, const Object& root,
                                                    std::string_view leaf) {
  constexpr int most_nodes = 100'000;
  constexpr size_t most_elements = 4'000'000;  // of all arrays together, which nodes may share
  std::vector<std::pair<Object, Object>> entries;
  std::vector<Object> waiting = {root};
  std::unordered_set<Reference> visited;
  size_t elements = 0;
  for (int nodes = 0; !waiting.empty() && nodes < most_nodes && elements < most_elements; ++nodes) {
    const Object next = std::move(waiting.back());
    waiting.pop_back();
    // Ends cycles among the nodes; a node reached twice by reference counts once.
    if (next.reference() && !visited.insert(*next.reference()).second) continue;
    const Object node = reader.resolve(next);
    if (!node.dictionary()) continue;
    const Object pairs = reader.resolve(*node.dictionary(), leaf);
    // A key without a partner is dropped: five elements give two pairs. Keys are resolved, values
    // stay as they are.
    if (const auto* list = pairs.array())
      for (size_t i = 0; i + 1 < list->size(); i += 2)
        entries.emplace_back(reader.resolve((*list)[i].value), (*list)[i + 1].value);
    const Object kids = reader.resolve(*node.dictionary(), "Kids");
    elements += pairs.array() ? pairs.array()->size() : 0;
    elements += kids.array() ? kids.array()->size() : 0;
    // Pushed backwards, so the first kid is popped first and the pairs keep the order of the tree.
    if (const auto* list = kids.array())
      for (size_t i = list->size(); i-- > 0;) waiting.push_back((*list)[i].value);
  }
  return entries;
}

}  // namespace pdf_editor::pdf
