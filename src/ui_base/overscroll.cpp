/*
 * Turns scrolling past the end of an area into a damped displacement that springs back. A wheel
 * event first scrolls; what is left over either stretches the content, while a gesture holds it,
 * or throws it into the spring. `offset_` changes its meaning between the two states: raw pull
 * while stretching, shown pixels while springing, and `begin_stretch` and `release` convert it so
 * that the content does not jump. After a release the owner calls `step` in each frame until it
 * returns false.
 */
#include "ui_base/overscroll.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace ui_base::overscroll {

using framework::GesturePhase;
using framework::ScrollHandle;

namespace {

constexpr Duration kNewGesture = 250ms, kSpeedWindow = 50ms;
constexpr float kIgnored = 0.01f;  ///< pixels past the end that pull nothing
constexpr float kThrow = 0.31f;    ///< the share of the speed that goes into the spring
constexpr float kRestDistance = 0.1f, kRestSpeed = 1;

float seconds(Duration time) {
  return std::chrono::duration<float>(time).count();
}

/// The furthest that a critically damped spring gets when it is thrown outwards at `speed`.
float peak(float distance, float speed, float omega) {
  // A throw this slow never gets beyond its starting point, because the spring's pull outweighs it
  // from the outset.
  if (speed <= omega * distance) return distance;
  return speed / omega * std::exp(omega * distance / speed - 1);
}

}  // namespace

float Overscroll::displayed() const {
  if (!is_stretching_) return offset_;
  float pulled = config_.resistance * offset_;
  // The shown distance nears `extent_` but does not reach it, and tanh then bends it under the
  // limit. A pull of 400 with resistance 0.075 and extent 600 gives 30, then about 28.6, then
  // about 23.8 under a limit of 36.
  float shown = pulled / (std::abs(pulled) / std::max(extent_, 1.f) + 1);
  return config_.limit ? *config_.limit * std::tanh(shown / *config_.limit) : shown;
}

void Overscroll::begin_stretch(float extent) {
  float shown = displayed();
  // While something is shown the old extent stays.
  if (shown == 0 || extent_ <= 0) extent_ = std::max(extent, 1.f);
  // Undoes `displayed` backwards, tanh first. The clamp keeps atanh finite at the limit, and the
  // floor of 0.01 below keeps the divisor above zero.
  if (config_.limit)
    shown = *config_.limit * std::atanh(std::clamp(shown / *config_.limit, -0.999f, 0.999f));
  offset_ = shown / (config_.resistance * std::max(1 - std::abs(shown) / extent_, 0.01f));
  velocity_ = 0;
  is_stretching_ = true;
}

void Overscroll::release(float velocity) {
  offset_ = displayed();
  is_stretching_ = false;
  if (config_.period <= 0ns) {
    offset_ = velocity_ = 0;
    return;
  }
  float omega = 2 * std::numbers::pi_v<float> / seconds(config_.period);
  float distance = std::abs(offset_), speed = std::abs(velocity);
  if (velocity * offset_ < 0) speed = 0;  // it turns back by itself
  // With the default period omega is about 12.5, so from rest a throw of 2000 would peak near 59
  // pixels; halving cuts it to about 1223, which peaks at 36. `low` is the bound that always fits.
  if (config_.limit && peak(distance, speed, omega) > *config_.limit) {
    float low = 0, high = speed;
    for (int i = 0; i < 24; ++i) {
      float middle = (low + high) / 2;
      (peak(distance, middle, omega) > *config_.limit ? high : low) = middle;
    }
    speed = low;
  }
  // Subtracting omega · offset makes `pace` in `step` equal to the throw speed, which is the
  // motion that `peak` assumes.
  velocity_ = std::copysign(speed, velocity) - omega * offset_;
}

