#pragma once

#include <future>
#include <optional>
#include <thread>

namespace platform {

/// What `f` finds out about files; nothing if that takes longer than a second. The drive of a file
/// may have gone and never answer, and the window must not wait for it.
template <class F>
std::optional<std::invoke_result_t<F>> ask_drive(F f) {
  std::packaged_task<std::invoke_result_t<F>()> task(std::move(f));
  auto answer = task.get_future();
  std::thread(std::move(task)).detach();
  if (answer.wait_for(std::chrono::seconds(1)) != std::future_status::ready) return std::nullopt;
  return answer.get();
}

}  // namespace platform
