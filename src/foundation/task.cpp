/*
 * Runs spawned coroutines on their executor: starting and waking only post a resume there. The
 * executor's list keeps a started record alive until its coroutine finishes or is cancelled, and a
 * cancel from another thread is posted too.
 */
#include "foundation/task.h"

namespace foundation {

Executor::~Executor() = default;

void Executor::cancel_all_tasks() {
  // What ends here may spawn more; those go too.
  while (true) {
    std::shared_ptr<TaskRecord> task;
    {
      std::lock_guard lock(tasks_mutex_);
      if (tasks_.empty()) return;
      task = tasks_.begin()->second;
      tasks_.erase(tasks_.begin());
    }
    // The lock is already released here, since destroying the coroutine takes it again.
    task->cancel();
  }
}

TaskRecord::~TaskRecord() {
  expect(!root_, "a task outlived its executor's list");
}

void TaskRecord::start() {
  {
    std::lock_guard lock(executor_->tasks_mutex_);
    executor_->tasks_.emplace(this, shared_from_this());
  }
  wake(turn_);
}

void TaskRecord::wake(uint64_t turn) {
  executor_->post([self = shared_from_this(), turn] { self->resume(turn); });
}

void TaskRecord::resume(uint64_t turn) {
  // A wake for turn 3 that arrives once the task waits as turn 4 is dropped.
  if (!root_ || !waiting_ || turn != turn_) return;
  running_ = true;
  std::exchange(waiting_, {}).resume();
  running_ = false;
  if (cancelled_ || root_.done()) destroy();
}

void TaskRecord::cancel() {
  if (!executor_->is_current_thread()) {
    executor_->post([self = shared_from_this()] { self->cancel(); });
    return;
  }
  cancelled_ = true;
  // A task that cancels itself is still on the stack, so resume destroys it afterwards.
  if (!running_) destroy();
}

void TaskRecord::destroy() {
  // The list and the frame may hold the last other references.
  auto self = shared_from_this();
  {
    std::lock_guard lock(executor_->tasks_mutex_);
    executor_->tasks_.erase(this);
  }
  if (auto root = std::exchange(root_, {})) root.destroy();
}

std::shared_ptr<TaskRecord> detail::start_task(std::shared_ptr<Executor> executor,
                                               std::coroutine_handle<Promise<void>> root) {
  auto record = std::make_shared<TaskRecord>(std::move(executor), root);
  root.promise().record = record;
  record->start();
  return record;
}

}  // namespace foundation
