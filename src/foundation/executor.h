#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "foundation/time.h"

namespace foundation {

using Job = std::move_only_function<void()>;

class TaskRecord;

/// Runs jobs one after another on one thread. The coroutines spawned on it live on that thread.
/// Always held by shared_ptr, since wake-ups may come late from other threads.
class Executor : public std::enable_shared_from_this<Executor> {
 public:
  virtual ~Executor();

  /// Runs `job` later, never inside this call, in the order of posting. Any thread may call.
  /// An executor that has closed drops the job.
  virtual void post(Job job) = 0;
  virtual void post_at(Instant due, Job job) = 0;
  virtual bool is_current_thread() const = 0;
  virtual Instant now() const { return monotonic_now(); }

  /// Destroys every coroutine that still lives here, detached ones too. On this thread only.
  void cancel_all_tasks();

 private:
  friend class TaskRecord;
  std::mutex tasks_mutex_;
  std::unordered_map<TaskRecord*, std::shared_ptr<TaskRecord>> tasks_;
};

}  // namespace foundation

using foundation::Executor;
using foundation::Job;
