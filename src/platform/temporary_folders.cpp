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
    const std::string name = it->path().filename().string();
    if (!unknown && std::ranges::any_of(prefixes, [&](auto it) { return name.starts_with(it); }) &&
        it->symlink_status(unknown).type() == fs::file_type::directory &&
        fs::file_time_type::clock::now() - changed > std::chrono::hours(1) &&
        std::ranges::find(spared, it->path()) == spared.end())
      old.push_back(it->path());
  }
  for (const fs::path& folder : old) fs::remove_all(folder, error);
}

void sweep_temporary_folders(std::string_view app) {
  if (auto parent = temporary_folder(app)) sweep_temporary_folders(*parent, OwnFolders::Remove);
}

}  // namespace platform
