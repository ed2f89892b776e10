#pragma once

#include <cstdint>

#include "foundation/time.h"
#include "ui_base/motion/easing.h"

namespace ui_base::motion {

enum class PlaybackDirection : uint8_t { Normal, Reverse, Alternate, AlternateReverse };
enum class TimingPhase : uint8_t { Before, Active, Finished };

struct TimingSample {
  uint64_t iteration = 0;
  float value = 0;  ///< eased
  TimingPhase phase = TimingPhase::Before;
  bool is_finished() const { return phase == TimingPhase::Finished; }
};

/// An animation by the clock: delay, duration, repetitions.
struct Timing {
  Duration delay{};  ///< below zero it starts part of the way in
  Duration duration{};
  uint64_t iterations = 1;
  bool repeats_forever = false;
  Easing easing;
  PlaybackDirection direction = PlaybackDirection::Normal;

  /// Where the animation stands after `elapsed`.
  TimingSample sample(Duration elapsed) const;
};

}  // namespace ui_base::motion
