/*
 * Passes the name of a missing package to the one registered function, once for each package.
 */
#include "platform/missing_package.h"

#include <mutex>
#include <set>

#include "foundation/log.h"

namespace platform {

namespace {

struct Missing {
  std::mutex mutex;
  std::function<void(std::string)> tell;
  std::set<std::string, std::less<>> told;
};

Missing& missing() {
  static auto* missing = new Missing;  // threads may outlive everything else
  return *missing;
}

}  // namespace

void on_missing_package(std::function<void(std::string package)> tell) {
  std::lock_guard lock(missing().mutex);
  missing().tell = std::move(tell);
}

bool tell_missing_package(std::string_view package) {
  std::lock_guard lock(missing().mutex);
  // Comes before the package is noted, so one that was missed while nobody listened can still be
  // told later.
  if (!missing().tell) return false;
  if (!missing().told.emplace(package).second) return true;
  log_error("platform", "the package {} is missing", package);
  // The mutex is held during this call, so `tell` must not call back into these functions.
  missing().tell(std::string(package));
  return true;
}

}  // namespace platform
