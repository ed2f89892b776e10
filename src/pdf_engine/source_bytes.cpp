/*
 * Holds the bytes of a document as a view plus an optional shared owner, so that copies and slices
 * need not duplicate them. The bytes can be borrowed, taken over from a string or read from a
 * file. Only the last two set an owner; borrowed bytes have to be kept alive by the caller.
 */
#include "pdf_engine/source_bytes.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "foundation/fatal.h"

namespace pdf_editor::pdf {

SourceBytes SourceBytes::borrow(std::string_view bytes) {
  SourceBytes result;
  result.view_ = bytes;
  return result;
}

SourceBytes SourceBytes::own(std::string bytes) {
  // The string reaches its final place before the view is taken. A short string stores its
  // characters inside itself, so moving it later would leave the view dangling.
  auto owned = std::make_shared<const std::string>(std::move(bytes));
  SourceBytes result;
  result.view_ = *owned;
  result.owner_ = std::move(owned);
  return result;
}

Result<SourceBytes, std::string> SourceBytes::read_file(const std::filesystem::path& path) {
  // Closes the descriptor on each way out of the function, and leaves a failed open alone.
  struct File {
    int descriptor;
    ~File() {
      if (descriptor >= 0) close(descriptor);
    }
  } file{open(path.c_str(), O_RDONLY | O_CLOEXEC)};
  struct stat status;
  if (file.descriptor < 0 || fstat(file.descriptor, &status) != 0)
    return Err(std::string(std::strerror(errno)));
  if (!S_ISREG(status.st_mode)) return Err(std::string("not a file"));

  const size_t size = static_cast<size_t>(status.st_size);
  // Large pages: touching a buffer for the first time costs more than reading into it.
  constexpr size_t large_page = 2 << 20;
  // aligned_alloc wants a multiple of the alignment: 5 MiB gets 6 MiB, exactly 2 MiB gets 4. The
  // small case asks for size + 1, because malloc(0) may return null, which would make an empty
  // file look like a lack of memory.
  const size_t room = (size / large_page + 1) * large_page;
  void* memory = size < large_page ? std::malloc(size + 1) : std::aligned_alloc(large_page, room);
  std::shared_ptr<char> buffer(static_cast<char*>(memory), std::free);
  if (!buffer) return Err(std::string("the file is too large for the memory"));
  if (size >= large_page) madvise(buffer.get(), room, MADV_HUGEPAGE);
  size_t filled = 0;
  while (filled < size) {
    const ssize_t count = read(file.descriptor, buffer.get() + filled, size - filled);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return Err(std::string(std::strerror(errno)));
    // The file became shorter after fstat. The view then covers only what was read.
    if (count == 0) break;
    filled += static_cast<size_t>(count);
  }
  SourceBytes result;
  // Taken before the buffer is moved into the owner, which leaves `buffer` null.
  result.view_ = {buffer.get(), filled};
  result.owner_ = std::move(buffer);
  return result;
}

std::string_view SourceBytes::text(Span span) const {
  expect(span.start <= span.end && span.end <= view_.size(), "a span lies outside its source");
  return view_.substr(span.start, span.size());
}

// Shares the owner, so even a small slice keeps the whole buffer in memory. A slice of borrowed
// bytes has no owner either.
SourceBytes SourceBytes::slice(Span span) const {
  SourceBytes result;
  result.view_ = text(span);
  result.owner_ = owner_;
  return result;
}

}  // namespace pdf_editor::pdf
