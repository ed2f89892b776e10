#pragma once

#include <QObject>
#include <QTimer>
#include <deque>
#include <map>
#include <thread>

#include "foundation/executor.h"

namespace framework::qt {

/// Runs jobs on the UI thread, between the events of Qt's loop. At rest it has no timer.
class UiExecutor final : public foundation::Executor {
 public:
  UiExecutor();
  ~UiExecutor() override;

  void post(Job job) override;
  void post_at(Instant due, Job job) override;
  bool is_current_thread() const override { return std::this_thread::get_id() == thread_; }

  /// From now on jobs are dropped. On the UI thread, before Qt's application goes.
  void close();

 private:
  class Wake;

  void wake(std::unique_lock<std::mutex> lock);
  void run();

  const std::thread::id thread_;
  std::mutex mutex_;
  std::unique_ptr<Wake> wake_;  ///< none once closed
  bool woken_ = false;
  std::deque<Job> jobs_;
  std::multimap<Instant, Job> timed_;
};

}  // namespace framework::qt
