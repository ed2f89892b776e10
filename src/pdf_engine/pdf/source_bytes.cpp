#include "pdf_engine/pdf/source_bytes.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <utility>

#include "foundation/fatal.h"

namespace pdf_editor::pdf {

SourceBytes SourceBytes::borrow(std::string_view bytes) {
  SourceBytes result;
  result.view_ = bytes;
  return result;
}

SourceBytes SourceBytes::own(std::string bytes) {
  auto owned = std::make_shared<const std::string>(std::move(bytes));
  SourceBytes result;
  result.view_ = *owned;
  result.owner_ = std::move(owned);
  return result;
}

namespace {

struct File {
  int descriptor = -1;
  size_t size = 0;

  File() = default;
  File(File&& other) noexcept : descriptor(std::exchange(other.descriptor, -1)), size(other.size) {}
  ~File() {
    if (descriptor >= 0) close(descriptor);
  }
};

Result<File, std::string> open_file(const std::filesystem::path& path) {
  File file;
  file.descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  struct stat status;
  if (file.descriptor < 0 || fstat(file.descriptor, &status) != 0)
    return Err(std::string(std::strerror(errno)));
  if (!S_ISREG(status.st_mode)) return Err(std::string("not a file"));
  file.size = static_cast<size_t>(status.st_size);
  return file;
}

}  // namespace

Result<SourceBytes, std::string> SourceBytes::read_file(const std::filesystem::path& path) {
  const File file = TRY(open_file(path));
  std::shared_ptr<char[]> buffer(new (std::nothrow) char[file.size + 1]);
  if (!buffer) return Err(std::string("the file is too large for the memory"));
  size_t filled = 0;
  while (filled < file.size) {
    const ssize_t count = read(file.descriptor, buffer.get() + filled, file.size - filled);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return Err(std::string(std::strerror(errno)));
    if (count == 0) break;
    filled += static_cast<size_t>(count);
  }
  SourceBytes result;
  result.view_ = {buffer.get(), filled};
  result.owner_ = std::move(buffer);
  return result;
}

Result<SourceBytes, std::string> SourceBytes::map_file(const std::filesystem::path& path) {
  const File file = TRY(open_file(path));
  SourceBytes result;
  if (file.size == 0) return result;
  void* start = mmap(nullptr, file.size, PROT_READ, MAP_PRIVATE, file.descriptor, 0);
  if (start == MAP_FAILED) return Err(std::string(std::strerror(errno)));
  result.view_ = {static_cast<const char*>(start), file.size};
  result.owner_ = std::shared_ptr<const void>(
      start, [size = file.size](const void* mapped) { munmap(const_cast<void*>(mapped), size); });
  return result;
}

std::string_view SourceBytes::text(Span span) const {
  expect(span.start <= span.end && span.end <= view_.size(), "a span lies outside its source");
  return view_.substr(span.start, span.size());
}

SourceBytes SourceBytes::slice(Span span) const {
  SourceBytes result;
  result.view_ = text(span);
  result.owner_ = owner_;
  return result;
}

}  // namespace pdf_editor::pdf
