/*
 * Runs another program and talks with it over its standard input and output, within limits of time
 * and size. start() launches it; write() and the reading functions wait in step(), which gathers
 * output in `received_`, and take() hands out pieces from the front of that. wait() and
 * ask_to_end() reap the process, keep its status and set `process_` to 0. While `process_` is not
 * 0, the destructor kills the program and reaps it.
 */
#include "platform/child_process.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "platform/secret.h"

namespace platform {

using foundation::Instant;
using foundation::monotonic_now;

namespace {

/// How long a wait goes on before it looks whether it is still wanted.
constexpr int look_up_ms = 100;

// Gives the process id or an error number, which posix_spawnp() returns itself rather than through
// errno. The argument pointers lead into `command`, so its strings must stay untouched until the
// call is over.
Result<pid_t, int> spawn(std::vector<std::string>& command, int input, int output) {
  std::vector<char*> arguments;
  for (std::string& part : command) arguments.push_back(part.data());
  arguments.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  // The copies stay open in the program, while the descriptors they are made from close there,
  // since start() makes them close-on-exec.
  posix_spawn_file_actions_adddup2(&actions, input, STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
  posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t all, none;
  sigfillset(&all);
  sigemptyset(&none);
  // Ignored signals and the signal mask pass on to a new program, which might then not notice the
  // SIGTERM of ask_to_end().
  posix_spawnattr_setsigdefault(&attributes, &all);
  posix_spawnattr_setsigmask(&attributes, &none);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);

  pid_t process = 0;
  const int failure =
      ::posix_spawnp(&process, arguments[0], &actions, &attributes, arguments.data(), environ);
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&actions);
  if (failure != 0) return Err(failure);
  return process;
}

ChildError error(ChildError::Kind kind, int code) {
  return {kind, std::strerror(code)};
}

}  // namespace

Result<ChildProcess, ChildError> ChildProcess::start(std::vector<std::string> command,
                                                     ChildLimits limits) {
  using enum ChildError::Kind;
  // The input is a socket: writing to a program that has ended is an error there, not a signal that
  // ends this one as well.
  int input[2], output[2];
  if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, input) != 0)
    return Err(error(NotStarted, errno));
  ChildProcess child;
  child.input_ = FileDescriptor(input[0]);
  const FileDescriptor its_input(input[1]);
  if (::pipe2(output, O_CLOEXEC) != 0) return Err(error(NotStarted, errno));
  child.output_ = FileDescriptor(output[0]);
  // Held only until start() returns: while this process has the writing end open, the output would
  // never come to its end.
  const FileDescriptor its_output(output[1]);
  ::shutdown(input[0], SHUT_RD);

  const auto process = spawn(command, its_input.get(), its_output.get());
  if (!process) return Err(error(NotStarted, process.error()));
  child.process_ = *process;
  child.limits_ = std::move(limits);
  return child;
}

ChildProcess::ChildProcess(ChildProcess&& other) noexcept
    : process_(std::exchange(other.process_, 0)),
      status_(other.status_),
      input_(std::move(other.input_)),
      output_(std::move(other.output_)),
      received_(std::move(other.received_)),
      output_ended_(other.output_ended_),
      limits_(std::move(other.limits_)) {}

ChildProcess::~ChildProcess() {
  wipe(received_);
  if (process_ == 0) return;
  ::kill(process_, SIGKILL);
  // Without this the killed process would stay behind as a zombie. An interrupted wait starts
  // over.
  while (::waitpid(process_, nullptr, 0) < 0 && errno == EINTR) {
  }
}

Result<void, ChildError> ChildProcess::check(Instant deadline) const {
  using enum ChildError::Kind;
  if (limits_.job.is_cancelled()) return Err(ChildError{Cancelled, "cancelled"});
  if (monotonic_now() >= deadline) return Err(ChildError{TimedOut, "it does not answer"});
  return {};
}

