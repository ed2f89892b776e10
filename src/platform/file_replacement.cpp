#include "platform/file_replacement.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>

#include "foundation/log.h"
#include "foundation/random.h"

namespace platform {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view access_list = "system.posix_acl_access";

Result<fs::path, FileError> follow_links(fs::path path) {
  for (int links = 0; links < 40; ++links) {
    std::error_code error;
    fs::path next = fs::read_symlink(path, error);
    if (error) return path;  // not a link, or nothing there yet
    path = next.is_absolute() ? next : path.parent_path() / next;
  }
  return Err(FileError{"following the links of", path, ELOOP});
}

fs::path folder_of(const fs::path& file) {
  return file.has_parent_path() ? file.parent_path() : fs::path(".");
}

/// What the user, or the desktop in their name, attached to the file. Losing some of it is no
/// reason to lose the new content.
void copy_extended_attributes(int from, int to, bool with_access_list, const fs::path& path) {
  ssize_t size = ::flistxattr(from, nullptr, 0);
  if (size <= 0) return;
  std::string names(size, '\0');
  size = ::flistxattr(from, names.data(), names.size());
  if (size <= 0) return;
  names.resize(size);
  for (size_t at = 0; at < names.size();) {
    std::string name = names.c_str() + at;
    at += name.size() + 1;
    if (!name.starts_with("user.") && !(name == access_list && with_access_list)) continue;
    ssize_t length = ::fgetxattr(from, name.c_str(), nullptr, 0);
    std::string value(std::max<ssize_t>(length, 0), '\0');
    if (length < 0 || ::fgetxattr(from, name.c_str(), value.data(), value.size()) != length ||
        ::fsetxattr(to, name.c_str(), value.data(), value.size(), 0) != 0)
      log_warn("platform::files", "{} loses its attribute {}", path.native(), name);
  }
}

}  // namespace

Result<FileReplacement, FileError> FileReplacement::begin(const fs::path& target) {
  FileReplacement result;
  result.target_ = TRY(follow_links(target));
  struct stat old;
  if (::stat(result.target_.c_str(), &old) == 0) {
    if (S_ISDIR(old.st_mode)) return Err(FileError{"replacing", target, EISDIR});
    if (!S_ISREG(old.st_mode)) return Err(FileError{"replacing", target, EINVAL});
    // Root may write everything, but a file without any right to write is meant to stay.
    bool read_only = !(old.st_mode & 0222);
    if (read_only || ::euidaccess(result.target_.c_str(), W_OK) != 0)
      return Err(FileError{"replacing", target, read_only ? EACCES : errno});
    result.has_old_ = true;
    result.old_ = FileDescriptor(::open(result.target_.c_str(), O_RDONLY | O_CLOEXEC));
  } else if (errno != ENOENT) {
    return Err(FileError{"looking at", target, errno});
  }

  // Until it gets the old file's rights, nobody else may read what replaces it.
  mode_t mode = result.has_old_ ? 0600 : 0666;
  fs::path folder = folder_of(result.target_);
  do {
    result.new_file_ = folder / fmt::format(".{:06x}.tmp", foundation::random_u64() & 0xffffff);
    result.file_ = FileDescriptor(
        ::open(result.new_file_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
  } while (!result.file_ && errno == EEXIST);
  if (!result.file_) {
    result.new_file_.clear();
    return Err(FileError{"creating a file in", folder, errno});
  }
  return result;
}

FileReplacement::FileReplacement(FileReplacement&& other) noexcept
    : target_(std::move(other.target_)),
      new_file_(std::exchange(other.new_file_, {})),
      file_(std::move(other.file_)),
      old_(std::move(other.old_)),
      has_old_(other.has_old_) {}

FileReplacement::~FileReplacement() {
  if (!new_file_.empty()) ::unlink(new_file_.c_str());
}

Result<void, FileError> FileReplacement::write(std::string_view bytes) {
  while (!bytes.empty()) {
    ssize_t written = ::write(file_.get(), bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) return Err(FileError{"writing", target_, errno});
    bytes.remove_prefix(written);
  }
  return {};
}

Result<void, FileError> FileReplacement::copy_attributes() {
  struct stat old, now;
  if (::stat(target_.c_str(), &old) != 0 || ::fstat(file_.get(), &now) != 0) {
    // The old file went away meanwhile: the new one is as private as it was made.
    return {};
  }
  mode_t mode = old.st_mode & 07777;
  bool same_group = old.st_gid == now.st_gid || ::fchown(file_.get(), -1, old.st_gid) == 0;
  // Another group must not get what the old group was allowed.
  if (!same_group) mode = (mode & ~070) | (mode & 070 & ((mode & 07) << 3));
  if (old.st_uid != now.st_uid && ::fchown(file_.get(), old.st_uid, -1) != 0)
    mode &= 0777;  // nor may a program of ours run as somebody else's did
  if (::fchmod(file_.get(), mode) != 0)
    return Err(FileError{"setting the rights of", target_, errno});
  if (old_) copy_extended_attributes(old_.get(), file_.get(), same_group, target_);
  return {};
}

Result<void, FileError> FileReplacement::commit() {
  if (has_old_) TRY(copy_attributes());
  if (::fsync(file_.get()) != 0) return Err(FileError{"writing to disk", target_, errno});
  if (!file_.close()) return Err(FileError{"closing", target_, errno});
  if (::rename(new_file_.c_str(), target_.c_str()) != 0)
    return Err(FileError{"replacing", target_, errno});
  new_file_.clear();

  // The new file is in place. If this fails, a power cut may bring back the old one, whole.
  fs::path folder = folder_of(target_);
  FileDescriptor entries(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if ((!entries || ::fsync(entries.get()) != 0) && errno != EINVAL)
    log_warn("platform::files", "{}", FileError{"writing to disk", folder, errno}.message());
  return {};
}

Result<void, FileError> replace_file(const fs::path& target, std::string_view bytes) {
  auto file = TRY(FileReplacement::begin(target));
  TRY(file.write(bytes));
  return file.commit();
}

}  // namespace platform
