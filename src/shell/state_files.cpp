#include "shell/state_files.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>

#include "foundation/log.h"
#include "platform/file_replacement.h"
#include "platform/folders.h"
#include "platform/read_file.h"
#include "platform/system_text.h"
#include "shell/folders.h"

namespace shell {
namespace {

class Writer {
 public:
  void save(std::string name, std::string content) {
    std::lock_guard lock(mutex_);
    waiting_[std::move(name)] = std::move(content);
    if (std::exchange(running_, true)) return;
    std::thread([this] { work(); }).detach();
  }

  void flush() {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return !running_; });
  }

  void on_failure(std::function<void(const std::string&, const std::string&)> f) {
    std::lock_guard lock(mutex_);
    failed_ = std::move(f);
  }

 private:
  void work() {
    std::unique_lock lock(mutex_);
    while (!waiting_.empty()) {
      auto next = waiting_.extract(waiting_.begin());
      lock.unlock();
      auto written = write(next.key(), next.mapped());
      lock.lock();
      int failure = written ? 0 : written.error().code;
      if (failure == std::exchange(last_failure_, failure) || !failure) continue;
      log_warn("shell::state_files", "{}", written.error().message());
      if (auto tell = failed_) {
        lock.unlock();
        tell(next.key(), platform::system_text(failure));
        lock.lock();
      }
    }
    running_ = false;
    changed_.notify_all();
  }

  static Result<void, platform::FileError> write(const std::string& name,
                                                 const std::string& content) {
    TRY(platform::make_private_folder(app_data_dir()));
    return platform::replace_file(app_data_dir() / name, content);
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::map<std::string, std::string> waiting_;
  bool running_ = false;
  int last_failure_ = 0;
  std::function<void(const std::string&, const std::string&)> failed_;
};

/// Never destroyed: its thread may still be at work when the program ends.
Writer& writer() {
  static auto* writer = new Writer;
  return *writer;
}

}  // namespace

std::string read_state_file(const std::string& name) {
  return platform::read_file(app_data_dir() / name).value_or("");
}

void save_state_file(std::string name, std::string content) {
  writer().save(std::move(name), std::move(content));
}

void flush_state_files() {
  writer().flush();
}

void on_state_file_failure(std::function<void(const std::string&, const std::string&)> f) {
  writer().on_failure(std::move(f));
}

}  // namespace shell
