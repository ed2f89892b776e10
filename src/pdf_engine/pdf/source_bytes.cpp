/*
 * Puts a file's bytes into one address range with free addresses behind them, so that additions
 * need no copying and older views stay valid. Reading fills a Buffer, or maps a nameless copy over
 * its beginning, and returns a view with shared ownership. An addition locks the Buffer, tells its
 * offset and writes behind `used`, moving to a larger Buffer only when the room runs out.
 * Borrowed, owned and mapped bytes have no Buffer, so adding to them begins with a copy.
 */
#include "pdf_engine/pdf/source_bytes.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <new>

#include "foundation/fatal.h"
#include "platform/file_descriptor.h"
#include "platform/folders.h"

namespace pdf_editor::pdf {

using platform::FileDescriptor;

namespace {

/// Files from here on stay on the disk.
constexpr size_t largest_in_memory = size_t{512} << 20;
/// Addresses cost nothing until something is written there, unless the system gives this program
/// few of them.
size_t usual_room() {
  // The smaller of 1 GiB and a 64th of the limit: with 4 GiB of addresses allowed, a reservation
  // gets 64 MiB of room.
  constexpr size_t most = size_t{1} << 30;
  rlimit addresses{};
  const bool is_limited =
      getrlimit(RLIMIT_AS, &addresses) == 0 && addresses.rlim_cur != RLIM_INFINITY;
  return is_limited ? std::min<size_t>(most, addresses.rlim_cur / 64) : most;
}

size_t page_size() {
  static const auto size = static_cast<size_t>(sysconf(_SC_PAGESIZE));
  return size;
}
size_t whole_pages(size_t size) {
  return size / page_size() * page_size();
}

}  // namespace

// One reservation that is never moved or resized, because views point straight into it. Once it is
// shared, `used` only grows and nothing before it is written.
struct SourceBytes::Buffer {
  char* start = nullptr;
  size_t capacity = 0;
  size_t used = 0;
  size_t on_disk = 0;  // the beginning of it that the system can read again from a file of ours
  std::mutex mutex;    // of `used`, and of what is written behind it

  Buffer() = default;
  Buffer(const Buffer&) = delete;
  ~Buffer() {
    if (start) munmap(start, capacity);
  }

