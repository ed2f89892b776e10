/*
 * Reads the monotonic and the calendar clock and splits a calendar time into local parts.
 */
#include "foundation/time.h"

#include <ctime>

namespace foundation {

Instant monotonic_now() {
  return std::chrono::steady_clock::now();
}
WallTime wall_now() {
  return std::chrono::system_clock::now();
}

LocalTime to_local(WallTime time) {
  // Rounding down matters before 1970: half a second before it belongs to second -1, not 0.
  time_t seconds =
      std::chrono::system_clock::to_time_t(std::chrono::floor<std::chrono::seconds>(time));
  tm parts{};
  localtime_r(&seconds, &parts);
  return {parts.tm_year + 1900,
          parts.tm_mon + 1,
          parts.tm_mday,
          parts.tm_hour,
          parts.tm_min,
          parts.tm_sec,
          static_cast<int>(parts.tm_gmtoff / 60)};
}

}  // namespace foundation
