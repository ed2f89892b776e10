#include "pdf_engine/engine/saving/write_checked.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "platform/file_replacement.h"

namespace pdf_editor::save {

using namespace engine;
namespace fs = std::filesystem;

namespace {

EngineError error_of(const platform::FileError& failure) {
  if (failure.code == EACCES && failure.action == "replacing") return EngineError::Kind::ReadOnly;
  if (failure.code == EISDIR) return EngineError::write_failed("the target is a folder");
  return EngineError::write_failed(std::strerror(failure.code));
}

template <class T>
Result<T, EngineError> told(Result<T, platform::FileError> result) {
  if (!result) return Err(error_of(result.error()));
  if constexpr (!std::is_void_v<T>)
    return std::move(*result);
  else
    return {};
}

fs::path backup_of(const fs::path& target) {
  return target.parent_path() / (target.stem().string() + ".bak.pdf");
}

/// What is on the disk is what was meant to get there.
Result<void, EngineError> check_written(const fs::path& path, const pdf::ByteChain& bytes) {
  const auto differs = [] { return Err(EngineError(EngineError::Kind::WrittenFileDiffers)); };
  platform::FileDescriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (!file) return Err(EngineError::write_failed(std::strerror(errno)));
  std::vector<char> block(1 << 20);
  for (std::string_view piece : bytes.pieces()) {
    while (!piece.empty()) {
      const ssize_t got = ::read(file.get(), block.data(), std::min(block.size(), piece.size()));
      if (got < 0 && errno == EINTR) continue;
      if (got < 0) return Err(EngineError::write_failed(std::strerror(errno)));
      const auto size = static_cast<size_t>(got);
      if (size == 0 || piece.substr(0, size) != std::string_view(block.data(), size))
        return differs();
      piece.remove_prefix(size);
    }
  }
  return {};
}

}  // namespace

Result<void, EngineError> write_checked(const fs::path& target, const pdf::ByteChain& bytes,
                                        const FileCheck& check, KeepBackup backup) {
  auto file = TRY(told(platform::FileReplacement::begin(target)));
  for (std::string_view piece : bytes.pieces()) TRY(told(file.write(piece)));
  TRY(check_written(file.new_file(), bytes));
  TRY(check(file.new_file()));

  if (backup == KeepBackup::Yes && fs::exists(file.target())) {
    auto old = pdf::SourceBytes::read_file(file.target());
    if (!old) return Err(EngineError::write_failed(old.error()));
    TRY(write_file_atomically(backup_of(file.target()), *old));
  }
  return told(file.commit());
}

Result<void, EngineError> write_file_atomically(const fs::path& target, std::string_view bytes) {
  return told(platform::replace_file(target, bytes));
}

}  // namespace pdf_editor::save
