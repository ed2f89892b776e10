#include "framework/qt/ui_executor.h"

#include <QCoreApplication>
#include <QEvent>

namespace framework::qt {

class UiExecutor::Wake final : public QObject {
 public:
  explicit Wake(UiExecutor& executor) : executor_(executor) {
    timer_.setSingleShot(true);
    timer_.setTimerType(Qt::PreciseTimer);
    connect(&timer_, &QTimer::timeout, this, [this] { executor_.run(); });
  }
  bool event(QEvent* event) override {
    if (event->type() != QEvent::User) return QObject::event(event);
    executor_.run();
    return true;
  }
  void run_at(Instant due) {
    auto wait = std::chrono::ceil<std::chrono::milliseconds>(due - foundation::monotonic_now());
    timer_.start(std::clamp<std::chrono::milliseconds>(wait, 0ms, 24h));
  }

 private:
  UiExecutor& executor_;
  QTimer timer_;
};

UiExecutor::UiExecutor()
    : thread_(std::this_thread::get_id()), wake_(std::make_unique<Wake>(*this)) {}

UiExecutor::~UiExecutor() = default;

void UiExecutor::post(Job job) {
  std::unique_lock lock(mutex_);
  if (!wake_) return;
  jobs_.push_back(std::move(job));
  wake(std::move(lock));
}

void UiExecutor::post_at(Instant due, Job job) {
  std::unique_lock lock(mutex_);
  if (!wake_) return;
  timed_.emplace(due, std::move(job));
  wake(std::move(lock));
}

void UiExecutor::wake(std::unique_lock<std::mutex>) {
  if (!std::exchange(woken_, true))
    QCoreApplication::postEvent(wake_.get(), new QEvent(QEvent::User));
}

void UiExecutor::run() {
  // What these jobs post waits for the next turn, so that input and drawing get theirs.
  std::deque<Job> jobs;
  {
    std::lock_guard lock(mutex_);
    if (!wake_) return;
    woken_ = false;
    jobs.swap(jobs_);
    auto due = timed_.upper_bound(foundation::monotonic_now());
    for (auto timed = timed_.begin(); timed != due; ++timed)
      jobs.push_back(std::move(timed->second));
    timed_.erase(timed_.begin(), due);
  }
  for (auto& job : jobs) std::exchange(job, {})();

  std::lock_guard lock(mutex_);
  if (wake_ && !timed_.empty()) wake_->run_at(timed_.begin()->first);
}

void UiExecutor::close() {
  cancel_all_tasks();
  std::unique_ptr<Wake> wake;
  std::deque<Job> jobs;
  std::multimap<Instant, Job> timed;
  std::lock_guard lock(mutex_);
  // They go after the lock: what a job holds may post again when it is destroyed.
  wake_.swap(wake);
  jobs_.swap(jobs);
  timed_.swap(timed);
}

}  // namespace framework::qt
