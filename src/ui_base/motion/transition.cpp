/*
 * Moves values towards a target that the caller names anew in each frame, by a spring, a timed
 * curve or a presence between 0 and 1. Each keeps its state in the window under an id derived from
 * the element's, compares the target with the one stored, and picks up from the value reached so
 * far. Time is read from the frame, so a value advances only when its function is called. Another
 * frame is requested only while something is still under way, which makes the calls in successive
 * frames part of the mechanism.
 */
#include "ui_base/motion/transition.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace ui_base::motion {

namespace {

using framework::ElementId;
using framework::Window;

float seconds(Duration time) {
  return std::chrono::duration<float>(time).count();
}
Duration scaled(Duration time, float factor) {
  return Duration(std::llround(static_cast<double>(time.count()) * factor));
}
// The key sits in the path so that several values of one element keep separate states.
ElementId state_id(const ElementId& id, SharedString key) {
  return id.child(std::move(key)).child("__transition");
}

/// How far a timed transition has come.
struct Progress {
  float value = 0;  ///< not eased
  bool is_running = true;
};
Progress progress_after(Duration elapsed, Duration delay, Duration duration) {
  // Waiting counts as running; otherwise no frames would be requested and the delay would never
  // end.
  if (elapsed < delay) return {0, true};
  elapsed -= delay;
  if (duration <= 0ns || elapsed >= duration) return {1, false};
  return {seconds(elapsed) / seconds(duration), true};
}

/// The way back is as long as the way that was covered: `eased` of a transition that itself took
/// `share` of the full time.
float share_of_way_back(float share, float eased) {
  // For a first turn (share 1) at eased 0.25 the way back takes 0.25 of the time. Turned again at
  // eased 0.5, it takes 1 - 0.25 + 0.125 = 0.875. The clamp is for curves that overshoot.
  return std::clamp(std::abs(1 - share + eased * share), 0.f, 1.f);
}

struct Spring {
  bool is_new = true;
  Instant updated;
  float value = 0, velocity = 0, target = 0;
};

struct Transition {
  bool is_new = true;
  TransitionTiming timing;
  Instant started;
  Duration duration{};
  float from = 0, to = 0;
  float turned_from = 0;  ///< a target of this value turns the running transition back
  float share = 1;
};

struct PresenceState {
  bool is_new = true;
  Instant started;
  Duration duration{};
  float from = 0, to = 0;
  float share = 1;
};

}  // namespace

// Uses the closed solution of the oscillator, so the result does not depend on how time is cut
// into frames. The damping ratio chooses among three forms; the band around 1 has its own, because
// `frequency` and `gap` shrink to zero there and are divisors in the other two. Stiffness must be
// above zero. A `dt` of 0 returns the input state.
SpringStep step_spring(float stiffness, float damping, SpringStep from, float equilibrium,
                       float dt) {
  float omega = std::sqrt(stiffness);
  float ratio = damping / (2 * omega);
  float off = from.value - equilibrium, v = from.velocity;
  // value = off·a + v·b, velocity = off·c + v·d
  float a, b, c, d;
  if (ratio < 0.9999f) {
    float decay = omega * ratio, frequency = omega * std::sqrt(1 - ratio * ratio);
    float fading = std::exp(-decay * dt);
    float sine = std::sin(frequency * dt), cosine = std::cos(frequency * dt);
    a = fading * (cosine + decay * sine / frequency);
    b = fading * sine / frequency;
    c = -fading * omega * omega * sine / frequency;
    d = fading * (cosine - decay * sine / frequency);
  } else if (ratio > 1.0001f) {
    // The two decay rates are omega / q and omega · q. A ratio of 1.25 gives q = 2, so they are
    // half and twice omega.
    float q = ratio + std::sqrt(ratio * ratio - 1);
    float slow = -omega / q, fast = -omega * q;
    float slow_fading = std::exp(slow * dt), fast_fading = std::exp(fast * dt);
    float gap = slow - fast;
    a = (slow * fast_fading - fast * slow_fading) / gap;
    b = (slow_fading - fast_fading) / gap;
    c = slow * fast * (fast_fading - slow_fading) / gap;
    d = (slow * slow_fading - fast * fast_fading) / gap;
  } else {
    float fading = std::exp(-omega * dt);
    a = fading * (1 + omega * dt);
    b = fading * dt;
    c = -fading * omega * omega * dt;
    d = fading * (1 - omega * dt);
  }
  return {off * a + equilibrium + v * b, off * c + v * d};
}

