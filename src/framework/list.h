#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "framework/container.h"

namespace framework {

/// Rows of one height, measured from the first. Only those in view are built.
///   uniform_list("pages", count, [this](size_t start, size_t end, Window& window) {
///     std::vector<Element> rows; ...; return rows; }).track_scroll(scroll_)
/// `build` is called for an empty list too, with 0, 0; it may update entities.
class UniformList : public Styled<UniformList>, public Interactive<UniformList> {
 public:
  using Build = std::function<std::vector<Element>(size_t start, size_t end, Window&)>;
  UniformList(ElementId id, size_t count, Build build);
  UniformList track_scroll(const ScrollHandle& handle);
  /// Rows and columns of equal cells instead of single rows.
  UniformList columns(size_t columns);
  operator Element() const;
  Style& style_ref();
  detail::Interactivity& interactivity();
  void set_id(ElementId id);

 private:
  struct Node;
  Node* node_;
};
inline UniformList uniform_list(ElementId id, size_t count, UniformList::Build build) {
  return UniformList(std::move(id), count, std::move(build));
}

/// Items of different heights, measured when they are shown. The state lasts, is shared by its
/// copies, and serves a scrollbar too: `ScrollHandle(list_state)`.
class ListState {
 public:
  enum class Anchor { Start, End };
  explicit ListState(size_t count, Anchor anchor = Anchor::Start, float overdraw = 1000);

  size_t count() const;
  /// Replaces the items of [start, end) by `count` new ones.
  void splice(size_t start, size_t end, size_t count);
  /// Everything is new; the logical place is kept where it can be.
  void reset(size_t count);

  struct Place {
    size_t item = 0;
    float offset = 0;  ///< of the view's top into the item
  };
  void show_item(size_t item) { show_items(item, item); }
  /// As many of them as fit, the first in any case.
  void show_items(size_t first, size_t last);

  operator ScrollHandle() const;

  struct Items;
  const std::shared_ptr<Items>& items() const { return items_; }

 private:
  std::shared_ptr<Items> items_;
};

/// `build(index, window)` makes one item; it is called only with indexes within the count.
class List : public Styled<List> {
 public:
  List(ListState state, std::function<Element(size_t index, Window&)> build);
  operator Element() const;
  Style& style_ref();

 private:
  struct Node;
  Node* node_;
};
inline List list(ListState state, std::function<Element(size_t, Window&)> build) {
  return List(std::move(state), std::move(build));
}

}  // namespace framework
