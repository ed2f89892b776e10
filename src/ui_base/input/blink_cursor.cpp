/*
 * Blinks the caret with a chain of one-shot timers: each wakes, flips the visibility and schedules
 * the next. Observers are notified only when the visibility really changes.
 */
#include "ui_base/input/blink_cursor.h"

#include <algorithm>

#include "framework/app.h"
#include "ui_base/theme.h"

namespace ui_base::input {
namespace {

constexpr Duration kLitAfterPause = 300ms;

}  // namespace

void BlinkCursor::start() {
  reset_at_ = app().now();
  show(true);
  schedule(false);
}

void BlinkCursor::pause() {
  // A stopped cursor stays stopped; only `start` sets `reset_at_` again.
  if (!reset_at_) return;
  reset_at_ = app().now();
  show(true);
  schedule(true);
}

void BlinkCursor::stop() {
  reset_at_.reset();
  task_ = {};
  show(false);
}

void BlinkCursor::schedule(bool after_pause) {
  const auto& theme = theme::Theme::current();
  Duration delay = theme.caret_blink_interval;
  Duration elapsed = std::max(app().now() - *reset_at_, Duration(0));
  // With no interval, or once the limit has passed, the caret rests lit and no timer runs.
  bool rests = delay == 0ns || (theme.caret_blink_limit && elapsed >= *theme.caret_blink_limit);
  if (rests) {
    task_ = {};
    return show(true);
  }
  if (after_pause) delay = kLitAfterPause;
  // Wakes no later than the limit: with 200ms left, a 500ms interval is cut to 200ms.
  if (theme.caret_blink_limit) delay = std::min(delay, *theme.caret_blink_limit - elapsed);
  task_ = spawn(toggle_after(delay));
}

Task<void> BlinkCursor::toggle_after(Duration delay) {
  co_await sleep_for(delay);
  show(!visible_);
  schedule(false);
}

void BlinkCursor::show(bool visible) {
  if (std::exchange(visible_, visible) != visible) notify();
}

}  // namespace ui_base::input