float SpringTransition::animate(const ElementId& id, SharedString key, float target,
                                const SpringConfig& config, Window& window) {
  return window.with_state<Spring>(state_id(id, std::move(key)), [&](Spring& spring) {
    Instant now = window.frame_time();
    auto rest = [&] {
      // Refreshing `updated` at rest keeps an idle period from counting as travel time once the
      // target changes.
      spring = {false, now, target, 0, target};
      return target;
    };
    bool jumps = app().reduced_motion() || !config.enabled || config.period <= 0ns;
    bool rests = spring.velocity == 0 && spring.value == target;
    if (spring.is_new || rests || jumps) return rest();

    float omega = 2 * std::numbers::pi_v<float> / seconds(config.period);
    float dt = std::max(0.f, seconds(now - spring.updated));
    // The time that has passed went towards the old target.
    SpringStep next = step_spring(omega * omega, 2 * config.damping_ratio * omega,
                                  {spring.value, spring.velocity}, spring.target, dt);
    float near = config.rest_threshold;
    // Slowness is required too, or a spring swinging through the target would stop there. A
    // negative or non-finite threshold switches this test off.
    if (near >= 0 && std::isfinite(near) && std::abs(next.value - target) <= near &&
        std::abs(next.velocity) <= omega * near)
      return rest();
    // The new target takes effect from the next step on, so a resting spring still returns its old
    // value in the frame where the target changes.
    spring = {false, now, next.value, next.velocity, target};
    window.request_animation_frame();
    return next.value;
  });
}

float ValueTransition::animate(const ElementId& id, SharedString key, float target,
                               const TransitionTiming& timing, Window& window) {
  return window.with_state<Transition>(state_id(id, std::move(key)), [&](Transition& it) {
    Instant now = window.frame_time();
    bool jumps =
        timing.duration <= 0ns || (app().reduced_motion() && !timing.ignores_reduced_motion);
    if (it.is_new || jumps) {
      if (it.is_new || it.from != target || it.to != target)
        it = {false, timing, now, timing.duration, target, target, target, 1};
      return target;
    }

    // Reads the stored timing, not the argument: a changed duration or easing applies only from
    // the next change of target.
    auto sample = [&](Duration elapsed) {
      return progress_after(elapsed, it.timing.delay, it.duration);
    };
    Progress progress = sample(std::max(now - it.started, Duration(0)));
    float eased = it.timing.easing.apply(progress.value);
    float value = it.from + (it.to - it.from) * eased;
    if (it.to == target) {
      if (it.from != it.to && progress.is_running) window.request_animation_frame();
      return value;
    }

    // A turn counts only while running. From 0 to 100, turned back at 25, the state becomes from
    // 25, to 0, `turned_from` 100, so asking for 100 again is recognised as another turn.
    bool turns_back = progress.is_running && target == it.turned_from;
    float share = turns_back ? share_of_way_back(it.share, eased) : 1;
    float turned_from = turns_back ? it.to : value;
    it = {false, timing, now, scaled(timing.duration, share), value, target, turned_from, share};
    // A head start shrinks with the duration, or it could skip the whole shortened way: -100 ms at
    // share 0.25 becomes -25 ms. A positive delay is waited out in full.
    if (turns_back && timing.delay < 0ns) it.timing.delay = scaled(timing.delay, share);
    // Even at time zero the value may already have moved, through a negative delay or a curve that
    // does not start at 0.
    progress = sample(0ns);
    if (progress.is_running) window.request_animation_frame();
    return value + (target - value) * it.timing.easing.apply(progress.value);
  });
}

Easing PresenceSpec::default_easing() {
  static const Easing easing = Easing::cubic_bezier(1 / 3.f, 0.72f, 2 / 3.f, 1);
  return easing;
}

Presence use_presence(const PresenceSpec& spec, Window& window) {
  return window.with_state<PresenceState>(spec.id.child("__presence"), [&](PresenceState& it) {
    Instant now = window.frame_time();
    float target = spec.present ? 1 : 0;
    Presence settled{target, spec.present ? PresencePhase::Shown : PresencePhase::Hidden};

    // Starts from 0 whatever the target, so a thing that is present at first enters with an
    // animation, while an absent one is settled as Hidden.
    if (it.is_new) it = {false, now, spec.duration, 0, target, 1};
    if (app().reduced_motion() || spec.duration <= 0ns) {
      it = {false, now, spec.duration, target, target, 1};
      return settled;
    }

    Progress progress =
        progress_after(std::max(now - it.started, Duration(0)), spec.delay, it.duration);
    float eased = spec.easing.apply(progress.value);
    float value = it.from + (it.to - it.from) * eased;
    if (it.to != target) {
      // Entering over 250 ms and dismissed at eased 0.4, it leaves in 100 ms. After a completed
      // entry `eased` is 1, and leaving takes the full time.
      float share = it.from == target ? share_of_way_back(it.share, eased) : 1;
      it = {false, now, scaled(spec.duration, share), value, target, share};
      progress = progress_after(0ns, spec.delay, it.duration);
      value += (target - value) * spec.easing.apply(progress.value);
    }
    // Settling returns the exact target, whatever the easing yields at its end.
    if (it.from == it.to || !progress.is_running) return settled;
    window.request_animation_frame();
    return Presence{value, spec.present ? PresencePhase::Entering : PresencePhase::Exiting};
  });
}

}  // namespace ui_base::motion
