/*
 * Runs jobs in lanes, each with its own queue and its own limit of detached threads. Posting
 * queues an entry and starts a thread if the idle ones are too few; threads take entries in order
 * and end after ten idle seconds. Stopping empties the queues, cancels what runs and waits for it.
 * A track's mutex guards its state, and `changed` announces both new entries and finished jobs.
 */
#include "foundation/lanes.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <list>
#include <system_error>
#include <thread>

#include "foundation/log.h"

namespace foundation {

/// One lane: its jobs, and as many threads as they need and may have. Idle ones end after a while.
struct Lanes::Track : std::enable_shared_from_this<Track> {
  struct Entry {
    JobControl control;
    Job run;
  };
  const size_t most_threads;
  std::mutex mutex;
  std::condition_variable changed;
  std::deque<Entry> waiting;
  // A list, because `work` keeps an iterator to its place while other threads insert and erase.
  std::list<JobControl> running;
  size_t threads = 0;
  size_t idle = 0;

  explicit Track(size_t most) : most_threads(most) {}

  void work() {
    std::unique_lock lock(mutex);
    while (true) {
      ++idle;
      bool woken = changed.wait_for(lock, 10s, [this] { return !waiting.empty(); });
      --idle;
      if (!woken) break;
      Entry entry = std::move(waiting.front());
      waiting.pop_front();
      auto place = running.insert(running.end(), entry.control);
      lock.unlock();
      entry.run();
      // Destroys what the job holds while the mutex is free, and before the job counts as
      // finished.
      entry = {};
      lock.lock();
      running.erase(place);
      changed.notify_all();
    }
    // Still under the lock that saw the empty queue, so `add` never counts on a thread that is
    // leaving.
    --threads;
  }

  void add(Entry entry) {
    std::lock_guard lock(mutex);
    waiting.push_back(std::move(entry));
    // The new entry is counted already: two waiting and one idle thread start another.
    if (waiting.size() > idle && threads < most_threads) {
      try {
        std::thread([self = shared_from_this()] { self->work(); }).detach();
        ++threads;
      } catch (const std::system_error& error) {
        // A thread that is there takes it, or the next one that can start.
        log_error("foundation::lanes", "could not start a job thread: {}", error.what());
      }
    }
    changed.notify_all();
  }
};

Lanes::Lanes() {
  size_t cores = std::max(std::thread::hardware_concurrency(), 1u);
  tracks_[static_cast<size_t>(Lane::Blocking)] = std::make_shared<Track>(SIZE_MAX);
  // 8 cores give 6 threads; 3 or fewer give 1.
  tracks_[static_cast<size_t>(Lane::Compute)] =
      std::make_shared<Track>(std::max<size_t>(cores, 3) - 2);
  tracks_[static_cast<size_t>(Lane::Model)] = std::make_shared<Track>(1);
}

void Lanes::post(Lane lane, JobControl control, Job job) {
  tracks_[static_cast<size_t>(lane)]->add({std::move(control), std::move(job)});
}

bool Lanes::stop(Duration patience) {
  for (auto& track : tracks_) {
    // Declared before the lock, so the dropped jobs are destroyed after it is released.
    std::deque<Track::Entry> dropped;
    std::lock_guard lock(track->mutex);
    std::swap(dropped, track->waiting);
    for (JobControl& job : track->running) job.cancel();
  }
  // One end for all lanes: the patience is not granted to each anew.
  Instant end = monotonic_now() + patience;
  bool all_done = true;
  for (auto& track : tracks_) {
    std::unique_lock lock(track->mutex);
    all_done &= track->changed.wait_until(lock, end, [&] { return track->running.empty(); });
  }
  return all_done;
}

// Never destroyed: threads may outlive everything else.
Lanes& lanes = *new Lanes;

}  // namespace foundation
