#include "pdf_engine/engine/saving/write_checked.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/file_replacement.h"
#include "platform/system_text.h"

namespace pdf_editor::save {

using namespace engine;
namespace fs = std::filesystem;

namespace {

EngineError error_of(const platform::FileError& failure) {
  if (failure.code == EACCES && failure.action == "replacing") return EngineError::Kind::ReadOnly;
  if (failure.code == EISDIR) return EngineError::write_failed("the target is a folder");
  EngineError error = EngineError::write_failed(platform::system_text(failure.code));
  error.path = failure.path;
  return error;
}

template <class T>
Result<T, EngineError> told(Result<T, platform::FileError> result) {
  if (!result) return Err(error_of(result.error()));
  if constexpr (!std::is_void_v<T>)
    return std::move(*result);
  else
    return {};
}

/// What is on the disk is what was meant to get there.
Result<void, EngineError> check_written(const fs::path& path, const pdf::ByteChain& bytes) {
  const auto differs = [] { return Err(EngineError(EngineError::Kind::WrittenFileDiffers)); };
  platform::FileDescriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (!file) return Err(EngineError::write_failed(platform::system_text(errno)));
  std::vector<char> block(1 << 20);
  for (const pdf::SourceBytes& part : bytes.parts()) {
    std::string_view piece = part;
    while (!piece.empty()) {
      const ssize_t got = ::read(file.get(), block.data(), std::min(block.size(), piece.size()));
      if (got < 0 && errno == EINTR) continue;
      if (got < 0) return Err(EngineError::write_failed(platform::system_text(errno)));
      const auto size = static_cast<size_t>(got);
      if (size == 0 || piece.substr(0, size) != std::string_view(block.data(), size))
        return differs();
      part.let_go(piece.substr(0, size));
      piece.remove_prefix(size);
    }
  }
  return {};
}

}  // namespace

Result<void, EngineError> write_checked(const fs::path& target, const pdf::ByteChain& bytes,
                                        const FileCheck& check, const WriteOptions& options) {
  auto file = TRY(told(platform::FileReplacement::begin(target)));
  for (const pdf::SourceBytes& piece : bytes.parts()) {
    // A very large file must not fill the memory on its way.
    constexpr size_t block = 16 << 20;
    for (size_t start = 0; start < piece.size(); start += block) {
      const std::string_view part = piece.view().substr(start, block);
      TRY(told(file.write(part)));
      piece.let_go(part);
    }
  }
  TRY(check_written(file.new_file(), bytes));
  if (check) TRY(check(file.new_file()));

  if (options.replaces) {
    const auto now = FileStamp::of(file.target());
    const auto& seen = options.replaces->stamp;
    if (now.has_value() != seen.has_value() || (now && !now->unchanged_since(*seen)))
      return Err(EngineError(EngineError::Kind::ChangedOutside));
  }
  if (options.backup == KeepBackup::Yes) TRY(told(file.keep_old_file()));
  return told(file.commit());
}

Result<void, EngineError> write_file_atomically(const fs::path& target, std::string_view bytes) {
  return told(platform::replace_file(target, bytes));
}

}  // namespace pdf_editor::save
