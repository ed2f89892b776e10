#include "pdf_editor/sidebar/outline.h"

#include <algorithm>

namespace pdf_editor::sidebar {

using engine::OutlineItem;

void OutlineTree::set(std::vector<OutlineItem> items) {
  if (!std::ranges::equal(items, items_, {}, &OutlineItem::title, &OutlineItem::title)) {
    open_.clear();
    for (size_t i = 0; i < items.size(); ++i)
      if (!items[i].children.empty()) open_.insert({i});
  }
  items_ = std::move(items);
  rebuild();
}

void OutlineTree::toggle(const OutlinePath& path) {
  if (!open_.erase(path)) open_.insert(path);
  rebuild();
}

void OutlineTree::rebuild() {
  rows_.clear();
  OutlinePath path;
  add_rows(items_, path);
}

void OutlineTree::add_rows(const std::vector<OutlineItem>& items, OutlinePath& path) {
  for (size_t i = 0; i < items.size(); ++i) {
    path.push_back(i);
    rows_.push_back({.path = path,
                     .title = SharedString(items[i].title),
                     .page_id = items[i].page_id,
                     .place = items[i].place(),
                     .has_children = !items[i].children.empty()});
    if (is_open(path)) add_rows(items[i].children, path);
    path.pop_back();
  }
}

}  // namespace pdf_editor::sidebar
