#pragma once

#include <coroutine>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>
#include <variant>

#include "foundation/executor.h"
#include "foundation/fatal.h"
#include "foundation/job_control.h"

// Asynchronous work.
//
//   Task<void> Preview::load(Path file) {
//     co_await sleep_for(100ms);
//     picture_ = co_await lanes.run(Lane::Compute, [file] { return decode(file); });
//     notify();
//   }
//   ...
//   loading_ = spawn(load(file));
//
// Calling a coroutine only makes it; it starts when it is spawned, or when another awaits it.
// Dropping a spawned Task cancels it: it ends at the `co_await` where it waits, and what it holds
// is destroyed. A task may drop its own handle; it then goes on to its next wait.
//
// Pass values as parameters. A lambda with captures must not itself be a coroutine: its captures
// die before it ends.

namespace foundation {

/// What is shared by a running coroutine and everybody who may wake it.
class TaskRecord : public std::enable_shared_from_this<TaskRecord> {
 public:
  TaskRecord(std::shared_ptr<Executor> executor, std::coroutine_handle<> root)
      : executor_(std::move(executor)), root_(root), waiting_(root) {}
  ~TaskRecord();

  void start();
  void cancel();  ///< from any thread
  Executor& executor() { return *executor_; }

  /// `innermost` now waits; the returned turn wakes it.
  uint64_t wait(std::coroutine_handle<> innermost) {
    waiting_ = innermost;
    return ++turn_;
  }
  void wake(uint64_t turn);  ///< from any thread; a stale turn does nothing

 private:
  void resume(uint64_t turn);
  void destroy();

  std::shared_ptr<Executor> executor_;
  std::coroutine_handle<> root_;
  std::coroutine_handle<> waiting_;
  uint64_t turn_ = 0;
  bool running_ = false;
  bool cancelled_ = false;
};

/// Wakes one waiting coroutine, once. It may outlive the coroutine and be called on any thread.
class Waker {
 public:
  Waker() = default;
  Waker(std::shared_ptr<TaskRecord> record, uint64_t turn)
      : record_(std::move(record)), turn_(turn) {}
  void wake() {
    if (auto record = std::exchange(record_, nullptr)) record->wake(turn_);
  }
  explicit operator bool() const { return record_ != nullptr; }
  Executor& executor() const { return record_->executor(); }

 private:
  std::shared_ptr<TaskRecord> record_;
  uint64_t turn_ = 0;
};

namespace detail {

struct PromiseBase {
  std::shared_ptr<TaskRecord> record;
  std::coroutine_handle<> continuation;

  std::suspend_always initial_suspend() noexcept { return {}; }
  void unhandled_exception() { fatal("an exception left a task"); }

  struct Final {
    bool await_ready() noexcept { return false; }
    template <class P>
    std::coroutine_handle<> await_suspend(std::coroutine_handle<P> self) noexcept {
      auto next = self.promise().continuation;
      return next ? next : std::noop_coroutine();
    }
    void await_resume() noexcept {}
  };
  Final final_suspend() noexcept { return {}; }
};

template <class T>
using Stored = std::conditional_t<std::is_void_v<T>, std::monostate, T>;

template <class T>
struct Promise : PromiseBase {
  std::optional<T> value;
  std::coroutine_handle<Promise> get_return_object() {
    return std::coroutine_handle<Promise>::from_promise(*this);
  }
  template <class U>
  void return_value(U&& result) {
    value.emplace(std::forward<U>(result));
  }
};

template <>
struct Promise<void> : PromiseBase {
  std::optional<std::monostate> value;
  std::coroutine_handle<Promise> get_return_object() {
    return std::coroutine_handle<Promise>::from_promise(*this);
  }
  void return_void() { value.emplace(); }
};

/// Where the result of spawned work arrives, and where its handle cancels it.
template <class T>
struct Outcome {
  std::mutex mutex;
  std::optional<Stored<T>> value;
  bool finished = false;
  bool abandoned = false;  ///< nobody wants the result: a job that has not begun never runs
  Waker waiter;
  std::weak_ptr<TaskRecord> record;  ///< of a coroutine
  JobControl job;                    ///< of a job on another thread

  void finish(Stored<T> result) {
    Waker wake;
    {
      std::lock_guard lock(mutex);
      if (!abandoned) value.emplace(std::move(result));
      finished = true;
      wake = std::exchange(waiter, {});
    }
    wake.wake();
  }
  void abandon() {
    {
      std::lock_guard lock(mutex);
      abandoned = true;
    }
    if (auto running = record.lock()) running->cancel();
    job.cancel();
  }
};

}  // namespace detail

namespace detail {
template <class F>
struct Suspension {
  F keep;
  bool await_ready() { return false; }
  template <class P>
  void await_suspend(std::coroutine_handle<P> self) {
    auto record = self.promise().record;
    uint64_t turn = record->wait(self);
    keep(Waker(std::move(record), turn));
  }
  void await_resume() {}
};
}  // namespace detail

/// `co_await suspend([&](Waker waker) { ... })` waits until somebody wakes the waker.
template <class F>
auto suspend(F keep) {
  return detail::Suspension<F>{std::move(keep)};
}

template <class T = void>
class [[nodiscard]] Task {
 public:
  using promise_type = detail::Promise<T>;
  using Value = T;