Result<void, ChildError> ChildProcess::step(Instant deadline, bool to_write) {
  TRY(check(deadline));
  // poll() skips negative descriptors. Output is watched during writing as well: a program stuck
  // on a full output pipe may stop reading its input, and then both sides would wait for each
  // other.
  pollfd files[] = {{output_ended_ ? -1 : output_.get(), POLLIN, 0},
                    {to_write ? input_.get() : -1, POLLOUT, 0}};
  // Having nothing to read is no failure. The callers loop, and the next step() checks for
  // cancellation and the deadline again, after some 100 ms at most.
  if (::poll(files, 2, look_up_ms) <= 0 || files[0].revents == 0) return {};

  char buffer[65536];
  const ssize_t count = ::read(output_.get(), buffer, sizeof buffer);
  if (count > 0) received_.append(buffer, static_cast<size_t>(count));
  if (count == 0 || (count < 0 && errno != EINTR && errno != EAGAIN)) output_ended_ = true;
  // This measures what has not been taken yet, not all that the program ever wrote.
  if (received_.size() > limits_.most_bytes)
    return Err(ChildError{ChildError::Kind::TooLong, "the answer is too long"});
  return {};
}

Result<void, ChildError> ChildProcess::write(std::string_view request) {
  const Instant deadline = monotonic_now() + limits_.time;
  while (!request.empty()) {
    // Never blocks: when the socket is full, step() waits for room and the deadline still holds. A
    // part may be sent, and the loop goes on with the rest.
    const ssize_t count =
        ::send(input_.get(), request.data(), request.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
    if (count >= 0) {
      request.remove_prefix(static_cast<size_t>(count));
    } else if (errno == EAGAIN || errno == EWOULDBLOCK) {
      TRY(step(deadline, true));
    } else if (errno != EINTR) {
      return Err(error(ChildError::Kind::Closed, errno));
    }
  }
  return {};
}

/// The first `size` bytes of what has come, and `skip` more that nobody wants.
Result<std::string, ChildError> ChildProcess::take(size_t size, size_t skip) {
  std::string answer = received_.substr(0, size);
  received_.erase(0, size + skip);
  return answer;
}

Result<std::string, ChildError> ChildProcess::read(size_t size) {
  const Instant deadline = monotonic_now() + limits_.time;
  while (received_.size() < size) {
    if (output_ended_)
      return Err(ChildError{ChildError::Kind::Closed, "the answer ended too early"});
    TRY(step(deadline, false));
  }
  return take(size);
}

Result<std::string, ChildError> ChildProcess::read_line() {
  const Instant deadline = monotonic_now() + limits_.time;
  for (size_t searched = 0;;) {
    const size_t end = received_.find('\n', searched);
    // If "ab" came first and then "c\nd", the second search starts at 2 and finds the end at 3.
    // "abc" is returned, the line feed dropped, and "d" stays for the next read.
    if (end != std::string::npos) return take(end, 1);
    if (output_ended_)
      return Err(ChildError{ChildError::Kind::Closed, "the answer ended too early"});
    searched = received_.size();
    TRY(step(deadline, false));
  }
}

Result<std::string, ChildError> ChildProcess::read_to_end() {
  const Instant deadline = monotonic_now() + limits_.time;
  while (!output_ended_) TRY(step(deadline, false));
  return take(received_.size());
}

void ChildProcess::ask_to_end(foundation::Duration patience) {
  if (process_ == 0) return;
  ::kill(process_, SIGTERM);
  // What it still has to say must not hold it up.
  output_.close();
  for (const Instant deadline = monotonic_now() + patience; monotonic_now() < deadline;
       ::usleep(10000))
    if (::waitpid(process_, &status_, WNOHANG) == process_) {
      // `status_` is kept for a later wait(). When patience runs out instead, `process_` stays set
      // and the program is left to wait() or the destructor.
      process_ = 0;
      return;
    }
}

Result<int, ChildError> ChildProcess::wait() {
  const Instant deadline = monotonic_now() + limits_.time;
  while (process_ != 0) {
    const pid_t ended = ::waitpid(process_, &status_, WNOHANG);
    if (ended == process_) {
      process_ = 0;
    } else if (ended < 0 && errno != EINTR) {
      // There is no such child to reap, so the destructor must not send a signal to this number.
      process_ = 0;
      return Err(error(ChildError::Kind::Closed, errno));
    } else {
      TRY(check(deadline));
      ::usleep(1000);
    }
  }
  // A program that exits with 3 gives 3, and one ended by SIGKILL gives -9.
  return WIFSIGNALED(status_) ? -WTERMSIG(status_) : WEXITSTATUS(status_);
}

}  // namespace platform
