/*
 * Runs jobs on detached threads that share one state under a mutex. Posting queues a job and
 * starts a thread if the idle ones are too few; the destructor drops waiting jobs and blocks until
 * the last thread has left.
 */
#include "foundation/background_pool.h"

#include <condition_variable>
#include <deque>
#include <thread>

namespace foundation {

struct BackgroundPool::State {
  std::mutex mutex;
  std::condition_variable changed;
  std::deque<Job> jobs;
  size_t threads = 0;
  size_t idle = 0;
  bool closing = false;

  void work() {
    std::unique_lock lock(mutex);
    while (true) {
      ++idle;
      bool woken = changed.wait_for(lock, 10s, [this] { return closing || !jobs.empty(); });
      --idle;
      if (!woken || jobs.empty()) break;
      Job job = std::move(jobs.front());
      jobs.pop_front();
      lock.unlock();
      job();
      // Frees what the job holds while the mutex is still unlocked.
      job = nullptr;
      lock.lock();
    }
    --threads;
    changed.notify_all();
  }
};

BackgroundPool::BackgroundPool() : state_(std::make_shared<State>()) {}

BackgroundPool::~BackgroundPool() {
  std::unique_lock lock(state_->mutex);
  state_->closing = true;
  auto dropped = std::exchange(state_->jobs, {});
  state_->changed.notify_all();
  state_->changed.wait(lock, [this] { return state_->threads == 0; });
}

void BackgroundPool::post(Job job) {
  std::lock_guard lock(state_->mutex);
  if (state_->closing) return;
  state_->jobs.push_back(std::move(job));
  // With one idle thread, a first job starts none, but a second one still queued beside it does.
  if (state_->jobs.size() > state_->idle) {
    ++state_->threads;
    // The thread shares ownership of the state, which therefore outlives the pool object if need
    // be.
    std::thread([state = state_] { state->work(); }).detach();
  }
  state_->changed.notify_one();
}

}  // namespace foundation
