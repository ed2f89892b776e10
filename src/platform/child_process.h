#pragma once

#include <sys/types.h>

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/job_control.h"
#include "foundation/result.h"
#include "foundation/time.h"
#include "platform/file_descriptor.h"

namespace platform {

struct ChildError {
  enum class Kind {
    NotStarted,
    Closed,  ///< it stopped reading, or its answer ended too early
    TooLong,
    TimedOut,
    Cancelled,
  };
  Kind kind{};
  std::string message;  ///< for the log: "No such file or directory"
};

struct ChildLimits {
  size_t most_bytes = 16 << 20;                       ///< of one answer
  foundation::Duration time = std::chrono::hours(1);  ///< for each call
  foundation::JobControl job;                         ///< its end ends every wait
};

/// Another program that is asked through its standard input and answers on its standard output. It
/// may hang or crash: only it goes down, and whoever waits for it learns of that. What it writes to
/// standard error is dropped. One thread at a time; every call may block.
class ChildProcess {
 public:
  /// `command` is the program, looked up in PATH unless it is a path, and its arguments.
  static Result<ChildProcess, ChildError> start(std::vector<std::string> command,
                                                ChildLimits limits = {});
  ChildProcess(ChildProcess&& other) noexcept;
  ChildProcess& operator=(ChildProcess&&) = delete;
  /// Ends the program if it still runs.
  ~ChildProcess();

  /// The program may answer meanwhile: nothing gets stuck.
  Result<void, ChildError> write(std::string_view request);
  /// Tells the program that no more comes.
  void close_input() { input_.close(); }

  Result<std::string, ChildError> read(size_t size);
  Result<std::string, ChildError> read_line();  ///< without its line feed
  Result<std::string, ChildError> read_to_end();

  /// Asks the program to end, and waits at most so long for it to put things in order.
  void ask_to_end(foundation::Duration patience);

  /// Waits until the program has ended: its exit code, or minus the signal that ended it.
  Result<int, ChildError> wait();

 private:
  ChildProcess() = default;
  /// Waits until something can be read or, if wanted, written; reads what is there.
  Result<void, ChildError> step(foundation::Instant deadline, bool to_write);
  Result<std::string, ChildError> take(size_t size, size_t skip = 0);
  Result<void, ChildError> check(foundation::Instant deadline) const;

  pid_t process_ = 0;  ///< 0 once it has ended
  int status_ = 0;
  FileDescriptor input_, output_;
  std::string received_;
  bool output_ended_ = false;
  ChildLimits limits_;
};

}  // namespace platform
