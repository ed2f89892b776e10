/*
 * Holds the value or range behind a slider and converts between values and fractions of the bar.
 * Dragging hands in a fraction, keys a number; both paths round to the step, keep the thumbs in
 * order, store the result in options_, then notify and emit events. A drag stays open from drag_to
 * until finish_drag, which emits its one Commit.
 */
#include "ui_base/slider.h"

#include <algorithm>
#include <cmath>

namespace ui_base::slider {

using Kind = SliderMapping::Kind;

SliderState::SliderState(SliderOptions options) : options_(std::move(options)) {
  if (options_.mapping.kind == Kind::Logarithmic)
    expect(0 < options_.min && options_.min < options_.max,
           "a logarithmic slider needs limits above 0, the lower one first");
}

// Without a usable step it is a hundredth of the span: limits 5 and 60 give 0.55.
float SliderState::keyboard_step() const {
  float step = options_.step;
  return step > 0 && std::isfinite(step) ? step : (options_.max - options_.min) / 100;
}

float SliderState::fraction_of(float value) const {
  const auto& [min, max, step, unused, mapping] = options_;
  // The negated test also catches NaN limits; equal ones would make the linear case divide by 0.
  if (!(max > min)) return 0;
  value = std::isfinite(value) ? std::clamp(value, min, max) : min;
  float fraction = 0;
  switch (mapping.kind) {
    case Kind::Linear:
      fraction = (value - min) / (max - min);
      break;
    case Kind::Logarithmic:
      // Equal ratios take equal lengths: with limits 10 and 1000, the value 100 lies at 0.5.
      fraction = std::log(value / min) / std::log(max / min);
      break;
    case Kind::Custom:
      fraction = mapping.to_fraction(value);
      break;
  }
  return std::isfinite(fraction) ? std::clamp(fraction, 0.f, 1.f) : 0;
}

float SliderState::value_at(float fraction) const {
  const auto& [min, max, step, unused, mapping] = options_;
  if (!(max > min)) return min;
  float value = min;
  switch (mapping.kind) {
    case Kind::Linear:
      value = min + fraction * (max - min);
      break;
    case Kind::Logarithmic:
      value = min * std::pow(max / min, fraction);
      break;
    case Kind::Custom:
      value = mapping.from_fraction(fraction);
      break;
  }
  return std::isfinite(value) ? snapped(value) : min;
}

float SliderState::snapped(float value) const {
  const auto& [min, max, step, unused, mapping] = options_;
  // Steps count from min, not from 0: with min 5 and step 10, 17 becomes 15. Rounding can pass
  // max, so the clamp comes after it.
  if (step > 0 && std::isfinite(step)) value = min + std::round((value - min) / step) * step;
  return std::clamp(value, min, max);
}

float SliderState::fraction(Thumb thumb) const {
  if (thumb == Thumb::End) return fraction_of(options_.value.value);
  return options_.value.start ? fraction_of(*options_.value.start) : 0;
}

void SliderState::set_value(SliderValue value) {
  if (value == options_.value) return;
  options_.value = value;
  notify();
}

void SliderState::move_end(float value) {
  if (!(options_.min <= options_.max) || !std::isfinite(value)) return;
  // The last step may be a shorter one.
  value = value >= options_.max ? options_.max : snapped(value);
  value = std::max(value, options_.value.start.value_or(options_.min));
  // A key pressed at a limit changes nothing and so emits nothing.
  if (value == options_.value.value) return;
  options_.value.value = value;
  notify();
  tell(SliderEvent::Kind::Change);
  tell(SliderEvent::Kind::Commit);
}

void SliderState::step_by(float delta) {
  move_end(options_.value.value + delta);
}
void SliderState::set_number(double number) {
  move_end(static_cast<float>(number));
}

void SliderState::drag_to(float fraction, Thumb thumb) {
  if (!(options_.min <= options_.max) || !std::isfinite(fraction)) return;
  is_dragged_ = true;
  auto& [end, start] = options_.value;
  float value = value_at(std::clamp(fraction, 0.f, 1.f));
  if (start && thumb == Thumb::Start)
    start = std::min(value, end);
  else
    end = std::max(value, start.value_or(options_.min));
  notify();
  tell(SliderEvent::Kind::Change);
}

void SliderState::finish_drag() {
  // The exchange makes a second call, or one without a drag, emit nothing.
  if (std::exchange(is_dragged_, false)) tell(SliderEvent::Kind::Commit);
}

SliderState::Thumb SliderState::nearest_thumb(float at) const {
  if (!is_range()) return Thumb::End;
  // With both thumbs at 0.5, a press at 0.4 takes the start and one at 0.5 the end, so either can
  // be pulled away.
  float middle = (fraction(Thumb::Start) + fraction(Thumb::End)) / 2;
  return at < middle ? Thumb::Start : Thumb::End;
}

}  // namespace ui_base::slider
