#pragma once

#include <optional>
#include <vector>

#include "foundation/time.h"
#include "framework/input.h"
#include "framework/scroll.h"

namespace ui_base::overscroll {

/// How far content is pulled past its end: it follows like a rubber band and springs back. The
/// owner draws the content moved by `displayed()`, and steps it in each frame while it moves.
class Overscroll {
 public:
  struct Config {
    std::optional<float> limit = 36;  ///< never shown further
    Duration period = 502'655us;      ///< of the spring
    float resistance = 0.075f;
  };
  Overscroll() = default;
  explicit Overscroll(const Config& config) : config_(config) {}

  float displayed() const;  ///< pixels, with the sign of the pull
  bool is_moving() const { return !is_stretching_ && (offset_ != 0 || velocity_ != 0); }

  /// Holds the content where it is; `extent` is the length of the area.
  void begin_stretch(float extent);
  /// Lets go, at so many pixels a second.
  void release(float velocity);
  /// One step of the spring; false once it rests.
  bool step(Instant now);
  void reset();

  /// The speed of the last 50 ms, in pixels a second.
  float record_delta(float delta, Instant now);
  /// A vertical wheel event with pixels: scrolls, and pulls with what goes past the end. Returns
  /// whether something is to be drawn anew.
  bool on_wheel(framework::GesturePhase phase, float delta, float extent, Instant now,
                const framework::ScrollHandle& scroll);

 private:
  struct Sample {
    Instant time;
    float delta;
  };
  float scroll_by(float delta, const framework::ScrollHandle& scroll);
  void pull(float delta, const framework::ScrollHandle& scroll);

  Config config_;
  float offset_ = 0;  ///< while it is stretched, how far it was pulled; else as displayed
  float velocity_ = 0;
  float extent_ = 0;
  bool is_stretching_ = false;
  bool waits_for_delta_ = false;  ///< the gesture began without a movement
  std::vector<Sample> samples_;
  float speed_ = 0;
  std::optional<Instant> last_step_, last_wheel_;
};

}  // namespace ui_base::overscroll