  Task() = default;
  Task(std::coroutine_handle<promise_type> coroutine) : coroutine_(coroutine) {}
  explicit Task(std::shared_ptr<detail::Outcome<T>> outcome) : outcome_(std::move(outcome)) {}
  Task(Task&& other) noexcept
      : coroutine_(std::exchange(other.coroutine_, {})), outcome_(std::move(other.outcome_)) {}
  Task& operator=(Task&& other) noexcept {
    // The old work goes last: it may look at the variable that holds this handle.
    Task old(std::move(*this));
    coroutine_ = std::exchange(other.coroutine_, {});
    outcome_ = std::move(other.outcome_);
    return *this;
  }
  ~Task() {
    if (auto coroutine = std::exchange(coroutine_, {})) coroutine.destroy();
    if (auto outcome = std::exchange(outcome_, nullptr)) outcome->abandon();
  }

  /// A task that has already ended with `value`.
  template <class U = T>
  static Task ready(U value) {
    auto outcome = std::make_shared<detail::Outcome<T>>();
    outcome->finish(std::move(value));
    return Task(std::move(outcome));
  }

  /// Lets spawned work go on without a handle.
  void detach() && { outcome_.reset(); }

  /// True while this handle stands for work, finished or not.
  explicit operator bool() const { return coroutine_ || outcome_; }
  bool is_finished() const {
    if (!outcome_) return false;
    std::lock_guard lock(outcome_->mutex);
    return outcome_->finished;
  }

  auto operator co_await() && {
    expect(static_cast<bool>(*this), "an empty task was awaited");
    return Awaiter{std::move(*this)};
  }

 private:
  template <class U>
  friend Task<U> spawn(std::shared_ptr<Executor> executor, Task<U> task);

  struct Awaiter;

  std::coroutine_handle<promise_type> coroutine_;
  std::shared_ptr<detail::Outcome<T>> outcome_;
};

template <class T>
struct Task<T>::Awaiter {
  Task task;

  bool await_ready() { return task.is_finished(); }

  template <class P>
  std::coroutine_handle<> await_suspend(std::coroutine_handle<P> self) {
    auto& parent = self.promise();
    if (task.coroutine_) {
      auto& child = task.coroutine_.promise();
      child.record = parent.record;
      child.continuation = self;
      return task.coroutine_;
    }
    Waker waker(parent.record, parent.record->wait(self));
    {
      std::lock_guard lock(task.outcome_->mutex);
      if (!task.outcome_->finished) {
        task.outcome_->waiter = std::move(waker);
        return std::noop_coroutine();
      }
    }
    waker.wake();
    return std::noop_coroutine();
  }

  T await_resume() {
    auto& value = task.coroutine_ ? task.coroutine_.promise().value : task.outcome_->value;
    expect(value.has_value(), "a task was awaited twice");
    if constexpr (!std::is_void_v<T>) {
      T result = std::move(*value);
      value.reset();
      return result;
    }
  }
};

}  // namespace foundation

template <class T, class... Args>
struct std::coroutine_traits<foundation::Task<T>, Args...> {
  using promise_type = foundation::detail::Promise<T>;
};

namespace foundation {

namespace detail {
template <class T>
Task<void> deliver(Task<T> task, std::shared_ptr<Outcome<T>> outcome) {
  if constexpr (std::is_void_v<T>) {
    co_await std::move(task);
    outcome->finish({});
  } else {
    outcome->finish(co_await std::move(task));
  }
}
std::shared_ptr<TaskRecord> start_task(std::shared_ptr<Executor> executor,
                                       std::coroutine_handle<Promise<void>> root);
}  // namespace detail

/// Starts `task` at the executor's next turn, never inside this call.
template <class T>
Task<T> spawn(std::shared_ptr<Executor> executor, Task<T> task) {
  if (task.outcome_) return task;
  auto outcome = std::make_shared<detail::Outcome<T>>();
  Task<void> root = detail::deliver(std::move(task), outcome);
  outcome->record = detail::start_task(std::move(executor), std::exchange(root.coroutine_, {}));
  return Task<T>(std::move(outcome));
}

/// `co_await sleep_for(16ms)`, by the clock of the executor that runs the coroutine.
inline auto sleep_for(Duration time) {
  return suspend([time](Waker waker) {
    auto& executor = waker.executor();
    executor.post_at(executor.now() + time, [waker]() mutable { waker.wake(); });
  });
}

}  // namespace foundation

using foundation::sleep_for;
using foundation::Task;
