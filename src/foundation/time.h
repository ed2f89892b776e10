#pragma once

#include <chrono>
#include <cstdint>

namespace foundation {

using Duration = std::chrono::nanoseconds;
/// Monotonic time, for animation, timers and measuring.
using Instant = std::chrono::time_point<std::chrono::steady_clock, Duration>;
/// Time of the calendar.
using WallTime = std::chrono::time_point<std::chrono::system_clock, Duration>;

Instant monotonic_now();
WallTime wall_now();

/// A moment in the user's time zone.
struct LocalTime {
  int year = 1970, month = 1, day = 1;  ///< month and day from 1
  int hour = 0, minute = 0, second = 0;
  int utc_offset_minutes = 0;
};
LocalTime to_local(WallTime time);

}  // namespace foundation

using foundation::Duration;
using foundation::Instant;
using foundation::WallTime;
using namespace std::chrono_literals;
