#pragma once

#include <type_traits>

#include "foundation/task.h"

namespace foundation {

/// Threads for work that may block for minutes. A job never waits for another: when every thread
/// is busy, a new one starts; idle ones end after a while. At exit, jobs that have begun finish.
class BackgroundPool {
 public:
  BackgroundPool();
  ~BackgroundPool();

  void post(Job job);

  /// Runs `function` on a thread of the pool. Dropping the task before it begins cancels it;
  /// afterwards it runs to its end unheard.
  template <class F, class R = std::invoke_result_t<F>>
  Task<R> run(F function) {
    auto outcome = std::make_shared<detail::Outcome<R>>();
    post([outcome, function = std::move(function)]() mutable {
      {
        std::lock_guard lock(outcome->mutex);
        if (outcome->abandoned) return;
      }
      if constexpr (std::is_void_v<R>) {
        function();
        outcome->finish({});
      } else {
        outcome->finish(function());
      }
    });
    return Task<R>(std::move(outcome));
  }

 private:
  struct State;
  std::shared_ptr<State> state_;
};

}  // namespace foundation

using foundation::BackgroundPool;
