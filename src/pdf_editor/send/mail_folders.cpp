/*
 * Makes private folders for copies that go to e-mail programs and removes old ones. Each new
 * folder is remembered for this run, so a sweep can spare it however old it is.
 */
#include "pdf_editor/send/mail_folders.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <mutex>
#include <vector>

#include "platform/folders.h"
#include "shell/identity.h"

namespace pdf_editor::send {

namespace fs = std::filesystem;

namespace {

std::mutex mutex;
std::vector<fs::path> own_folders;

}  // namespace

Result<fs::path, platform::FileError> make_mail_folder() {
  const fs::path parent = TRY(platform::temporary_folder(shell::app().app_id));
  // Called before the lock is taken: the sweep locks the same mutex, which cannot be locked twice
  // by one thread.
  sweep_mail_folders(parent, OwnFolders::Spare);
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  const fs::path folder = parent / fmt::format("mail-{:x}", std::chrono::nanoseconds(now).count());
  TRY(platform::make_private_folder(folder));
  std::lock_guard lock(mutex);
  own_folders.push_back(folder);
  return folder;
}

void sweep_mail_folders(const fs::path& parent, OwnFolders own) {
  std::vector<fs::path> spared;
  if (own == OwnFolders::Spare) {
    std::lock_guard lock(mutex);
    // Copied, so that the lock is not held while the disk is read.
    spared = own_folders;
  }
  std::error_code error;
  // Collected first, as deleting while the iterator runs would change the directory under it.
  std::vector<fs::path> old;
  for (fs::directory_iterator it(parent, error), end; !error && it != end; it.increment(error)) {
    std::error_code unknown;
    const auto changed = it->last_write_time(unknown);
    // The type is asked of the entry itself, so a link to a directory is left alone.
    if (!unknown && it->path().filename().string().starts_with("mail-") &&
        it->symlink_status(unknown).type() == fs::file_type::directory &&
        fs::file_time_type::clock::now() - changed > std::chrono::hours(1) &&
        std::ranges::find(spared, it->path()) == spared.end())
      old.push_back(it->path());
  }
  for (const fs::path& folder : old) fs::remove_all(folder, error);
}

void sweep_mail_folders() {
  if (auto parent = platform::temporary_folder(shell::app().app_id))
    sweep_mail_folders(*parent, OwnFolders::Remove);
}

}  // namespace pdf_editor::send
