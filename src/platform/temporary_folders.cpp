#include "platform/temporary_folders.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <mutex>
#include <vector>

#include "platform/folders.h"

namespace platform {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view prefixes[] = {"mail-", "scan-"};
/// Copies of documents that a job removes at its end, unless the program ends before.
constexpr std::string_view job_files[] = {"print-", "translate-"};

std::mutex mutex;
std::vector<fs::path> own_folders;

}  // namespace

Result<fs::path, FileError> make_temporary_folder(std::string_view app, FolderUse use) {
  const fs::path parent = TRY(temporary_folder(app));
  sweep_temporary_folders(parent, OwnFolders::Spare);
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  const fs::path folder = parent / fmt::format("{}{:x}", prefixes[static_cast<size_t>(use)],
                                               std::chrono::nanoseconds(now).count());
  TRY(make_private_folder(folder));
  std::lock_guard lock(mutex);
  own_folders.push_back(folder);
  return folder;
}

void sweep_temporary_folders(const fs::path& parent, OwnFolders own) {
  std::vector<fs::path> spared;
  if (own == OwnFolders::Spare) {
    std::lock_guard lock(mutex);
    spared = own_folders;
  }
  std::error_code error;
  std::vector<fs::path> old;
  for (fs::directory_iterator it(parent, error), end; !error && it != end; it.increment(error)) {
    std::error_code unknown;
    const auto changed = it->last_write_time(unknown);
    if (unknown) continue;
    const auto age = fs::file_time_type::clock::now() - changed;
    const auto type = it->symlink_status(unknown).type();
    const std::string name = it->path().filename().string();
    const auto begins_with = [&](const auto& beginnings) {
      return std::ranges::any_of(beginnings, [&](auto it) { return name.starts_with(it); });
    };
    const bool is_old_folder = type == fs::file_type::directory && begins_with(prefixes) &&
                               age > std::chrono::hours(1) &&
                               std::ranges::find(spared, it->path()) == spared.end();
    const bool is_left_file =
        type == fs::file_type::regular && begins_with(job_files) && age > std::chrono::hours(24);
    if (is_old_folder || is_left_file) old.push_back(it->path());
  }
  for (const fs::path& path : old) fs::remove_all(path, error);
}

void sweep_temporary_folders(std::string_view app) {
  if (auto parent = temporary_folder(app)) sweep_temporary_folders(*parent, OwnFolders::Remove);
}

}  // namespace platform
