#include "platform/read_file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>

#include "platform/file_descriptor.h"

namespace platform {

Result<std::string, FileError> read_file(const std::filesystem::path& path, size_t largest) {
  const auto failed = [&](int code) { return Err(FileError{"reading", path, code}); };
  const FileDescriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
  struct stat facts;
  if (!file || ::fstat(file.get(), &facts) != 0) return failed(errno);
  const auto size = static_cast<size_t>(std::max<off_t>(facts.st_size, 0));
  if (size > largest) return failed(EFBIG);
  // A file that the system makes up, or that grows, holds more than it says.
  constexpr size_t more = 4096;
  std::string bytes;
  size_t end = 0;
  while (end <= largest) {
    bytes.resize(std::max(size, end) + more);
    const ssize_t count = ::read(file.get(), bytes.data() + end, bytes.size() - end);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return failed(errno);
    end += static_cast<size_t>(count);
    if (count > 0) continue;
    bytes.resize(end);
    return bytes;
  }
  return failed(EFBIG);
}

}  // namespace platform
