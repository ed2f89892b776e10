#include "pdf_engine/engine/saving/prune_outline.h"

#include <unordered_set>

#include "pdf_engine/pdf/outline_targets.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::save {

using namespace pdf;

namespace {

class Pruner {
 public:
  Pruner(const Reader& reader, const PageTree& tree, const std::vector<bool>& kept,
         update::IncrementalUpdate& update)
      : reader_(reader), targets_(reader, tree), kept_(kept), update_(update) {}

  /// Answers how many bookmarks are left below `parent` when all of them are open.
  int64_t prune(Reference parent, const Dictionary& dictionary, int depth) {
    constexpr int deepest = 63;
    std::vector<Reference> left;
    int64_t total = 0;
    const Object* next = dictionary.get("First");
    FetchedObject item;
    while (next && next->reference() && depth < deepest &&
           visited_.insert(*next->reference()).second) {
      auto object = reader_.get_object(*next->reference());
      if (!object || !object->dictionary()) break;
      item = std::move(*object);
      const int64_t below = prune(item.id, *item.dictionary(), depth + 1);
      const auto page = targets_.page_of(*item.dictionary());
      if (below > 0 || (page && kept_[*page])) {
        left.push_back(item.id);
        total += 1 + below;
      }
      next = item.dictionary()->get("Next");
    }
    link(parent, left);
    const Object count = reader_.resolve(dictionary, "Count");
    if (left.empty())
      update_.remove_value(parent, {"Count"});
    else
      update_.set_value(parent, {"Count"},
                        std::to_string(count.integer().value_or(1) < 0 ? -total : total));
    return total;
  }

 private:
  void link(Reference parent, const std::vector<Reference>& items) {
    const auto set = [&](Reference id, const char* key, const Reference* value) {
      if (value)
        update_.set_value(id, {key}, write::write_reference(*value));
      else
        update_.remove_value(id, {key});
    };
    set(parent, "First", items.empty() ? nullptr : &items.front());
    set(parent, "Last", items.empty() ? nullptr : &items.back());
    for (size_t i = 0; i < items.size(); ++i) {
      set(items[i], "Prev", i > 0 ? &items[i - 1] : nullptr);
      set(items[i], "Next", i + 1 < items.size() ? &items[i + 1] : nullptr);
    }
  }

  const Reader& reader_;
  outline::OutlineTargets targets_;
  const std::vector<bool>& kept_;
  update::IncrementalUpdate& update_;
  std::unordered_set<Reference> visited_;
};

}  // namespace

void prune_outline(const Reader& reader, const PageTree& tree, const std::vector<bool>& kept,
                   update::IncrementalUpdate& update) {
  auto catalog = reader.catalog();
  const Object* value =
      catalog && catalog->dictionary() ? catalog->dictionary()->get("Outlines") : nullptr;
  auto root =
      value && value->reference() ? reader.get_object(*value->reference()) : Err(ReadError());
  if (!root || !root->dictionary()) return;
  if (Pruner(reader, tree, kept, update).prune(root->id, *root->dictionary(), 0) == 0)
    update.remove_value(catalog->id, {"Outlines"});
}

}  // namespace pdf_editor::save
