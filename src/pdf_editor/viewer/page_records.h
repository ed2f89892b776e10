#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/task.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::viewer {

/// What the viewer knows of pages beside their pictures, such as their text: fetched when it is
/// needed, kept for the pages near the one in view.
template <class T>
class PageRecords {
 public:
  using Record = std::shared_ptr<const T>;

  explicit PageRecords(size_t limit) : limit_(limit) {}

  Record find(engine::PageKey page) const {
    auto found = records_.find(page);
    return found == records_.end() ? nullptr : found->second;
  }
  bool is_known(engine::PageKey page) const {
    return records_.contains(page) || pending_.contains(page);
  }

  void expect(engine::PageKey page, Task<void> fetching) { pending_[page] = std::move(fetching); }
  /// The answer; none: it could not be had, and is not asked for again.
  void put(engine::PageKey page, Record record) {
    if (pending_.erase(page)) records_[page] = std::move(record);
  }

  /// Ends the fetching for pages that nobody looks at any more.
  void cancel_unless(const std::function<bool(engine::PageKey)>& is_wanted) {
    std::erase_if(pending_, [&](const auto& entry) { return !is_wanted(entry.first); });
  }
  void drop_unless(const std::function<bool(engine::PageKey)>& is_wanted) {
    cancel_unless(is_wanted);
    std::erase_if(records_, [&](const auto& entry) { return !is_wanted(entry.first); });
  }
  /// Forgets the farthest ones until the limit holds; a distance of 0 always stays.
  void trim(const std::function<size_t(engine::PageKey)>& distance) {
    while (records_.size() > limit_) {
      auto farthest = std::ranges::max_element(
          records_, {}, [&](const auto& entry) { return distance(entry.first); });
      if (distance(farthest->first) == 0) return;
      records_.erase(farthest);
    }
  }
  size_t size() const { return records_.size(); }

 private:
  size_t limit_;
  std::unordered_map<engine::PageKey, Record> records_;
  std::unordered_map<engine::PageKey, Task<void>> pending_;
};

}  // namespace pdf_editor::viewer
