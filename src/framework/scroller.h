#pragma once

#include <functional>
#include <optional>
#include <span>

#include "foundation/function_ref.h"
#include "framework/container.h"
#include "framework/scroll.h"

namespace framework {

/// What a container and a uniform list have in common when they scroll.
struct Scroller {
  bool x = false, y = false;
  std::optional<ScrollHandle> handle;  ///< none: kept by the element's id

  explicit operator bool() const { return x || y; }
  /// While laying out: finds the place and listens to wheel and touch.
  void attach(Window& window, uint64_t key, detail::Interactivity& on);
  /// In prepaint: remembers what there is to scroll, follows wishes, and answers by how much the
  /// content is moved. `children` count from the content's start, see `moved`.
  Point update(const Window& window, const Bounds& view, Size content,
               FunctionRef<Bounds(size_t child)> child_bounds);
  /// Prepaints the content, and scrolls to what something inside wants to show. What others want
  /// to show concerns the areas around them.
  void prepaint(Window& window, const Bounds& view, FunctionRef<void()> content);

  /// None if somebody handed in a state of his own.
  ContainerScroll* own_state() const {
    return dynamic_cast<ContainerScroll*>(handle->state().get());
  }

 private:
  void follow_reveal(Window& window, const Bounds& wanted, const Bounds& view);
  void show(const Bounds& bounds, const Bounds& view);
  ScrollState& state() const { return *handle->state(); }
};

}  // namespace framework
