/*
 * Tests coroutine tasks, the channels between them and the lanes that run jobs on other threads.
 * The task tests use an executor that does nothing until run or advance is called, so that
 * sleeping costs no real time and the order of steps is fixed. A job runs inside those calls, on
 * the test's own thread. The lane tests use real threads and the real clock, and learn through
 * channels how far a job has come.
 */
#include "foundation/task.h"

#include <gtest/gtest.h>

#include <deque>
#include <map>
#include <thread>

#include "foundation/channel.h"
#include "foundation/lanes.h"

namespace {

/// An executor that a test turns by hand, with a clock of its own.
class HandExecutor : public Executor {
 public:
  // Done here because the queues are still alive at this point; they are destroyed after this
  // body.
  ~HandExecutor() override { cancel_all_tasks(); }
  void post(Job job) override {
    std::lock_guard lock(mutex_);
    jobs_.push_back(std::move(job));
  }
  void post_at(Instant due, Job job) override {
    std::lock_guard lock(mutex_);
    timers_.emplace(due, std::move(job));
  }
  bool is_current_thread() const override { return std::this_thread::get_id() == thread_; }
  Instant now() const override { return now_; }

  // Runs until the queue is empty, including jobs that were added meanwhile. The lock is given up
  // before each job, since a job may post another and the mutex cannot be taken twice.
  void run() {
    while (true) {
      std::unique_lock lock(mutex_);
      if (jobs_.empty()) return;
      Job job = std::move(jobs_.front());
      jobs_.pop_front();
      lock.unlock();
      job();
    }
  }
  // Moves the clock in one step, then fires what is due, earliest first. A timer is taken out
  // before it runs, as it may add others. Jobs posted by the timers run at the end, and a sleep
  // begun there waits for the next call.
  void advance(Duration time) {
    now_ += time;
    while (!timers_.empty() && timers_.begin()->first <= now_) {
      Job job = std::move(timers_.begin()->second);
      timers_.erase(timers_.begin());
      job();
    }
    run();
  }

