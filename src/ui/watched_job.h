#pragma once

#include <atomic>

#include "foundation/job_control.h"
#include "framework/app.h"

namespace ui {

/// A job whose reports are seen on the UI thread: `changed()` runs there, once for all reports
/// since the last turn.
inline JobControl watched_job(std::function<void()> changed) {
  auto waits = std::make_shared<std::atomic<bool>>(false);
  auto tell = [waits, changed = std::move(changed)] {
    *waits = false;
    changed();
  };
  return JobControl::watched([waits, tell, executor = app().executor()] {
    if (!waits->exchange(true)) executor->post(tell);
  });
}

}  // namespace ui
