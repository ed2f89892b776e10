#pragma once

#include <filesystem>

#include "foundation/result.h"
#include "platform/file_error.h"

// Copies for e-mail programs, each in a private folder of its own. Nobody tells when such a program
// has read its copy, so they stay for an hour.

namespace pdf_editor::send {

Result<std::filesystem::path, platform::FileError> make_mail_folder();

/// Removes the folders older than an hour below `parent`; unless this run of the program made them,
/// if they are to be spared.
enum class OwnFolders : bool { Remove, Spare };
void sweep_mail_folders(const std::filesystem::path& parent, OwnFolders own);
/// The same where `make_mail_folder` makes them, for the program's start.
void sweep_mail_folders();

}  // namespace pdf_editor::send
