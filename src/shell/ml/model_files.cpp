/*
 * Finds, checks and deletes the files of models on disk. model_files() sends the model, then the
 * one it needs, through check() and verify(), which reads a file's content only if this run has
 * not yet verified that path with that digest. A damaged model is deleted and its id kept until
 * take_damage() asks for it. What the run knows is shared in known(); its mutex is held for
 * look-ups and changes, not while content is read.
 */
#include "shell/ml/model_files.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <mutex>
#include <set>

#include "foundation/log.h"
#include "platform/file_descriptor.h"
#include "platform/system_text.h"
#include "shell/folders.h"

namespace shell::ml {

using Kind = Error::Kind;

namespace {

/// What this run knows about files, so that gigabytes are read through only once.
struct Known {
  std::mutex mutex;
  // The digest belongs to the key, so a path verified against one digest does not count for
  // another.
  std::set<std::pair<Path, FileDigest>> verified;
  std::set<std::string, std::less<>> damaged;
};
Known& known() {
  static Known known;
  return known;
}

Result<bool, Error> is_right(const Path& path, const ModelFile& wanted, const JobControl& job) {
  const platform::FileDescriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (!file) return Err(Error{Kind::Io, platform::system_text(errno)});
  ContentCheck content(wanted);
  TRY(content.add_rest(file.get(), job));
  return content.is_right();
}

Result<std::vector<Path>, Error> verify(const Path& models, const Model& model,
                                        const JobControl& job) {
  std::vector<Path> paths;
  for (const ModelFile& file : model.files_for_this_computer()) {
    Path path = installed_path(models, model, file);
    if (!is_present(models, model, file)) return Err(Error{Kind::NotInstalled, model.id});
    // The lock is let go before the file is read, which can take long. Two threads may then both
    // read the same file; entering it twice changes nothing.
    bool is_known;
    {
      std::lock_guard lock(known().mutex);
      is_known = known().verified.contains({path, file.digest});
    }
    if (!is_known) {
      if (!TRY(is_right(path, file, job))) return Err(Error{Kind::Damaged, file.name});
      remember_verified(path, file.digest);
    }
    paths.push_back(std::move(path));
  }
  // With no file for this computer the loop above has nothing to refuse, so this case needs its
  // own error.
  if (paths.empty()) return Err(Error{Kind::NotForThisComputer, model.id});
  return paths;
}

/// Damaged models go away, so that the next use offers a fresh download.
Result<std::vector<Path>, Error> check(const Path& models, const Model& model,
                                       const JobControl& job) {
  auto files = verify(models, model, job);
  if (files || files.error() != Kind::Damaged) return files;
  log_warn("shell::ml", "{}: {}; removed", model.id, files.error().message());
  (void)remove_model(models, model);
  // Locked only after remove_model(), which takes the same mutex; a thread that locks it twice
  // would hang or worse.
  std::lock_guard lock(known().mutex);
  known().damaged.insert(model.id);
  return files;
}

}  // namespace

Path installed_path(const Path& models, const Model& model, const ModelFile& file) {
  return models / model.name / model.version / file.name;
}

bool is_present(const Path& models, const Model& model, const ModelFile& file) {
  std::error_code error;
  const auto path = installed_path(models, model, file);
  // Errors go into `error` instead of being thrown, and a file that vanishes between the two calls
  // counts as missing.
  return std::filesystem::is_regular_file(path, error) &&
         std::filesystem::file_size(path, error) == file.size && !error;
}

bool is_downloaded(std::string_view id) {
  const Manifest& list = manifest();
  const Model* model = list.find(id);
  if (!model || !list.is_for_this_computer(*model)) return false;
  const Path models = models_dir();
  for (const Model* it : list.with_needed(*model))
    for (const ModelFile& file : it->files_for_this_computer())
      if (!is_present(models, *it, file)) return false;
  return true;
}

Result<InstalledModel, Error> model_files(std::string_view id, const JobControl& job) {
  const Model* model = manifest().find(id);
  if (!model) return Err(Error{Kind::NotInstalled, std::string(id)});
  const Path models = models_dir();
  InstalledModel installed{TRY(check(models, *model, job)), {}};
  // find() is not tested for null because load() refuses a list in which a needed model is
  // missing.
  if (model->needs) installed.needed = TRY(check(models, *manifest().find(*model->needs), job));
  return installed;
}

ContentCheck::ContentCheck(const ModelFile& wanted) : wanted_(wanted.digest) {
  if (wanted_.kind != FileDigest::Kind::GitBlob) return;
  digest_.emplace<foundation::Sha1Stream>();
  // Git hashes a header before the content: for 12 bytes it is "blob 12" and a zero byte. It must
  // go in first, hence here, with the size that the manifest gives.
  add("blob " + std::to_string(wanted.size) + '\0');
}

void ContentCheck::add(std::string_view bytes) {
  std::visit([&](auto& it) { it.add(bytes); }, digest_);
}

bool ContentCheck::is_right() {
  return std::visit([](auto& it) { return foundation::to_hex(it.finish()); }, digest_) ==
         wanted_.text;
}

Result<uint64_t, Error> ContentCheck::add_rest(int file, const JobControl& job) {
  uint64_t size = 0;
  std::vector<char> block(1 << 20);
  while (true) {
    // Asked before each block of up to 1 MiB, so a cancelled job stops after one more read at
    // most. An interrupted read comes by here too.
    if (job.is_cancelled()) return Err(Error{Kind::Cancelled});
    const ssize_t count = ::read(file, block.data(), block.size());
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return Err(Error{Kind::Io, platform::system_text(errno)});
    if (count == 0) return size;
    add({block.data(), static_cast<size_t>(count)});
    size += static_cast<uint64_t>(count);
  }
}

void remember_verified(const Path& file, const FileDigest& digest) {
  std::lock_guard lock(known().mutex);
  known().verified.emplace(file, digest);
}

Result<void, Error> remove_model(const Path& models, const Model& model) {
  const Path folder = models / model.name;
  std::error_code error;
  std::filesystem::remove_all(folder, error);
  if (error) return Err(Error{Kind::Io, platform::system_text(error.value())});
  std::lock_guard lock(known().mutex);
  std::erase_if(known().verified,
                [&](const auto& it) { return it.first.parent_path().parent_path() == folder; });
  return {};
}

bool take_damage(std::string_view id) {
  std::lock_guard lock(known().mutex);
  const auto found = known().damaged.find(id);
  if (found == known().damaged.end()) return false;
  // Asking clears the mark: after one removal the first call answers true and the next false.
  known().damaged.erase(found);
  return true;
}

}  // namespace shell::ml
