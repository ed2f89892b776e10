#include "ui_base/auto_scroll.h"

#include "framework/app.h"

namespace ui_base::auto_scroll {

Task<void> AutoScroll::tick(std::shared_ptr<State> state) {
  while (state->is_running) {
    co_await sleep_for(16ms);
    if (!state->is_running || !state->step(state->speed)) state->is_running = false;
  }
}

void AutoScroll::start(float speed, std::function<bool(float pixels)> step) {
  state_ = std::make_shared<State>(State{.speed = speed, .step = std::move(step)});
  task_ = framework::app().spawn(tick(state_));
}

void AutoScroll::stop() {
  // The step itself may stop it: the task then ends by itself.
  if (state_) state_->is_running = false;
  pointer.reset();
}

}  // namespace ui_base::auto_scroll
