#pragma once

#include <optional>

#include "foundation/task.h"
#include "foundation/time.h"
#include "framework/entity.h"

namespace ui_base::input {

/// Decides whether the caret shows right now. It blinks as the theme says, and stays lit while the
/// user types.
class BlinkCursor : public framework::Model {
 public:
  void start();
  void pause();  ///< something happened: the caret stays lit for a moment
  void stop();
  bool is_visible() const { return visible_; }

 private:
  void schedule(bool after_pause);
  Task<void> toggle_after(Duration delay);
  void show(bool visible);

  std::optional<Instant> reset_at_;  ///< of the last start or pause; none while it is stopped
  bool visible_ = false;
  Task<void> task_;
};

}  // namespace ui_base::input
