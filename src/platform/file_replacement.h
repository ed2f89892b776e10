#pragma once

#include <filesystem>
#include <string_view>

#include "foundation/result.h"
#include "platform/file_descriptor.h"
#include "platform/file_error.h"

namespace platform {

/// Writes a file so that its name stands for the whole old content or the whole new one, whatever
/// fails in between, a power cut included. The new content grows in a hidden file beside it:
///
///   auto file = TRY(FileReplacement::begin(path));
///   TRY(file.write(bytes));
///   TRY(file.commit());
///
/// Mode, extended attributes and, where the system allows it, owner of the old file are kept; a
/// symbolic link stays and its target is replaced. Dropped before `commit`, nothing has happened.
/// What a killed program left lying about is removed when the same file is replaced again.
class FileReplacement {
 public:
  /// Fails with EACCES when the old file is read-only, and with EISDIR when it is a folder.
  static Result<FileReplacement, FileError> begin(const std::filesystem::path& target);
  FileReplacement(FileReplacement&& other) noexcept;
  FileReplacement& operator=(FileReplacement&&) = delete;
  ~FileReplacement();

  /// The hidden file, for writers that want a path. It exists, empty: open it, do not replace it.
  const std::filesystem::path& new_file() const { return new_file_; }
  /// The file that is replaced: `target` with its symbolic links followed.
  const std::filesystem::path& target() const { return target_; }

  Result<void, FileError> write(std::string_view bytes);
  /// The old file, with all that belongs to it, stays beside the new one: "a.pdf" as "a.bak.pdf",
  /// or "a.bak 2.pdf" where that is taken. To be called right before `commit`, which it goes back
  /// with when that fails.
  Result<void, FileError> keep_old_file();
  Result<void, FileError> commit();

 private:
  FileReplacement() = default;
  Result<void, FileError> copy_attributes(int file);

  std::filesystem::path target_;
  std::filesystem::path new_file_;  ///< empty once it is gone
  std::filesystem::path backup_;    ///< empty once it is there to stay
  FileDescriptor file_;
  FileDescriptor old_;  ///< open when there was a file and it may be read
  bool has_old_ = false;
};

/// All three steps at once.
Result<void, FileError> replace_file(const std::filesystem::path& target, std::string_view bytes);

}  // namespace platform
