#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "framework/text_system.h"
#include "ui_base/input/text.h"

namespace ui_base::input {

/// Part of a text was replaced.
struct TextShift {
  size_t start = 0, old_end = 0, new_length = 0;
  size_t moved(size_t offset) const { return offset + new_length - (old_end - start); }
  size_t follow_start(size_t offset) const {
    if (start == old_end) return offset >= start ? moved(offset) : offset;
    return offset <= start ? offset : offset < old_end ? start : moved(offset);
  }
  size_t follow_end(size_t offset) const {
    return offset <= start ? offset : offset < old_end ? start + new_length : moved(offset);
  }
  /// What stood at a range's ends stays there; text that is inserted at an end stays outside.
  TextRange follow(TextRange range) const {
    size_t first = follow_start(range.start);
    return {first, std::max(first, follow_end(range.end))};
  }
};

/// Items with a `range` of a text each: found by place, and moved along when the text is edited.
/// Ranges may overlap. Those that lose all of their text are gone.
template <class T>
class RangeList {
 public:
  RangeList() = default;
  explicit RangeList(std::vector<T> items) : items_(std::move(items)) { index(); }

  const std::vector<T>& items() const { return items_; }  ///< by start
  bool empty() const { return items_.empty(); }

  /// Calls `f(item)` for everything that shares text with the range.
  template <class F>
  void for_each_in(TextRange range, F&& f) const {
    visit(0, items_.size(), range, f);
  }

  void follow(const TextShift& shift) {
    // Nothing ends behind the change: nothing moves.
    if (items_.empty() || ends_[items_.size() / 2] <= shift.start) return;
    bool has_lost = false;
    for (T& item : items_) {
      item.range = shift.follow(item.range);
      has_lost |= item.range.empty();
    }
    if (has_lost) {
      std::erase_if(items_, [](const T& item) { return item.range.empty(); });
      return index();
    }
    // The order stays, and with it what ends furthest.
    for (size_t& end : ends_) end = shift.follow_end(end);
  }

  template <class F>
  void erase_if(F&& f) {
    if (std::erase_if(items_, f) > 0) index();
  }

 private:
  // `ends_` holds a balanced tree: the root of a part is its middle item, with the furthest end of
  // the part.
  void index() {
    auto start = [](const T& item) { return item.range.start; };
    if (!std::ranges::is_sorted(items_, {}, start)) std::ranges::stable_sort(items_, {}, start);
    ends_.resize(items_.size());
    furthest_end(0, items_.size());
  }
  size_t furthest_end(size_t from, size_t to) {
    if (from == to) return 0;
    size_t middle = from + (to - from) / 2;
    ends_[middle] = std::max(
        {items_[middle].range.end, furthest_end(from, middle), furthest_end(middle + 1, to)});
    return ends_[middle];
  }
  template <class F>
  void visit(size_t from, size_t to, TextRange range, F& f) const {
    if (from == to) return;
    size_t middle = from + (to - from) / 2;
    if (ends_[middle] <= range.start) return;
    visit(from, middle, range, f);
    if (items_[middle].range.start >= range.end) return;
    if (items_[middle].range.end > range.start) f(items_[middle]);
    visit(middle + 1, to, range, f);
  }

  std::vector<T> items_;
  std::vector<size_t> ends_;
};

/// Looks of a part of a text.
struct StyleDecoration {
  TextRange range;
  framework::Highlight style;  ///< its own range does not count
};
/// A coloured ground, or a frame.
struct HighlightDecoration {
  TextRange range;
  std::optional<framework::Hsla> color = {};  ///< else the theme's
  bool is_outline = false;
};

}  // namespace ui_base::input
