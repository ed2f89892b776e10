#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

#include "foundation/result.h"
#include "platform/file_error.h"

// The user's folders, as desktops agree on them. Each is read anew from the environment; none is
// created unless its function says so.

namespace platform {

/// $HOME, else what the system's list of accounts says.
std::filesystem::path home_folder();

std::filesystem::path data_folder();    ///< $XDG_DATA_HOME, ~/.local/share
std::filesystem::path config_folder();  ///< $XDG_CONFIG_HOME, ~/.config
std::filesystem::path cache_folder();   ///< $XDG_CACHE_HOME, ~/.cache

/// For sockets: private to the user, gone after logout. $XDG_RUNTIME_DIR, /run/user/UID; nothing
/// where the system has neither.
std::optional<std::filesystem::path> runtime_folder();

/// Where the user keeps documents, which has another name in each language; else the home folder.
std::filesystem::path documents_folder();

/// Creates `folder` and what is missing above it, for this user alone (0700). Fails when it belongs
/// to somebody else or is a symbolic link.
Result<void, FileError> make_private_folder(const std::filesystem::path& folder);

/// A folder of our own for files that other programs of this user take over:
/// <cache>/<app>/temporary, made when it is missing. The system's /tmp is shared by all users.
Result<std::filesystem::path, FileError> temporary_folder(std::string_view app);

}  // namespace platform
