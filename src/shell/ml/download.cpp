/*
 * Fetches the missing files of a model and of what it needs, and moves each into place once size
 * and digest match. A file passes through download_file: lock a partial file, take over what an
 * earlier attempt left, check the disk's room, fetch the rest, verify, install. Each step returns
 * an Error that ends the whole download. A damaged partial file is deleted, while one from a
 * broken or cancelled transfer stays for the next attempt.
 */
#include "shell/ml/download.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "platform/file_descriptor.h"
#include "platform/file_lock.h"
#include "platform/http.h"
#include "platform/system_text.h"

namespace shell::ml {

namespace fs = std::filesystem;
using Kind = Error::Kind;
using platform::FileDescriptor;
using platform::FileLock;
using platform::HttpError;

namespace {

Error file_problem(int code) {
  return {Kind::Io, platform::system_text(code)};
}

// Saving and clearing up both rely on this beginning. The version keeps the rest of another
// version from being continued, and the last dash keeps "m-1-" from matching files of "m-10-".
std::string partial_prefix(const Model& model) {
  return fmt::format("{}-{}-", model.name, model.version);
}

/// A file on its way. It is kept when the way breaks off, and locked as long as somebody writes it:
/// a second program that wants the same file writes one of its own.
struct PartialFile {
  Path path;
  // Held as long as this object lives, which install() stretches until after the rename.
  FileLock lock;
  FileDescriptor file;
  ContentCheck content;
  // Bytes in the file so far; size, content and file have to move forward together.
  uint64_t size = 0;

  static Result<PartialFile, Error> open(const Path& models, const Model& model,
                                         const ModelFile& wanted) {
    const std::string name = partial_prefix(model) + wanted.name;
    // The common name comes first, because a later attempt can find it again. If another program
    // holds it, the process id makes a second name, as in "m-1-data.42.part".
    for (const std::string& ending : {std::string(".part"), fmt::format(".{}.part", ::getpid())}) {
      Path path = partial_folder(models) / (name + ending);
      auto lock = FileLock::try_take(path);
      // Two answers: an error means that locking failed, an empty value that somebody else holds
      // the lock.
      if (!lock) return Err(file_problem(lock.error().code));
      if (!*lock) continue;
      // Without O_CREAT, the file has to exist once its lock is taken. O_NOFOLLOW refuses a
      // symbolic link at this path.
      FileDescriptor file(::open(path.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW));
      if (!file) return Err(file_problem(errno));
      return PartialFile{std::move(path), std::move(**lock), std::move(file), ContentCheck(wanted)};
    }
    return Err(file_problem(EBUSY));
  }

  /// Reads what an earlier attempt left.
  Result<void, Error> take_over(const ModelFile& wanted, const JobControl& job) {
    // The old bytes must pass through the digest as well, since it is judged over the whole file.
    size = TRY(content.add_rest(file.get(), job));
    // A rest of exactly the wanted size is kept, as it may lack nothing but the check. A longer
    // one cannot be right and is started anew.
    if (size <= wanted.size) return {};
    // ftruncate leaves the file position alone; without the lseek the next write would leave a
    // hole of zeros in front.
    if (::ftruncate(file.get(), 0) != 0 || ::lseek(file.get(), 0, SEEK_SET) != 0)
      return Err(file_problem(errno));
    size = 0;
    content = ContentCheck(wanted);
    return {};
  }

