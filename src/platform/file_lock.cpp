#include "platform/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <cerrno>

namespace platform {

Result<std::optional<FileLock>, FileError> FileLock::try_take(const std::filesystem::path& path) {
  for (;;) {
    FileDescriptor file(::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    if (!file) return Err(FileError{"opening", path, errno});
    if (::flock(file.get(), LOCK_EX | LOCK_NB) != 0) {
      if (errno == EWOULDBLOCK) return std::nullopt;
      if (errno == EINTR) continue;
      return Err(FileError{"locking", path, errno});
    }
    // The last owner may have deleted the file in between; a lock on that one keeps nobody out.
    struct stat ours, there;
    if (::fstat(file.get(), &ours) == 0 && ::stat(path.c_str(), &there) == 0 &&
        ours.st_ino == there.st_ino && ours.st_dev == there.st_dev)
      return FileLock(std::move(file));
  }
}

}  // namespace platform
