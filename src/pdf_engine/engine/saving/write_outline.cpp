#include "pdf_engine/engine/saving/write_outline.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/outline_items.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::save {

using engine::EngineError;
using engine::OutlineItem;
using namespace pdf;
using pdf::update::IncrementalUpdate;
using pdf::write::write_reference;

namespace {

/// The shape in which items are matched with the file's: by the title that they had there, so that
/// a new title does not make a new bookmark.
std::vector<outline::EditedItem> edited_items(const std::vector<OutlineItem>& items,
                                              std::vector<const OutlineItem*>& flat) {
  std::vector<outline::EditedItem> edited;
  for (const OutlineItem& item : items) {
    flat.push_back(&item);
    outline::EditedItem next{.title = item.stored ? item.title_as_read : item.title};
    if (item.stored) next.stored = item.serial;
    next.children = edited_items(item.children, flat);
    edited.push_back(std::move(next));
  }
  return edited;
}

class OutlineWriter {
 public:
  OutlineWriter(const std::vector<const OutlineItem*>& items, const outline::NumberedOutline& tree,
                Reference root, const PageTree& pages, const engine::DocumentContent& content,
                IncrementalUpdate& update)
      : items_(items),
        tree_(tree),
        root_(root),
        pages_(pages),
        content_(content),
        update_(update) {}

  void write() {
    write_level(tree_.top, root_);
    for (const auto& item : tree_.items) write_level(item.children, item.id);
  }

 private:
  void write_level(const std::vector<size_t>& rows, Reference parent) {
    for (size_t i = 0; i < rows.size(); ++i) {
      const outline::FlatItem& row = tree_.items[rows[i]];
      const OutlineItem& item = *items_[rows[i]];
      if (!row.reused) update_.add_object(row.id, new_item(item));
      if (row.reused) change_item(row.id, item);
      set(row.id, "Parent", parent);
      set(row.id, "Prev", i > 0 ? std::optional(id_of(rows[i - 1])) : std::nullopt);
      set(row.id, "Next", i + 1 < rows.size() ? std::optional(id_of(rows[i + 1])) : std::nullopt);
      if (row.children.empty()) {
        for (const char* key : {"First", "Last", "Count"}) update_.remove_value(row.id, {key});
        continue;
      }
      set(row.id, "First", id_of(row.children.front()));
      set(row.id, "Last", id_of(row.children.back()));
      int64_t count = row.closed ? -static_cast<int64_t>(row.children.size())
                                 : visible_count_of(tree_, row.children);
      update_.set_value(row.id, {"Count"}, std::to_string(count));
    }
  }

  std::optional<uint32_t> target_of(const OutlineItem& item) const {
    if (!item.page_id) return std::nullopt;
    auto page = std::ranges::find(*content_.pages, *item.page_id,
                                  [](const engine::PageEntry& entry) { return entry.key.id; });
    if (page == content_.pages->end() || page->engine_page >= pages_.pages.size())
      return std::nullopt;
    return page->engine_page;
  }
  std::string whole_page(uint32_t page) const {
    return fmt::format("[{} /Fit]", write_reference(pages_.pages[page].page));
  }

  void change_item(Reference id, const OutlineItem& item) {
    if (item.title != item.title_as_read)
      update_.set_value(id, {"Title"}, ObjectText().text(item.title));
    const auto target = target_of(item);
    if (!target || item.page_id == item.page_as_read) return;
    update_.set_value(id, {"Dest"}, whole_page(*target));
    update_.remove_value(id, {"A"});
  }

  ObjectText new_item(const OutlineItem& item) const {
    ObjectText text = ObjectText("<< /Title ").text(item.title);
    if (auto target = target_of(item)) text.literal(" /Dest " + whole_page(*target));
    return text.literal(" >>");
  }

  Reference id_of(size_t row) const { return tree_.items[row].id; }
  void set(Reference id, const char* key, std::optional<Reference> value) {
    if (value)
      update_.set_value(id, {key}, write_reference(*value));
    else
      update_.remove_value(id, {key});
  }

  const std::vector<const OutlineItem*>& items_;
  const outline::NumberedOutline& tree_;
  Reference root_;
  const PageTree& pages_;
  const engine::DocumentContent& content_;
  IncrementalUpdate& update_;
};

}  // namespace

Result<SourceBytes, EngineError> write_outline(const SourceBytes& file,
                                               const std::optional<std::string>& password,
                                               const engine::DocumentContent& content) {
  const std::vector<OutlineItem>& items = *content.outline;
  const auto failure = EngineError::write_failed("the bookmarks could not be written");
  auto reader = Reader::open(file, {.password = password.value_or("")});
  if (!reader) return Err(failure);
  auto catalog = reader->catalog();
  auto page_list = read_page_tree(*reader);
  auto update = IncrementalUpdate::open(*reader);
  if (!catalog || !catalog->dictionary() || !page_list || !update) return Err(failure);

  if (items.empty()) {
    update->remove_value(catalog->id, {"Outlines"});
  } else {
    std::vector<const OutlineItem*> flat;
    const auto edited = edited_items(items, flat);
    const auto stored = outline::read_outline_items(*reader);
    auto tree = outline::number_outline_items(edited, stored, [&] { return update->new_object(); });
    mark_closed_items(*reader, tree);

    const Object* old_root = catalog->dictionary()->get("Outlines");
    Reference root;
    if (old_root && old_root->reference() && reader->resolve(*old_root).dictionary()) {
      root = *old_root->reference();
    } else {
      root = update->add_object("<< /Type /Outlines >>");
      update->set_value(catalog->id, {"Outlines"}, write_reference(root));
    }
    update->set_value(root, {"First"}, write_reference(tree.items[tree.top.front()].id));
    update->set_value(root, {"Last"}, write_reference(tree.items[tree.top.back()].id));
    update->set_value(root, {"Count"}, std::to_string(visible_count_of(tree, tree.top)));
    OutlineWriter(flat, tree, root, *page_list, content, *update).write();
  }
  auto result = std::move(*update).append();
  if (!result) return Err(failure);
  return std::move(*result);
}

}  // namespace pdf_editor::save
