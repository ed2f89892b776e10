#pragma once

#include <array>
#include <type_traits>

#include "foundation/job_control.h"
#include "foundation/task.h"

namespace foundation {

/// What a job needs most decides how many of its kind run at once.
enum class Lane : uint8_t {
  Blocking,  ///< waits for disks, networks, other programs; never for another job
  Compute,   ///< keeps a core busy; the window and the PDF engine keep theirs
  Model,     ///< fills the memory with a large model: one at a time
};

/// Threads for whatever takes longer than a moment:
///
///   auto packed = co_await lanes.run(Lane::Compute, job, [page](const JobControl& job) {
///     return pack(page, job);
///   });
///
/// `job` watches and stops it; dropping the task stops it too. It has to look: a job that was
/// stopped still runs, sees that and answers whoever waits. One whose task was dropped before it
/// began never runs.
class Lanes {
 public:
  Lanes();

  template <class F>
  auto run(Lane lane, const JobControl& job, F function) {
    using R = decltype(call(function, job));
    auto outcome = std::make_shared<detail::Outcome<R>>();
    outcome->job = job.part();
    post(lane, outcome->job, [outcome, function = std::move(function)]() mutable {
      {
        std::lock_guard lock(outcome->mutex);
        if (outcome->abandoned) return;
      }
      if constexpr (std::is_void_v<R>) {
        call(function, outcome->job);
        outcome->finish({});
      } else {
        outcome->finish(call(function, outcome->job));
      }
    });
    return Task<R>(std::move(outcome));
  }
  template <class F>
  auto run(Lane lane, F function) {
    return run(lane, JobControl(), std::move(function));
  }

  /// For the end of the program: stops everything, and waits for what runs. False if some of it
  /// goes on after `patience`, inside a call that can't look; leave with std::_Exit then.
  bool stop(Duration patience);

  /// The same without an answer.
  void post(Lane lane, Job job) { post(lane, JobControl(), std::move(job)); }

 private:
  template <class F>
  static decltype(auto) call(F& function, const JobControl& job) {
    if constexpr (std::is_invocable_v<F&, const JobControl&>)
      return function(job);
    else
      return function();
  }
  void post(Lane lane, JobControl control, Job job);

  struct Track;
  std::array<std::shared_ptr<Track>, 3> tracks_;
};

/// Those of the program.
extern Lanes& lanes;

}  // namespace foundation

using foundation::Lane;
using foundation::lanes;
