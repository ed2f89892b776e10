#include "pdf_editor/workspace/recent_files.h"

#include <algorithm>

#include "framework/app.h"
#include "framework/global.h"
#include "pdf_editor/preferences/preferences.h"
#include "pdf_editor/previews/stored_pictures.h"
#include "shell/startup.h"

namespace pdf_editor::workspace {

namespace fs = std::filesystem;

namespace {

size_t limit() {
  return preferences::current().recent_limit;
}

/// Those that have left their folder. A folder that is not there may be on a drive that comes back.
std::vector<fs::path> missing(const std::vector<fs::path>& files) {
  std::vector<fs::path> gone;
  std::error_code error;
  for (const fs::path& file : files)
    if (fs::status(file, error).type() == fs::file_type::not_found &&
        fs::is_directory(file.parent_path(), error))
      gone.push_back(file);
  return gone;
}

}  // namespace

RecentFiles::RecentFiles(std::vector<fs::path> files) : files_(std::move(files)) {
  keep(framework::observe_global<shell::preferences::PreferencesStore>(
      listener([this] { apply_limit(); })));
  apply_limit();
  spawn(check(files_)).detach();
}

void RecentFiles::add(const fs::path& file) {
  if (limit() == 0) return;
  framework::app().platform().add_recent_document(file);
  framework::app().background([file] { previews::forget_old_picture(file); }).detach();
  std::vector<fs::path> files = files_;
  std::erase(files, file);
  files.insert(files.begin(), file);
  files.resize(std::min(files.size(), limit()));
  replace(std::move(files));
}

void RecentFiles::remove(const fs::path& file) {
  std::vector<fs::path> files = files_;
  std::erase(files, file);
  replace(std::move(files));
}

void RecentFiles::replace(std::vector<fs::path> files) {
  if (files == files_) return;
  files_ = files;
  shell::startup::save_recent_files(files_);
  framework::app().background([files] { previews::keep_pictures_of(files); }).detach();
  notify();
}

void RecentFiles::apply_limit() {
  if (files_.size() <= limit()) return;
  replace({files_.begin(), files_.begin() + static_cast<ptrdiff_t>(limit())});
}

Task<void> RecentFiles::check(std::vector<fs::path> files) {
  // A file on a slow or sleeping disk must not hold up the window.
  auto gone = co_await framework::app().background([files] { return missing(files); });
  for (const fs::path& file : gone) remove(file);
}

}  // namespace pdf_editor::workspace
