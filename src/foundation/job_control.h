#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

#include "foundation/shared_string.h"

namespace foundation {

/// What long work and whoever waits for it share. Cheap to copy; any thread may use it. Without a
/// watcher (`JobControl{}`) nobody stops the work and its reports go nowhere.
///
///   for (size_t i = 0; i < pages.size(); ++i) {
///     if (job.is_cancelled()) return Err(Failure::Cancelled);
///     job.report(float(i) / pages.size());
///     ...
class JobControl {
  struct State;

 public:
  struct Progress {
    float done = 0;     ///< 0 to 1
    SharedString what;  ///< what is being worked on, if that says more
  };

  JobControl() = default;
  /// One that can be stopped. `changed` is called after each report, on the thread that reports.
  static JobControl watched(std::function<void()> changed = {}) {
    JobControl job;
    job.state_ = std::make_shared<State>();
    job.state_->changed = std::move(changed);
    return job;
  }
  /// A step of this job: it stops with it or by itself, and what it reports is the way from `from`
  /// to `to` of the whole.
  JobControl part(float from = 0, float to = 1) const {
    JobControl job = watched();
    job.state_->whole = state_;
    job.state_->from = from;
    job.state_->to = to;
    return job;
  }

  // For the work. It looks often enough that it ends within 0.3 seconds.
  bool is_cancelled() const {
    for (const State* job = state_.get(); job; job = job->whole.get())
      if (job->cancelled) return true;
    return false;
  }
  /// Without `what` the last one stays.
  void report(float done, SharedString what = {}) const {
    State* job = state_.get();
    if (!job) return;
    for (; job->whole; job = job->whole.get()) done = job->from + done * (job->to - job->from);
    {
      std::lock_guard lock(job->mutex);
      job->progress.done = done;
      if (!what.empty()) job->progress.what = std::move(what);
    }
    if (job->changed) job->changed();
  }

  // For whoever watches it
  void cancel() const {
    if (state_) state_->cancelled = true;
  }
  Progress progress() const {
    if (!state_) return {};
    std::lock_guard lock(state_->mutex);
    return state_->progress;
  }

 private:
  struct State {
    std::atomic<bool> cancelled = false;
    std::mutex mutex;
    Progress progress;
    std::function<void()> changed;
    std::shared_ptr<State> whole;  ///< of which this is a step
    float from = 0, to = 1;
  };
  std::shared_ptr<State> state_;
};

}  // namespace foundation

using foundation::JobControl;
