#include "pdf_engine/pdf/outline_items.h"

#include <unordered_set>

#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::pdf::outline {
namespace {

constexpr size_t most_items = 20'000;
constexpr int deepest_level = 63;

class ItemReader {
 public:
  explicit ItemReader(const Reader& reader) : reader_(reader) {}

  void read_siblings(const Object* first, int depth) {
    const Reference* next = first ? first->reference() : nullptr;
    FetchedObject item;
    while (next && visited_.insert(next->number).second) {
      if (depth > deepest_level || items.size() == most_items) {
        has_more = true;
        return;
      }
      auto object = reader_.get_object(*next);
      if (!object || !object->dictionary()) return;
      item = std::move(*object);
      const Object title = reader_.resolve(*item.dictionary(), "Title");
      items.push_back({item.id, title.string() ? decode_text_string(*title.string()) : ""});
      read_siblings(item.dictionary()->get("First"), depth + 1);
      const Object* sibling = item.dictionary()->get("Next");
      next = sibling ? sibling->reference() : nullptr;
    }
  }

  std::vector<StoredItem> items;
  bool has_more = false;

 private:
  const Reader& reader_;
  std::unordered_set<uint32_t> visited_;
};

ItemReader read_all(const Reader& reader) {
  ItemReader items(reader);
  if (const auto catalog = reader.catalog()) {
    const Object outline = reader.resolve(*catalog->dictionary(), "Outlines");
    if (outline.dictionary()) items.read_siblings(outline.dictionary()->get("First"), 0);
  }
  return items;
}

}  // namespace

std::vector<StoredItem> read_outline_items(const Reader& reader) {
  return read_all(reader).items;
}

bool has_unread_items(const Reader& reader) {
  return read_all(reader).has_more;
}

}  // namespace pdf_editor::pdf::outline