  // Returns 0 or an errno value. Size and digest run ahead of the file when writing fails, so the
  // object must not be used further then.
  int write(std::string_view bytes) {
    content.add(bytes);
    size += bytes.size();
    return platform::write_all(file.get(), bytes);
  }
};

/// Before gigabytes come in for nothing.
Result<void, Error> check_room(const Path& folder, uint64_t needed) {
  std::error_code error;
  const fs::space_info space = fs::space(folder, error);
  // If the free room cannot be found out, the download goes on, and a full disk shows up when
  // writing.
  if (!error && space.available < needed) return Err(file_problem(ENOSPC));
  return {};
}

/// Whoever serves it: the digest decides.
std::string address_of(const Model& model, const ModelFile& file, const DownloadPlace& place) {
  return file.upstream
             ? *file.upstream
             : fmt::format("{}/{}/{}/{}", place.base_url, model.name, model.version, file.name);
}

Result<void, Error> fetch_rest(PartialFile& part, const std::string& address, const ModelFile& file,
                               const DownloadPlace& place, const JobControl& job) {
  int write_error = 0;
  platform::HttpRequest request{.address = address,
                                .user_agent = place.user_agent,
                                .allow_plain_http = place.allow_plain_http,
                                .most_bytes = file.size + 1,
                                .first_byte = part.size};
  request.on_data = [&](std::string_view bytes) {
    write_error = part.write(bytes);
    return write_error == 0 && part.size <= file.size;
  };
  const auto reply = platform::fetch(request, job);
  // A failed write or too many bytes are known only here, so they are looked at before the reply's
  // own error.
  if (write_error) return Err(file_problem(write_error));
  if (part.size > file.size) return Err(Error{Kind::Damaged, file.name});
  if (!reply) {
    switch (reply.error().kind) {
      case HttpError::Kind::Cancelled:
        return Err(Error{Kind::Cancelled});
      case HttpError::Kind::TooLong:
        return Err(Error{Kind::Damaged, file.name});
      case HttpError::Kind::AddressNotAllowed:
        return Err(Error{Kind::Download, "it is not offered over HTTPS"});
      case HttpError::Kind::Network:
        return Err(Error{Kind::Network, reply.error().message});
    }
  }
  // 206: the rest of a file. 416: the server's file is shorter than what is there already.
  if (reply->status == 416) return Err(Error{Kind::Damaged, file.name});
  if (reply->status != 200 && reply->status != 206)
    return Err(Error{Kind::Download, fmt::format("the server answered {}", reply->status)});
  return {};
}

Result<void, Error> install(PartialFile part, const Path& target) {
  // The content must be on the disk before the rename, or a power cut could leave the final name
  // on an incomplete file.
  if (::fsync(part.file.get()) != 0) return Err(file_problem(errno));
  ::fchmod(part.file.get(), 0644);
  std::error_code error;
  fs::create_directories(target.parent_path(), error);
  if (!error) fs::rename(part.path, target, error);
  if (error) return Err(file_problem(error.value()));
  return {};
}

Result<void, Error> download_file(const Model& model, const ModelFile& file,
                                  const DownloadPlace& place, const JobControl& job,
                                  auto progress_from) {
  PartialFile part = TRY(PartialFile::open(place.models, model, file));
  TRY(part.take_over(file, job));
  // Only the rest needs room: 300 bytes if 700 of 1000 are there. The difference cannot wrap
  // around, because take_over leaves no more than file.size.
  TRY(check_room(partial_folder(place.models), file.size - part.size));
  Result<void, Error> done;
  // A file that is already complete skips the transfer and goes straight to the check.
  if (part.size < file.size)
    done = fetch_rest(part, address_of(model, file, place), file, place, progress_from(part.size));
  if (done && (part.size != file.size || !part.content.is_right()))
    done = Err(Error{Kind::Damaged, file.name});
  if (!done) {
    // Left in place, the wrong bytes would be taken over by the next attempt, which would fail the
    // same way.
    if (done.error() == Kind::Damaged) ::unlink(part.path.c_str());
    return done;
  }
  const Path target = installed_path(place.models, model, file);
  TRY(install(std::move(part), target));
  remember_verified(target, file.digest);
  return {};
}

}  // namespace

Path partial_folder(const Path& models) {
  return models / ".partial";
}

Result<void, Error> download_model(const Manifest& manifest, const Model& model,
                                   const DownloadPlace& place, const JobControl& job) {
  if (!manifest.is_for_this_computer(model)) return Err(Error{Kind::NotForThisComputer, model.id});
  std::vector<std::pair<const Model*, ModelFile>> missing;
  uint64_t total = 0, done = 0;
  for (const Model* it : manifest.with_needed(model))
    for (const ModelFile& file : it->files_for_this_computer())
      if (!is_present(place.models, *it, file)) {
        total += file.size;
        missing.emplace_back(it, file);
      }

  std::error_code error;
  fs::create_directories(partial_folder(place.models), error);
  if (error) return Err(file_problem(error.value()));
  for (const auto& [owner, file] : missing) {
    if (job.is_cancelled()) return Err(Error{Kind::Cancelled});
    auto progress_from = [&](uint64_t known) {
      const auto part = [&](uint64_t bytes) {
        // With files of 300 and 700 bytes, the second one continued at 200 starts at (300 + 200) /
        // 1000 = 0.5 and ends at 1. This runs only for a file with bytes to fetch, so total is not
        // 0.
        return static_cast<float>(static_cast<double>(done + bytes) / static_cast<double>(total));
      };
      job.report(part(known));
      return job.part(part(known), part(file.size));
    };
    TRY(download_file(*owner, file, place, job, progress_from));
    done += file.size;
  }
  job.report(1);
  return {};
}

void remove_partial_files(const Path& models, const Model& model) {
  std::error_code error;
  // A missing folder sets the error and ends the loop at once; increment() reports a failure there
  // too instead of throwing.
  for (fs::directory_iterator entry(partial_folder(models), error), end; !error && entry != end;
       entry.increment(error)) {
    if (entry->path().filename().string().starts_with(partial_prefix(model)))
      remove_partial_file(entry->path());
  }
}

void remove_partial_file(const Path& file) {
  // The lock is held until the function returns, so nobody can begin writing between the test and
  // the removal.
  const auto lock = FileLock::try_take(file);
  std::error_code ignored;
  if (lock && *lock) fs::remove(file, ignored);
}

}  // namespace shell::ml
