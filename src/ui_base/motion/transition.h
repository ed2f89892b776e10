#pragma once

#include "foundation/time.h"
#include "framework/window.h"
#include "ui_base/motion/easing.h"

// Values that travel to where the caller wants them. Call these while rendering, in every frame,
// with the value wanted now; they return the value to draw and ask for frames only while something
// moves. The first frame shows its value at once. With reduced motion values jump.
//
//   float x = SpringTransition::animate("thumb", "offset", checked ? 16 : 0, theme.motion.smooth,
//                                       window);

namespace ui_base::motion {

struct SpringConfig {
  Duration period{};         ///< of one undamped oscillation; zero jumps
  float damping_ratio = 1;   ///< 1 arrives without overshooting
  float rest_threshold = 0;  ///< this near the target it rests, in units of the value
  bool enabled = true;       ///< false jumps
};

/// A damped spring.
struct SpringTransition {
  /// `key` tells apart several values of one element.
  static float animate(const framework::ElementId& id, SharedString key, float target,
                       const SpringConfig& config, framework::Window& window);
};

/// One exact step of a damped oscillator of unit mass.
struct SpringStep {
  float value = 0, velocity = 0;
};
SpringStep step_spring(float stiffness, float damping, SpringStep from, float equilibrium,
                       float seconds);

struct TransitionTiming {
  Duration delay{};  ///< below zero it starts part of the way in
  Duration duration{};
  Easing easing;
  bool ignores_reduced_motion = false;
};

/// A fixed time along a curve. Turned back midway, it takes only as long as the way it came.
struct ValueTransition {
  static float animate(const framework::ElementId& id, SharedString key, float target,
                       const TransitionTiming& timing, framework::Window& window);
};

enum class PresencePhase : uint8_t { Entering, Shown, Exiting, Hidden };

/// Something that comes into a window and leaves it.
struct PresenceSpec {
  framework::ElementId id;
  bool present = true;
  Duration duration = 250ms;
  Easing easing = default_easing();
  Duration delay{};

  static Easing default_easing();
};
struct Presence {
  float value = 0;  ///< 0 away, 1 there
  PresencePhase phase = PresencePhase::Hidden;
};
/// Keep drawing the thing until the phase is `Hidden`.
Presence use_presence(const PresenceSpec& spec, framework::Window& window);

}  // namespace ui_base::motion
