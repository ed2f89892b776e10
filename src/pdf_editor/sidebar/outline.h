#pragma once

#include <set>
#include <vector>

#include "foundation/shared_string.h"
#include "pdf_engine/engine/requests.h"

namespace pdf_editor::sidebar {

/// Names an entry of the outline: its place among the top entries, then among their children.
using OutlinePath = std::vector<size_t>;

struct OutlineRow {
  OutlinePath path;
  SharedString title;
  std::optional<uint64_t> page_id;
  std::optional<engine::FilePlace> place;  ///< on that page
  bool has_children = false;
  size_t depth() const { return path.size() - 1; }
};

/// The document's outline as a tree of which parts are open.
class OutlineTree {
 public:
  /// An outline with the same top titles keeps what is open; of any other only the first level is.
  void set(std::vector<engine::OutlineItem> items);
  void toggle(const OutlinePath& path);

  bool is_empty() const { return items_.empty(); }
  bool is_open(const OutlinePath& path) const { return open_.contains(path); }
  /// What is visible, from top to bottom.
  const std::vector<OutlineRow>& rows() const { return rows_; }

 private:
  void rebuild();
  void add_rows(const std::vector<engine::OutlineItem>& items, OutlinePath& path);

  std::vector<engine::OutlineItem> items_;
  std::set<OutlinePath> open_;
  std::vector<OutlineRow> rows_;
};

}  // namespace pdf_editor::sidebar
