#pragma once

#include <sys/types.h>

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/result.h"
#include "foundation/time.h"
#include "platform/file_descriptor.h"
#include "platform/file_error.h"
#include "platform/file_lock.h"

// Conversations between programs of one user on this computer.

namespace platform {

struct SocketError {
  enum class Kind {
    Closed,  ///< the other end has gone before the first byte
    Failed,  ///< it has gone in between, time is up, or the system says no
  };
  Kind kind{};
  std::string message;
};

/// Why the program at the other end is not the one that it should be.
struct PeerProblem {
  enum class Kind { OtherUser, OtherProgram, Unidentified };
  Kind kind{};
  std::string message;  ///< "the connection comes from another user"
};

/// One end of a conversation. Reading and writing block; one thread at a time.
class LocalSocket {
 public:
  explicit LocalSocket(FileDescriptor socket) : socket_(std::move(socket)) {}
  /// ENOENT or ECONNREFUSED: nobody listens there.
  static Result<LocalSocket, FileError> connect(const std::filesystem::path& path);

  /// Whether this very program is at the other end, run by the same user. One that was updated
  /// since counts too, if nobody but the system's administrator could have put it in its place.
  Result<void, PeerProblem> check_same_program() const;
  /// Tells the process at the other end from all others that run or ran.
  std::string peer_process() const;

  /// After this instant whatever waits fails; none: it waits for ever.
  void set_deadline(std::optional<foundation::Instant> deadline) { deadline_ = deadline; }
  Result<void, SocketError> write(std::string_view bytes);
  /// Exactly so many bytes. Memory grows only as they come.
  Result<std::string, SocketError> read(size_t size);
  /// Whatever comes next, at most so much; empty at the end.
  Result<std::string, SocketError> read_some(size_t most);

  /// The other end has gone, though it may have left something to read.
  bool is_hung_up() const;
  // From any thread
  /// Ends the conversation: what waits on either side sees that.
  void shut_down() const;
  /// Nothing more is read; what is being said may still be finished.
  void stop_reading() const;

 private:
  Result<void, SocketError> wait_for(short events) const;

  FileDescriptor socket_;
  std::optional<foundation::Instant> deadline_;
};

/// Waits for programs that connect to a path. There is nobody else there: a path that a killed
/// program left is taken over, one that is in use is not.
class LocalListener {
 public:
  /// The folder must be private to the user.
  static Result<LocalListener, FileError> listen(const std::filesystem::path& path);
  LocalListener(LocalListener&&) noexcept = default;
  ~LocalListener();

  /// Nothing once `stop` was called.
  std::optional<LocalSocket> accept() const;
  /// From any thread.
  void stop() const;

 private:
  LocalListener(FileDescriptor socket, FileLock lock, std::filesystem::path path)
      : socket_(std::move(socket)), lock_(std::move(lock)), path_(std::move(path)) {}

  FileDescriptor socket_;
  FileLock lock_;
  std::filesystem::path path_;
};

}  // namespace platform
