#include "platform/file_replacement.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>

#include "foundation/log.h"
#include "foundation/random.h"
#include "foundation/utf8.h"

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

constexpr std::string_view hidden_ending = ".tmp";

/// How the hidden files begin that replace this one.
std::string hidden_prefix(const fs::path& target) {
  uint32_t hash = 2166136261;
  const std::string name = target.filename();
  for (unsigned char byte : name) hash = (hash ^ byte) * 16777619;
  return fmt::format(".{:08x}-", hash);
}

/// Whoever writes one holds a lock on it, which ends with the program.
void remove_leftovers(const fs::path& folder, const std::string& prefix) {
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error)) {
    const std::string name = entry->path().filename();
    if (!name.starts_with(prefix) || !name.ends_with(hidden_ending)) continue;
    FileDescriptor file(::open(entry->path().c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC));
    struct stat facts;
    if (file && ::fstat(file.get(), &facts) == 0 && facts.st_uid == ::geteuid() &&
        S_ISREG(facts.st_mode) && ::flock(file.get(), LOCK_EX | LOCK_NB) == 0)
      ::unlink(entry->path().c_str());
  }
}

/// "a.bak.pdf", "a.bak 2.pdf"; a long name is cut where a character ends.
fs::path backup_name(const fs::path& file, int number) {
  constexpr size_t longest = 255;
  const std::string mark = number == 1 ? ".bak" : fmt::format(".bak {}", number);
  std::string stem = file.stem(), ending = file.extension();
  const size_t room = longest - std::min(longest, mark.size() + ending.size());
  stem.resize(foundation::character_start(stem, room));
  return folder_of(file) / (stem + mark + ending);
}

bool copy_content(int from, int to) {
  for (off_t at = 0;;) {
    const ssize_t count = ::sendfile(to, from, &at, 1 << 30);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return count == 0;
  }
}

/// A write beyond what the user may write shall fail, not end the program.
class WithoutFileSizeSignal {
 public:
  WithoutFileSizeSignal() {
    ::sigemptyset(&signal_);
    ::sigaddset(&signal_, SIGXFSZ);
    ::pthread_sigmask(SIG_BLOCK, &signal_, &before_);
  }
  ~WithoutFileSizeSignal() {
    const timespec at_once{};
    while (::sigtimedwait(&signal_, nullptr, &at_once) > 0) {
    }
    ::pthread_sigmask(SIG_SETMASK, &before_, nullptr);
  }

 private:
  sigset_t signal_, before_;
};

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
  const std::string prefix = hidden_prefix(result.target_);
  remove_leftovers(folder, prefix);
  do {
    result.new_file_ = folder / fmt::format("{}{:06x}{}", prefix,
                                            foundation::random_u64() & 0xffffff, hidden_ending);
    result.file_ = FileDescriptor(
        ::open(result.new_file_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
  } while (!result.file_ && errno == EEXIST);
  if (!result.file_) {
    result.new_file_.clear();
    return Err(FileError{"creating a file in", folder, errno});
  }
  ::flock(result.file_.get(), LOCK_EX | LOCK_NB);
  return result;
}

FileReplacement::FileReplacement(FileReplacement&& other) noexcept
    : target_(std::move(other.target_)),
      new_file_(std::exchange(other.new_file_, {})),
      backup_(std::exchange(other.backup_, {})),
      file_(std::move(other.file_)),
      old_(std::move(other.old_)),
      has_old_(other.has_old_) {}

FileReplacement::~FileReplacement() {
  if (!new_file_.empty()) ::unlink(new_file_.c_str());
  if (!backup_.empty()) ::unlink(backup_.c_str());
}

Result<void, FileError> FileReplacement::write(std::string_view bytes) {
  const WithoutFileSizeSignal blocked;
  if (const int error = write_all(file_.get(), bytes))
    return Err(FileError{"writing", target_, error});
  return {};
}

Result<void, FileError> FileReplacement::copy_attributes(int file) {
  struct stat old, now;
  if (::stat(target_.c_str(), &old) != 0 || ::fstat(file, &now) != 0) {
    // The old file went away meanwhile: the new one is as private as it was made.
    return {};
  }
  mode_t mode = old.st_mode & 07777;
  bool same_group = old.st_gid == now.st_gid || ::fchown(file, -1, old.st_gid) == 0;
  // Another group must not get what the old group was allowed.
  if (!same_group) mode = (mode & ~070) | (mode & 070 & ((mode & 07) << 3));
  if (old.st_uid != now.st_uid && ::fchown(file, old.st_uid, -1) != 0)
    mode &= 0777;  // nor may a program of ours run as somebody else's did
  if (::fchmod(file, mode) != 0) return Err(FileError{"setting the rights of", target_, errno});
  if (old_) copy_extended_attributes(old_.get(), file, same_group, target_);
  return {};
}

Result<void, FileError> FileReplacement::keep_old_file() {
  if (!has_old_) return {};
  constexpr int most_backups = 1000;
  for (int number = 1; number <= most_backups; ++number) {
    const fs::path name = backup_name(target_, number);
    // One more name for the old file: it keeps everything, and costs nothing.
    if (::link(target_.c_str(), name.c_str()) == 0) {
      backup_ = name;
      return {};
    }
    if (errno == EEXIST) continue;
    // Not every file system has that. Nobody else may read the copy before it has its rights.
    FileDescriptor copy(
        ::open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600));
    if (!copy && errno == EEXIST) continue;
    if (!copy || !old_) return Err(FileError{"creating", name, errno});
    backup_ = name;
    const WithoutFileSizeSignal blocked;
    if (!copy_content(old_.get(), copy.get())) return Err(FileError{"writing", name, errno});
    TRY(copy_attributes(copy.get()));
    if (::fsync(copy.get()) != 0 || !copy.close()) return Err(FileError{"writing", name, errno});
    return {};
  }
  return Err(FileError{"finding a free name for", target_, EEXIST});
}

Result<void, FileError> FileReplacement::commit() {
  if (has_old_) TRY(copy_attributes(file_.get()));
  if (::fsync(file_.get()) != 0) return Err(FileError{"writing to disk", target_, errno});
  if (!file_.close()) return Err(FileError{"closing", target_, errno});
  if (::rename(new_file_.c_str(), target_.c_str()) != 0)
    return Err(FileError{"replacing", target_, errno});
  new_file_.clear();
  backup_.clear();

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
