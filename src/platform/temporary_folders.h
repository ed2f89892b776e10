#pragma once

#include <filesystem>
#include <string_view>

#include "foundation/result.h"
#include "platform/file_error.h"

// Private folders for files on their way: to an e-mail program, from a scanner. Nobody tells when
// such a file has been read, so they stay for an hour.

namespace platform {

enum class FolderUse : uint8_t { Mail, Scan };

/// A new, empty one below that of `app`. Old ones go.
Result<std::filesystem::path, FileError> make_temporary_folder(std::string_view app, FolderUse use);

/// Removes the folders older than an hour below `parent`; unless this run of the program made them,
/// if they are to be spared. Copies that a crash left of documents to print or translate go after a
/// day.
enum class OwnFolders : bool { Remove, Spare };
void sweep_temporary_folders(const std::filesystem::path& parent, OwnFolders own);
/// The same where `make_temporary_folder` makes them, for the program's start.
void sweep_temporary_folders(std::string_view app);

}  // namespace platform
