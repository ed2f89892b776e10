#include "shell/journal.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <fstream>

#include "foundation/json.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "foundation/read_number.h"
#include "foundation/texts.h"
#include "platform/file_replacement.h"
#include "platform/folders.h"
#include "platform/read_file.h"
#include "shell/file_links.h"
#include "shell/folders.h"

namespace shell::journal {

namespace fs = std::filesystem;
using platform::FileError;
using platform::FileLock;

namespace {

constexpr const char* lock_name = "session.lock";

fs::path recovery_folder() {
  return app_data_dir() / "recovery";
}

/// 12 for "12.pdf".
std::optional<uint32_t> number_of_copy(const fs::path& file) {
  if (file.extension() != ".pdf") return std::nullopt;
  return foundation::read_number<uint32_t>(file.stem().string());
}

std::optional<Info> read_info(const fs::path& file) {
  auto record = foundation::parse_json(platform::read_file(file).value_or(""));
  if (!record || !record->is_object()) return std::nullopt;
  const Json name = record->value("name", Json());
  const Json original = record->value("original", Json());
  const Json saved_at = record->value("saved_at", Json());
  if (!name.is_string() || !saved_at.is_number_integer()) return std::nullopt;
  Info info{.name = name.get<std::string>(), .saved_at = saved_at.get<int64_t>()};
  if (original.is_string()) info.original = path_of_text(original.get_ref<const std::string&>());
  return info;
}

/// Also what can't be read just now.
bool may_be_pdf(const fs::path& file) {
  std::string start(1024, '\0');
  std::ifstream stream(file, std::ios::binary);
  stream.read(start.data(), static_cast<std::streamsize>(start.size()));
  return !stream.is_open() || stream.bad() || start.find("%PDF-") != std::string::npos;
}

/// For a copy whose record is missing, cut short or of a later version: it is somebody's work all
/// the same.
Info info_of_copy(const fs::path& copy) {
  struct stat status {};
  ::stat(copy.c_str(), &status);
  return {.name = tr("recovery.unnamed").str(), .saved_at = status.st_mtime};
}

}  // namespace

Result<std::shared_ptr<Session>, FileError> Session::begin() {
  fs::path folder = recovery_folder() / fmt::format("{:016x}", foundation::random_u64());
  TRY(platform::make_private_folder(app_data_dir()));
  TRY(platform::make_private_folder(recovery_folder()));
  TRY(platform::make_private_folder(folder));
  auto lock = TRY(FileLock::try_take(folder / lock_name));
  if (!lock) return Err(FileError{"locking", folder / lock_name, EWOULDBLOCK});
  return std::shared_ptr<Session>(new Session(std::move(folder), std::move(*lock)));
}

std::shared_ptr<Session> Session::take_over(const fs::path& folder) {
  auto lock = FileLock::try_take(folder / lock_name);
  if (!lock) log_warn("shell::journal", "{}", lock.error().message());
  if (!lock || !*lock) return nullptr;
  return std::shared_ptr<Session>(new Session(folder, std::move(**lock)));
}

Session::~Session() {
  std::error_code error;
  const bool is_empty = complete_copies(error).empty();
  // Nothing goes that nobody could look at.
  if (is_empty && !error) fs::remove_all(folder_, error);
}

fs::path Session::file(uint32_t number, const char* ending) const {
  return folder_ / (std::to_string(number) + ending);
}

Result<void, FileError> Session::complete(uint32_t number, const Info& info) const {
  Json record{{"name", info.name},
              {"original", info.original ? Json(path_text(*info.original)) : Json()},
              {"saved_at", info.saved_at}};
  return platform::replace_file(file(number, ".json"), foundation::write_json(record, 2));
}

void Session::discard(uint32_t number) const {
  // The copy first: without its record it would still count.
  std::error_code error;
  fs::remove(file(number, ".pdf"), error);
  fs::remove(file(number, ".json"), error);
}

std::vector<Session::Copy> Session::complete_copies(std::error_code& error) const {
  std::vector<Copy> copies;
  for (fs::directory_iterator entry(folder_, error), end; entry != end; entry.increment(error)) {
    auto number = number_of_copy(entry->path());
    std::error_code unknown;
    if (!number || (!fs::is_regular_file(entry->path(), unknown) && !unknown)) continue;
    if (auto info = read_info(file(*number, ".json")))
      copies.push_back({*number, std::move(*info)});
    else if (may_be_pdf(entry->path()))
      copies.push_back({*number, info_of_copy(entry->path())});
  }
  return copies;
}

std::vector<Entry> scan() {
  std::vector<Entry> found;
  std::error_code error;
  for (fs::directory_iterator folder(recovery_folder(), error), end; folder != end;
       folder.increment(error)) {
    if (!fs::is_directory(folder->symlink_status(error))) continue;
    std::shared_ptr<const Session> session = Session::take_over(folder->path());
    if (!session) continue;
    for (auto& copy : session->complete_copies(error))
      found.push_back({session, copy.number, std::move(copy.info)});
  }
  std::ranges::stable_sort(found, std::greater(), [](auto& it) { return it.info.saved_at; });
  return found;
}

}  // namespace shell::journal
