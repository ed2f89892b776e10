#include "foundation/fatal.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <mutex>

namespace foundation {
namespace {

std::mutex hook_mutex;
std::function<void(std::string_view)> hook;
std::atomic_flag failing;

}  // namespace

void fatal_message(std::string_view message) {
  // A hook that fails itself must not come back here for ever.
  if (!failing.test_and_set()) {
    std::fprintf(stderr, "%.*s\n", static_cast<int>(message.size()), message.data());
    std::function<void(std::string_view)> run;
    {
      std::lock_guard lock(hook_mutex);
      run = hook;
    }
    if (run) run(message);
  }
  std::abort();
}

void set_fatal_hook(std::function<void(std::string_view)> new_hook) {
  std::lock_guard lock(hook_mutex);
  hook = std::move(new_hook);
}

}  // namespace foundation
