/*
 * Carries bytes between programs through Unix sockets that have a path in the file system. Reading
 * and writing first wait in `wait_for` and then ask the kernel without blocking, so one deadline,
 * a fixed instant, bounds all the steps of an exchange. The listener owns a lock file beside its
 * path for as long as it lives; whoever has the lock may remove the path and bind it anew.
 */
#include "platform/local_socket.h"

#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <sstream>

#include "platform/read_file.h"
#include "platform/start_program.h"

namespace platform {

namespace fs = std::filesystem;
using Kind = SocketError::Kind;

namespace {

Result<sockaddr_un, FileError> address_of(const fs::path& path) {
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  // The path needs room for its final zero, which comes from the zeroed structure: with the 108
  // bytes that Linux has here, 107 are the most.
  if (path.native().size() >= sizeof(address.sun_path))
    return Err(FileError{"connecting to", path, ENAMETOOLONG});
  std::memcpy(address.sun_path, path.c_str(), path.native().size());
  return address;
}

FileDescriptor new_socket() {
  return FileDescriptor(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
}

SocketError failed(int code) {
  return {Kind::Failed, std::strerror(code)};
}

PeerProblem unidentified(int code) {
  return {PeerProblem::Kind::Unidentified,
          "the connecting program could not be identified: " + std::string(std::strerror(code))};
}

/// A running program. The file is the one that it was started from, also when that was replaced.
struct Program {
  struct stat file {};
  fs::path path;

  static std::optional<Program> of(const std::string& process) {
    Program program{.path = program_of(process)};
    const std::string link = "/proc/" + process + "/exe";
    // `stat` follows the link to the running file itself, and fails when the process has ended or
    // may not be looked at.
    if (program.path.empty() || ::stat(link.c_str(), &program.file) != 0) return std::nullopt;
    return program;
  }
  bool is_same_file(const Program& other) const {
    // Inode numbers are unique only within one file system, so the device belongs to the
    // comparison.
    return file.st_dev == other.file.st_dev && file.st_ino == other.file.st_ino;
  }
  /// As installed by the system's packages.
  bool is_protected() const {
    // Mode 0755 passes if root owns the file, 0775 does not.
    return file.st_uid == 0 && (file.st_mode & (S_IWGRP | S_IWOTH)) == 0;
  }
};

}  // namespace

Result<LocalSocket, FileError> LocalSocket::connect(const fs::path& path) {
  const sockaddr_un address = TRY(address_of(path));
  FileDescriptor socket = new_socket();
  if (!socket ||
      ::connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0)
    return Err(FileError{"connecting to", path, errno});
  return LocalSocket(std::move(socket));
}

// The user and the process come from the kernel, not from anything that the other end says. The
// checks go from user to file, and the first that fails names the problem.
Result<void, PeerProblem> LocalSocket::check_same_program() const {
  ucred peer{};
  socklen_t size = sizeof(peer);
  if (::getsockopt(socket_.get(), SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0)
    return Err(unidentified(errno));
  if (peer.uid != ::geteuid())
    return Err(PeerProblem{PeerProblem::Kind::OtherUser, "the connection comes from another user"});
  const auto own = Program::of("self"), other = Program::of(std::to_string(peer.pid));
  if (!own || !other) return Err(unidentified(errno));
  if (own->is_same_file(*other)) return {};
  // After an update the old program still runs from its old file: same path, other inode. That is
  // accepted only if both files are protected.
  if (own->path == other->path && own->is_protected() && other->is_protected()) return {};
  return Err(
      PeerProblem{PeerProblem::Kind::OtherProgram, "the connection comes from another program"});
}

// Gives for example "1234:567890:", or nothing when the kernel does not name the peer. If its
// facts cannot be read, the start is left empty: "1234::".
std::string LocalSocket::peer_process() const {
  ucred peer{};
  socklen_t size = sizeof(peer);
  if (::getsockopt(socket_.get(), SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0) return {};
  // Numbers of processes are used again, so it takes the instant of its start: the 22nd field, the
  // 20th behind the name, which may hold blanks.
  const std::string facts = read_file("/proc/" + std::to_string(peer.pid) + "/stat").value_or("");
  // The name may hold parentheses too, so the last one counts. Without any, `npos + 1` wraps to 0
  // and the whole text is taken.
  std::istringstream rest(facts.substr(std::min(facts.rfind(')') + 1, facts.size())));
  std::string start;
  for (int field = 0; field < 20; ++field) rest >> start;
  return std::to_string(peer.pid) + ":" + start + ":";
}

// Also returns when the connection is broken or closed; the `send` or `recv` that follows then
// finds out which.
Result<void, SocketError> LocalSocket::wait_for(short events) const {
  while (true) {
    int milliseconds = -1;
    if (deadline_) {
      // Computed anew in each round, so signals do not prolong the wait. Rounding up makes 0.3 ms
      // a wait of 1 and not a timeout that comes too early.
      const auto left =
          std::chrono::ceil<std::chrono::milliseconds>(*deadline_ - foundation::monotonic_now());
      if (left.count() <= 0) return Err(failed(ETIMEDOUT));
      // Keeps the number within an `int`. A deadline further off than a minute just takes several
      // rounds, as `poll` returns 0 and the loop goes on.
      milliseconds = static_cast<int>(std::min<int64_t>(left.count(), 60'000));
    }
    pollfd state{socket_.get(), events, 0};
    const int ready = ::poll(&state, 1, milliseconds);
    if (ready > 0) return {};
    if (ready < 0 && errno != EINTR) return Err(failed(errno));
  }
}

Result<void, SocketError> LocalSocket::write(std::string_view bytes) {
  while (!bytes.empty()) {
    TRY(wait_for(POLLOUT));
    // Without MSG_DONTWAIT a long text could block here beyond the deadline, and without
    // MSG_NOSIGNAL a peer that has gone would end this program by SIGPIPE. The kernel may take
    // only a part: of 100 bytes perhaps 60, and the loop sends the other 40.
    const ssize_t sent =
        ::send(socket_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
    if (sent < 0 && errno != EINTR && errno != EAGAIN) return Err(failed(errno));
    if (sent > 0) bytes.remove_prefix(static_cast<size_t>(sent));
  }
  return {};
}

// An empty result stands for the end, so `most` must be above zero.
Result<std::string, SocketError> LocalSocket::read_some(size_t most) {
  std::string bytes(most, '\0');
  while (true) {
    TRY(wait_for(POLLIN));
    const ssize_t count = ::recv(socket_.get(), bytes.data(), most, MSG_DONTWAIT);
    if (count < 0 && (errno == EINTR || errno == EAGAIN)) continue;
    // Whoever ended before reading all leaves a reset connection: it has gone as well.
    if (count < 0 && errno != ECONNRESET) return Err(failed(errno));
    bytes.resize(count > 0 ? static_cast<size_t>(count) : 0);
    return bytes;
  }
}

Result<std::string, SocketError> LocalSocket::read(size_t size) {
  // The size may come from the other end, so it is not reserved up front. 150000 bytes take at
  // least three pieces: 65536, 65536 and 18928.
  constexpr size_t most_at_once = 65536;
  std::string bytes;
  while (bytes.size() < size) {
    const std::string next = TRY(read_some(std::min(size - bytes.size(), most_at_once)));
    // An end before the first byte is an ordinary goodbye; after it, a part is missing and what
    // came is dropped.
    if (next.empty())
      return Err(SocketError{bytes.empty() ? Kind::Closed : Kind::Failed,
                             bytes.empty() ? "connection closed" : "the connection broke"});
    bytes += next;
  }
  return bytes;
}

bool LocalSocket::is_hung_up() const {
  // A timeout of 0 only asks and does not wait. The event also comes when the other end has merely
  // finished writing.
  pollfd state{socket_.get(), POLLRDHUP, 0};
  return ::poll(&state, 1, 0) > 0;
}

void LocalSocket::shut_down() const {
  ::shutdown(socket_.get(), SHUT_RDWR);
}

void LocalSocket::stop_reading() const {
  ::shutdown(socket_.get(), SHUT_RD);
}

// --- Listening -----------------------------------------------------------------------------------

Result<LocalListener, FileError> LocalListener::listen(const fs::path& path) {
  const sockaddr_un address = TRY(address_of(path));
  // Must come before the path is removed, or a second program would take the path away from one
  // that is still listening.
  auto lock = TRY(FileLock::try_take(path.string() + ".lock"));
  if (!lock) return Err(FileError{"listening at", path, EADDRINUSE});
  ::unlink(path.c_str());
  FileDescriptor socket = new_socket();
  constexpr int waiting = 16;
  // `bind` creates the file and fails if there is one. The mode is set before `listen`, as nobody
  // can connect until then.
  if (!socket ||
      ::bind(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0 ||
      ::chmod(path.c_str(), 0600) != 0 || ::listen(socket.get(), waiting) != 0)
    return Err(FileError{"listening at", path, errno});
  return LocalListener(std::move(socket), std::move(*lock), path);
}

LocalListener::~LocalListener() {
  // This runs before the members are destroyed, so the lock is still held while the path goes and
  // no successor can lose its new one.
  if (socket_) ::unlink(path_.c_str());
}

std::optional<LocalSocket> LocalListener::accept() const {
  while (true) {
    FileDescriptor socket(::accept4(socket_.get(), nullptr, nullptr, SOCK_CLOEXEC));
    if (socket) return LocalSocket(std::move(socket));
    // EINVAL is what Linux gives for a listening socket that was shut down, which is how `stop`
    // ends this loop.
    if (errno == EINVAL || errno == EBADF) return std::nullopt;
    // Too many open files, for example: it passes.
    if (errno != EINTR && errno != ECONNABORTED) ::poll(nullptr, 0, 50);
  }
}

// Shutting down wakes a thread that blocks in `accept`, while the descriptor stays open until the
// destructor, so its number cannot pass to another file meanwhile.
void LocalListener::stop() const {
  ::shutdown(socket_.get(), SHUT_RDWR);
}

}  // namespace platform