bool Overscroll::step(Instant now) {
  float time = last_step_ ? seconds(now - *last_step_) : 0;
  last_step_ = now;
  if (is_moving() && config_.period > 0ns) {
    float omega = 2 * std::numbers::pi_v<float> / seconds(config_.period);
    float pace = offset_ * omega + velocity_, fading = std::exp(-omega * time);
    offset_ = (offset_ + pace * time) * fading;
    velocity_ = (velocity_ - pace * omega * time) * fading;
    // Both must be small: a throw from the edge starts at distance 0 but at full speed.
    if (std::abs(offset_) >= kRestDistance || std::abs(velocity_) >= kRestSpeed) return true;
  }
  if (!is_stretching_) offset_ = velocity_ = 0;
  // Forgetting the time makes the next motion start with a step of zero length instead of the
  // whole pause.
  last_step_.reset();
  return false;
}

void Overscroll::reset() {
  *this = Overscroll(config_);
}

float Overscroll::record_delta(float delta, Instant now) {
  // A closing event without movement leaves `speed_` alone, so the release can still use it.
  if (delta == 0) return 0;
  if (!samples_.empty() && samples_.back().delta * delta < 0) samples_.clear();
  samples_.push_back({now, delta});
  // The newest of the old samples stays: the time since then is what the speed is taken over.
  auto recent = std::ranges::find_if(
      samples_, [&](const Sample& sample) { return now - sample.time <= kSpeedWindow; });
  if (recent - samples_.begin() > 1) samples_.erase(samples_.begin(), recent - 1);

  float sum = 0, time = seconds(now - samples_.front().time);
  for (const Sample& sample : samples_) sum += sample.delta;
  // The first delta came before its own timestamp and is left out: 5 pixels each at 0, 10 and 20
  // ms give 10 / 0.02 = 500. A lone sample counts as a sixtieth of a second.
  speed_ = time > 0 ? (sum - samples_.front().delta) / time : sum * 60;
  return speed_;
}

// Offsets run from -max to 0, and the part that did not fit is returned. At -490 of 500, a delta
// of -30 scrolls 10 and returns -20.
float Overscroll::scroll_by(float delta, const ScrollHandle& scroll) {
  framework::Point place = scroll.offset();
  float before = place.y;
  place.y = std::clamp(before + delta, -std::max(scroll.max_offset().y, 0.f), 0.f);
  scroll.set_offset(place);
  return delta - (place.y - before);
}

void Overscroll::pull(float delta, const ScrollHandle& scroll) {
  if (offset_ == 0) {
    float rest = scroll_by(delta, scroll);
    if (std::abs(rest) > kIgnored) offset_ = rest;
    return;
  }
  float after = offset_ + delta;
  if (after * offset_ > 0) {
    offset_ = after;
  } else {
    // A pull back through zero spends the remainder on scrolling: 10 pulled and -25 moved scrolls
    // by -15.
    offset_ = 0;
    scroll_by(after, scroll);
  }
}

bool Overscroll::on_wheel(GesturePhase phase, float delta, float extent, Instant now,
                          const ScrollHandle& scroll) {
  float shown = displayed();
  auto place = scroll.offset();
  bool is_new = !last_wheel_ || now - *last_wheel_ >= kNewGesture;
  last_wheel_ = now;
  if (!is_stretching_ && is_new) samples_.clear(), speed_ = 0;
  record_delta(delta, now);

  if (phase == GesturePhase::Began) {
    begin_stretch(extent);
    waits_for_delta_ = delta == 0;
  } else if (delta != 0) {
    waits_for_delta_ = false;
  } else if (waits_for_delta_ && is_stretching_) {
    // Fingers that only rested: whatever was held springs back.
    waits_for_delta_ = false;
    release(0);
  }

  if (is_stretching_) {
    pull(delta, scroll);
    // Relies on the phases that end a gesture being ordered from `Ended` on. Content that is back
    // in place gets no throw.
    if (phase >= GesturePhase::Ended) release(displayed() != 0 ? speed_ * kThrow : 0);
  } else if (std::abs(scroll_by(delta, scroll)) > kIgnored) {
    release(speed_ * kThrow);
  }
  // Starts the clock at this event, so the first step covers the time since then.
  if (is_moving() && !last_step_) last_step_ = now;
  return displayed() != shown || is_moving() || scroll.offset() != place;
}

}  // namespace ui_base::overscroll
