#pragma once

#include <filesystem>
#include <optional>

#include "foundation/result.h"
#include "platform/file_descriptor.h"
#include "platform/file_error.h"

namespace platform {

/// Keeps other processes, and other locks of this one, out for as long as it lives. It ends with
/// the process, however that ends; programs started from here do not inherit it.
class FileLock {
 public:
  /// Never waits: nothing when somebody else holds the lock. The file is made when it is missing.
  static Result<std::optional<FileLock>, FileError> try_take(const std::filesystem::path& path);

 private:
  explicit FileLock(FileDescriptor file) : file_(std::move(file)) {}
  FileDescriptor file_;
};

}  // namespace platform
