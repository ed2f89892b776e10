#include "platform/folders.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

namespace platform {

namespace fs = std::filesystem;

namespace {

/// The folder, or the first above it that exists, belongs to another user.
bool is_foreign(fs::path folder) {
  struct stat status;
  while (::stat(folder.c_str(), &status) != 0 && folder != folder.parent_path())
    folder = folder.parent_path();
  return status.st_uid != 0;
}

/// Relative paths are to be ignored, as if the variable were not set. So are folders of others when
/// the system's administrator starts the program in a user's session: links that lie there could
/// lead anywhere.
std::optional<fs::path> from_environment(const char* name) {
  const char* value = std::getenv(name);
  if (!value || value[0] != '/' || (::geteuid() == 0 && is_foreign(value))) return std::nullopt;
  return fs::path(value);
}

}  // namespace

fs::path home_folder() {
  if (auto home = from_environment("HOME")) return *home;
  std::vector<char> buffer(16384);
  passwd entry, *found = nullptr;
  if (::getpwuid_r(::getuid(), &entry, buffer.data(), buffer.size(), &found) == 0 && found &&
      found->pw_dir[0] == '/')
    return found->pw_dir;
  return "/";
}

fs::path data_folder() {
  return from_environment("XDG_DATA_HOME").value_or(home_folder() / ".local/share");
}

fs::path config_folder() {
  return from_environment("XDG_CONFIG_HOME").value_or(home_folder() / ".config");
}

fs::path cache_folder() {
  return from_environment("XDG_CACHE_HOME").value_or(home_folder() / ".cache");
}

std::optional<fs::path> runtime_folder() {
  if (auto folder = from_environment("XDG_RUNTIME_DIR")) return folder;
  fs::path folder = "/run/user/" + std::to_string(::getuid());
  struct stat status;
  if (::stat(folder.c_str(), &status) != 0 || status.st_uid != ::getuid()) return std::nullopt;
  return folder;
}

fs::path documents_folder() {
  // Lines of user-dirs.dirs: XDG_DOCUMENTS_DIR="$HOME/Dokumente". The last one counts.
  constexpr std::string_view name = "XDG_DOCUMENTS_DIR=\"", home = "$HOME";
  fs::path folder;
  std::ifstream file(config_folder() / "user-dirs.dirs");
  for (std::string line; std::getline(file, line);) {
    line.erase(0, line.find_first_not_of(" \t"));
    if (!line.starts_with(name)) continue;
    std::string value;
    for (size_t i = name.size(); i < line.size() && line[i] != '"'; ++i) {
      if (line[i] == '\\' && i + 1 < line.size()) ++i;
      value += line[i];
    }
    if (value.starts_with(home)) value.replace(0, home.size(), home_folder().native());
    if (value.starts_with('/')) folder = value;
  }
  std::error_code error;
  return fs::is_directory(folder, error) ? folder : home_folder();
}

Result<void, FileError> make_private_folder(const fs::path& folder) {
  if (::mkdir(folder.c_str(), 0700) == 0) return {};
  if (errno == ENOENT && folder.has_parent_path() && folder.parent_path() != folder) {
    TRY(make_private_folder(folder.parent_path()));
    if (::mkdir(folder.c_str(), 0700) == 0) return {};
  }
  if (errno != EEXIST) return Err(FileError{"creating the folder", folder, errno});
  struct stat status;
  if (::lstat(folder.c_str(), &status) != 0) return Err(FileError{"looking at", folder, errno});
  if (!S_ISDIR(status.st_mode)) return Err(FileError{"creating the folder", folder, ENOTDIR});
  if (status.st_uid != ::geteuid()) return Err(FileError{"using the folder", folder, EPERM});
  if ((status.st_mode & 0777) != 0700 && ::chmod(folder.c_str(), 0700) != 0)
    return Err(FileError{"setting the rights of", folder, errno});
  return {};
}

Result<fs::path, FileError> temporary_folder(std::string_view app) {
  fs::path folder = cache_folder() / app / "temporary";
  TRY(make_private_folder(folder));
  return folder;
}

}  // namespace platform
