/*
 * Spreads numbered calls over the calling thread and its helpers, which all draw the next number
 * from one counter, so uneven work balances itself.
 */
#include "foundation/parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

namespace foundation {

void for_each_parallel(size_t count, FunctionRef<void(size_t)> work) {
  std::atomic<size_t> next = 0;
  std::mutex mutex;
  std::exception_ptr failure;
  const auto run = [&] {
    for (size_t i; (i = next++) < count;) {
      try {
        work(i);
      } catch (...) {
        std::lock_guard lock(mutex);
        if (!failure) failure = std::current_exception();
        // Ends each thread's loop at its next draw; calls already begun still finish.
        next = count;
      }
    }
  };
  {
    // Leaving this block joins the helpers, so `failure` can then be read without the mutex.
    std::vector<std::jthread> helpers;
    const size_t cores = std::max(1u, std::thread::hardware_concurrency());
    try {
      while (helpers.size() + 1 < std::min(count, cores)) helpers.emplace_back(run);
    } catch (const std::system_error&) {
      // No room for more threads: those that there are do the work.
    }
    run();
  }
  if (failure) std::rethrow_exception(failure);
}

}  // namespace foundation
