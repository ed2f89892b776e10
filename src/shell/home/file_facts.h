#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <vector>

#include "foundation/shared_string.h"
#include "foundation/time.h"
#include "framework/entity.h"

namespace shell::home {

/// A file is another one than it was, or back again.
struct FileChanged {};

/// What is known of files on the disk, without waiting for it. It notifies when that changes, and
/// emits FileChanged.
class FileFacts : public framework::Model {
 public:
  using Path = std::filesystem::path;
  struct Facts {
    bool is_missing = false;
    std::optional<WallTime> changed = {};  ///< none while it is not known
    bool operator==(const Facts&) const = default;
  };

  /// Looks at these files, if the last look was 2 seconds ago or a file is new; forgets all others.
  void follow(const std::vector<Path>& files);
  Facts of(const Path& file) const;

 private:
  struct Known {
    Facts facts;
    Task<void> check;  ///< one at a time: a disk may be slow or asleep
    bool is_checking = false;
    bool check_again = false;  ///< the file may have changed since the check began
  };
  Task<void> check(Path file);

  std::map<Path, Known> known_;
  std::optional<Instant> refreshed_;
};

/// "3 Mar 2024", by the user's clock.
SharedString day_text(WallTime time);
/// "Today, 09:05", "Yesterday, 17:22", "12 Jun" or "3 Mar 2024".
SharedString date_text(WallTime time, WallTime now);

}  // namespace shell::home
