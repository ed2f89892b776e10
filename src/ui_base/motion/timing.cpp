/*
 * Works out from the elapsed time alone which repetition an animation is in and its eased value,
 * keeping no state between calls.
 */
#include "ui_base/motion/timing.h"

namespace ui_base::motion {

TimingSample Timing::sample(Duration elapsed) const {
  bool is_reversed = direction == PlaybackDirection::Reverse;
  bool alternates =
      direction == PlaybackDirection::Alternate || direction == PlaybackDirection::AlternateReverse;
  auto directed = [&](uint64_t iteration, float progress) {
    bool backwards = alternates
                         ? (iteration % 2 == 1) == (direction == PlaybackDirection::Alternate)
                         : is_reversed;
    // The reversal comes before the easing, so a backward run retraces the same curve.
    return easing.apply(backwards ? 1 - progress : progress);
  };

  if (elapsed < delay) return {0, directed(0, 0), TimingPhase::Before};
  // Without overflow even for delays of centuries.
  __int128 played = static_cast<__int128>(elapsed.count()) - delay.count();
  __int128 one = duration.count();
  // Checked before dividing by `one`: a zero duration finishes right after the delay, even when
  // repeating forever.
  bool never_runs = one <= 0 || (iterations == 0 && !repeats_forever);
  if (!never_runs && (repeats_forever || played / one < iterations)) {
    // With a delay of 100 ms, a duration of 200 ms and three iterations, 550 ms gives iteration 2
    // at progress 0.25.
    auto iteration = static_cast<uint64_t>(played / one);
    auto progress = static_cast<double>(played % one) / static_cast<double>(one);
    return {iteration, directed(iteration, static_cast<float>(progress)), TimingPhase::Active};
  }
  uint64_t last = repeats_forever || iterations == 0 ? 0 : iterations - 1;
  return {last, directed(last, 1), TimingPhase::Finished};
}

}  // namespace ui_base::motion
