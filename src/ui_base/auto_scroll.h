#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "framework/entity.h"
#include "framework/geometry.h"

namespace ui_base::auto_scroll {

/// Keeps a view scrolling while a drag rests beyond its edge. The view has one as a member and
/// tells it at each move of the drag:
///   if (beyond == 0) return auto_scroll_.stop();
///   auto_scroll_.pointer = event.position;
///   auto_scroll_.run(beyond / 4, weak(this), [](TextView& it, float pixels) {
///     return it.scroll_selecting(pixels);
///   });
class AutoScroll {
 public:
  /// Calls `step(view, speed)` about 60 times a second, until it returns false or the view is gone.
  /// While it runs, only the speed changes: pixels a step, whose sign is the direction.
  template <class V, class F>
  void run(float speed, framework::WeakEntity<V> view, F step) {
    if (is_running()) {
      state_->speed = speed;
      return;
    }
    start(speed, [view = std::move(view), step = std::move(step)](float pixels) {
      return view.update([&](V& it) -> bool { return step(it, pixels); }).value_or(false);
    });
  }
  void stop();
  bool is_running() const { return state_ && state_->is_running; }

  std::optional<framework::Point> pointer;  ///< where the drag is; `stop` forgets it

 private:
  struct State {
    bool is_running = true;
    float speed = 0;
    std::function<bool(float)> step;
  };
  void start(float speed, std::function<bool(float pixels)> step);
  static Task<void> tick(std::shared_ptr<State> state);

  std::shared_ptr<State> state_;
  Task<void> task_;
};

}  // namespace ui_base::auto_scroll
