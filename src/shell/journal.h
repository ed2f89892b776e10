#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/result.h"
#include "platform/file_error.h"
#include "platform/file_lock.h"

// Copies of unsaved documents, for the case that the program or the machine stops. Each run keeps
// them in a folder of its own, "recovery/9c3f…/", and holds the lock in it for as long as it lives:
// a folder that nobody locks belongs to a run that has ended. "3.pdf" is a copy, which appears
// whole or not at all, and "3.json" tells what it is a copy of.

namespace shell::journal {

struct Info {
  std::string name;                               ///< of the document, as its tab showed it
  std::optional<std::filesystem::path> original;  ///< the file that it was opened from
  int64_t saved_at = 0;                           ///< seconds since 1970
};

/// A run's folder. When the last holder lets go, it stays if there is a copy in it.
class Session {
 public:
  /// A new folder for this run.
  static Result<std::shared_ptr<Session>, platform::FileError> begin();
  /// Somebody else's folder; null while its run lives, or when it can't be used.
  static std::shared_ptr<Session> take_over(const std::filesystem::path& folder);
  ~Session();
  Session(const Session&) = delete;

  std::filesystem::path copy(uint32_t number) const { return file(number, ".pdf"); }
  /// After the copy has been written: what it is a copy of.
  Result<void, platform::FileError> complete(uint32_t number, const Info& info) const;
  void discard(uint32_t number) const;

  struct Copy {
    uint32_t number;
    Info info;
  };
  /// With an error, there may be more.
  std::vector<Copy> complete_copies(std::error_code& error) const;

 private:
  Session(std::filesystem::path folder, platform::FileLock lock)
      : folder_(std::move(folder)), lock_(std::move(lock)) {}
  std::filesystem::path file(uint32_t number, const char* ending) const;

  std::filesystem::path folder_;
  platform::FileLock lock_;
};

/// A copy that an earlier run left behind. Nobody else finds it as long as this is kept.
struct Entry {
  std::shared_ptr<const Session> session;
  uint32_t number = 0;
  Info info;

  std::filesystem::path copy() const { return session->copy(number); }
  void discard() const { session->discard(number); }
};

/// The newest first. Folders without a copy are removed.
std::vector<Entry> scan();

}  // namespace shell::journal