 private:
  std::mutex mutex_;
  std::deque<Job> jobs_;
  std::multimap<Instant, Job> timers_;
  Instant now_{};
  std::thread::id thread_ = std::this_thread::get_id();
};

// Lives in a coroutine and tells when the coroutine's variables are destroyed, whether it ended or
// was cancelled.
struct Guard {
  bool* fired;
  ~Guard() { *fired = true; }
};

Task<int> add_later(int a, int b) {
  co_await sleep_for(10ms);
  co_return a + b;
}

Task<void> sum(int* out) {
  *out = co_await add_later(1, 2);
  *out += co_await add_later(3, 4);
}

TEST(Task, StartsAfterSpawnAndAwaitsOthers) {
  auto executor = std::make_shared<HandExecutor>();
  int total = 0;
  auto task = spawn(executor, sum(&total));
  executor->run();
  // The task has started but stands in its first sleep. Each further 10ms finishes one addition: 1
  // + 2 gives 3, then 3 + 4 makes it 10.
  EXPECT_EQ(total, 0);
  executor->advance(10ms);
  EXPECT_EQ(total, 3);
  executor->advance(10ms);
  EXPECT_EQ(total, 10);
  EXPECT_TRUE(task.is_finished());
}

Task<void> hold(bool* fired, bool* went_on) {
  Guard guard{fired};
  co_await sleep_for(10ms);
  *went_on = true;
}

TEST(Task, DroppingCancelsAndFiresGuards) {
  auto executor = std::make_shared<HandExecutor>();
  bool fired = false, went_on = false;
  {
    auto task = spawn(executor, hold(&fired, &went_on));
    executor->run();
    EXPECT_FALSE(fired);
  }
  // Dropping the handle destroys the waiting coroutine at once, without another turn of the
  // executor.
  EXPECT_TRUE(fired);
  executor->advance(1s);
  EXPECT_FALSE(went_on);
}

TEST(Task, DetachedWorkGoesOn) {
  auto executor = std::make_shared<HandExecutor>();
  bool fired = false, went_on = false;
  // Without detach the returned handle would be dropped at the end of this statement and cancel
  // the work.
  spawn(executor, hold(&fired, &went_on)).detach();
  executor->run();
  executor->advance(10ms);
  EXPECT_TRUE(went_on);
}

// Drops the handle of the task that is running. The coroutine is not destroyed under its own feet:
// it goes on to the next wait and ends there.
Task<void> replace_self(Task<void>* handle, std::string* log) {
  *handle = {};
  *log += "after drop;";
  co_await sleep_for(1ms);
  *log += "never";
}

TEST(Task, MayDropItsOwnHandleAndGoesOnToItsNextWait) {
  auto executor = std::make_shared<HandExecutor>();
  std::string log;
  Task<void> handle;
  handle = spawn(executor, replace_self(&handle, &log));
  executor->run();
  executor->advance(1s);
  EXPECT_EQ(log, "after drop;");
}

Task<void> collect(Receiver<int> receiver, std::vector<int>* out) {
  while (auto value = co_await receiver.receive()) out->push_back(*value);
  // Marks that the loop ended because the channel did, which happens when no sender is left.
  out->push_back(-1);
}

TEST(Channel, DeliversInOrderAndTellsTheEnd) {
  auto executor = std::make_shared<HandExecutor>();
  std::vector<int> seen;
  auto [sender, receiver] = channel<int>();
  auto task = spawn(executor, collect(std::move(receiver), &seen));
  executor->run();
  // The thread's function owns the sender, so the channel closes when the thread is done. All
  // values are waiting before the receiver runs again.
  std::thread([sender = std::move(sender)] {
    for (int i = 0; i < 3; ++i) sender.send(i);
  }).join();
  executor->run();
  EXPECT_EQ(seen, (std::vector{0, 1, 2, -1}));
  task = {};
  auto [late, nobody] = oneshot<int>();
  nobody = {};
  EXPECT_TRUE(late.is_closed());
}

// The first job waits for a value that is sent only at the end. The second uses the same lane and
// must answer before that.
TEST(Lanes, ABlockedJobHoldsUpNoOther) {
  auto [release, blocked] = oneshot<int>();
  auto waiting =
      lanes.run(Lane::Blocking, [blocked = blocked] { return blocked.wait().value_or(0); });
  auto [reply, answer] = oneshot<int>();
  lanes.run(Lane::Blocking, [reply = std::move(reply)]() mutable { std::move(reply).send(7); })
      .detach();
  EXPECT_EQ(answer.wait_for(10s), 7);
  std::move(release).send(1);
}

TEST(Lanes, AJobStopsWhenItsTaskIsDroppedItsWatcherSaysSoOrTheProgramEnds) {
  enum class How { Drop, Cancel, End };
  for (How how : {How::Drop, How::Cancel, How::End}) {
    auto [begun, began] = channel<int>();
    auto [ended, end] = channel<float>();
    auto job = JobControl::watched();
    // The part covers the stretch from 0.5 to 1 of the whole, so a report of 0.5 inside it is 0.5
    // + 0.5 * 0.5 = 0.75 outside.
    auto task = lanes.run(Lane::Compute, job.part(0.5f, 1),
                          [begun = begun, ended = ended](const JobControl& it) {
                            begun.send(0);
                            it.report(0.5f);
                            while (!it.is_cancelled()) std::this_thread::sleep_for(1ms);
                            ended.send(1);
                          });
    // The job must be running before it is stopped, or there would be nothing to observe.
    ASSERT_TRUE(began.wait_for(10s));
    if (how == How::Drop) task = {};
    if (how == How::Cancel) job.cancel();
    if (how == How::End) EXPECT_TRUE(lanes.stop(10s));
    EXPECT_TRUE(end.wait_for(10s));
    EXPECT_EQ(job.progress().done, 0.75f);
  }
}

}  // namespace