  /// Null when the memory does not suffice.
  static std::shared_ptr<Buffer> reserve(size_t size, size_t room = usual_room()) {
    auto buffer = std::make_shared<Buffer>();
    // Where the system counts what is reserved as used, less room has to do.
    for (; !buffer->start; room /= 16) {
      // Rounding down and then adding a page always exceeds the wish, so even an empty file gets a
      // mapping; mmap refuses length 0. With pages of 4096, 10000 bytes and no room give 8192 +
      // 4096 = 12288.
      buffer->capacity = whole_pages(size + room) + page_size();
      void* start = mmap(nullptr, buffer->capacity, PROT_READ | PROT_WRITE,
                         MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
      // Each failure divides the room by 16, from 1 GiB to 64 MiB and on down to 0; only when that
      // fails too is there no buffer.
      if (start != MAP_FAILED)
        buffer->start = static_cast<char*>(start);
      else if (room == 0)
        return nullptr;
    }
    return buffer;
  }

  // Checks nothing: the caller makes sure that the capacity suffices and, once the buffer is
  // shared, holds the mutex.
  void append(std::string_view bytes) {
    std::memcpy(start + used, bytes.data(), bytes.size());
    used += bytes.size();
  }

  static SourceBytes all_of(std::shared_ptr<Buffer> buffer) {
    SourceBytes result;
    result.view_ = {buffer->start, buffer->used};
    result.buffer_ = std::move(buffer);
    return result;
  }
};

SourceBytes SourceBytes::borrow(std::string_view bytes) {
  SourceBytes result;
  result.view_ = bytes;
  return result;
}

SourceBytes SourceBytes::own(std::string bytes) {
  // The string moves to its final place before the view is taken, since a short string may keep
  // its characters inside the object itself.
  auto owned = std::make_shared<const std::string>(std::move(bytes));
  SourceBytes result;
  result.view_ = *owned;
  result.owner_ = std::move(owned);
  return result;
}

namespace {

struct File {
  FileDescriptor descriptor;
  size_t size = 0;
};

std::string system_error() {
  return std::strerror(errno);
}

Result<File, std::string> open_file(const std::filesystem::path& path) {
  File file{FileDescriptor(open(path.c_str(), O_RDONLY | O_CLOEXEC))};
  struct stat status;
  if (!file.descriptor || fstat(file.descriptor.get(), &status) != 0) return Err(system_error());
  if (!S_ISREG(status.st_mode)) return Err(std::string("not a file"));
  file.size = static_cast<size_t>(status.st_size);
  return file;
}

/// A copy without a name, which is gone with its descriptor. Where the file system can, the two
/// share their place on the disk.
std::optional<File> private_copy(const File& file) {
  std::error_code ignored;
  const auto folder = platform::cache_folder();
  std::filesystem::create_directories(folder, ignored);
  File copy{FileDescriptor(open(folder.c_str(), O_RDWR | O_TMPFILE | O_CLOEXEC, 0600))};
  if (!copy.descriptor) return std::nullopt;
  while (copy.size < file.size) {
    // Passing the offset leaves the source's own position at 0, so that read_file can still read
    // from the beginning when the copy fails half-way.
    auto from = static_cast<off_t>(copy.size);
    const ssize_t count = copy_file_range(file.descriptor.get(), &from, copy.descriptor.get(),
                                          nullptr, file.size - copy.size, 0);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return std::nullopt;
    if (count == 0) break;
    copy.size += static_cast<size_t>(count);
  }
  return copy;
}

}  // namespace

Result<SourceBytes, std::string> SourceBytes::read_file(const std::filesystem::path& path) {
  const File file = TRY(open_file(path));
  auto buffer = Buffer::reserve(file.size);
  if (!buffer) return Err(std::string("the file is too large for the memory"));
  // MAP_FIXED replaces the beginning of the reservation, so the room stays directly behind it. The
  // mapping keeps the nameless file alive after its descriptor closes. When the copy or its
  // mapping fails, plain reading follows.
  if (file.size > largest_in_memory)
    if (auto copy = private_copy(file);
        copy && mmap(buffer->start, copy->size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_FIXED,
                     copy->descriptor.get(), 0) != MAP_FAILED) {
      buffer->used = buffer->on_disk = copy->size;
      return Buffer::all_of(std::move(buffer));
    }
  while (buffer->used < file.size) {
    const ssize_t count =
        read(file.descriptor.get(), buffer->start + buffer->used, file.size - buffer->used);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return Err(system_error());
    if (count == 0) break;
    buffer->used += static_cast<size_t>(count);
  }
  return Buffer::all_of(std::move(buffer));
}

Result<SourceBytes, std::string> SourceBytes::map_file(const std::filesystem::path& path) {
  const File file = TRY(open_file(path));
  SourceBytes result;
  if (file.size == 0) return result;
  void* start = mmap(nullptr, file.size, PROT_READ, MAP_PRIVATE, file.descriptor.get(), 0);
  if (start == MAP_FAILED) return Err(system_error());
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
  SourceBytes result = *this;
  result.view_ = text(span);
  return result;
}

void SourceBytes::let_go(std::string_view part) const {
  // Dropped pages of anonymous memory would come back as zeros, so only a buffer mapped from the
  // copy may lose any.
  if (!buffer_ || buffer_->on_disk == 0) return;
  // Whole pages of the file only: what was added exists nowhere else.
  const size_t start = static_cast<size_t>(part.data() - buffer_->start);
  // The start is rounded up and the end down. With pages of 4096 and 10000 bytes on disk, a part
  // from 100 to 9100 frees 4096 to 8192; the last, partial page stays because additions may begin
  // in it.
  const size_t first = whole_pages(start + page_size() - 1);
  const size_t last = whole_pages(std::min(start + part.size(), buffer_->on_disk));
  if (first < last) madvise(buffer_->start + first, last - first, MADV_DONTNEED);
}

AddedBytes::AddedBytes(const SourceBytes& bytes) : buffer_(bytes.buffer_) {
  // A slice that begins further in needs a copy, because offsets count from the start of the
  // buffer.
  if (buffer_ && buffer_->start == bytes.view_.data()) {
    lock_ = std::unique_lock(buffer_->mutex);
    return;
  }
  buffer_ = SourceBytes::Buffer::reserve(bytes.size());
  if (!buffer_) throw std::bad_alloc();
  lock_ = std::unique_lock(buffer_->mutex);
  buffer_->append(bytes);
}

uint64_t AddedBytes::offset() const {
  return buffer_->used;
}

SourceBytes AddedBytes::finish(std::span<const std::string_view> pieces) && {
  size_t size = 0;
  for (std::string_view piece : pieces) size += piece.size();
  if (size > buffer_->capacity - buffer_->used) {
    auto larger = SourceBytes::Buffer::reserve(buffer_->used + size);
    if (!larger) throw std::bad_alloc();
    larger->append({buffer_->start, buffer_->used});
    // The old mutex must be unlocked while `buffer_` still holds its buffer, which the next line
    // may destroy.
    lock_ = std::unique_lock(larger->mutex);  // lets go of the old one first
    buffer_ = std::move(larger);
  }
  for (std::string_view piece : pieces) buffer_->append(piece);
  return SourceBytes::Buffer::all_of(buffer_);
}

}  // namespace pdf_editor::pdf
