#pragma once

#include <functional>
#include <optional>

#include "framework/entity.h"

namespace ui_base::slider {

/// How values spread along the bar. Fractions go from 0 to 1.
struct SliderMapping {
  enum class Kind : uint8_t { Linear, Logarithmic, Custom } kind = Kind::Linear;
  std::function<float(float value)> to_fraction = {};  ///< of a custom one
  std::function<float(float fraction)> from_fraction = {};
};

/// One value, or the end of a range that has a start too.
struct SliderValue {
  float value = 0;
  std::optional<float> start = {};
  bool operator==(const SliderValue&) const = default;
};

/// A logarithmic slider needs 0 < min < max.
struct SliderOptions {
  float min = 0, max = 100;
  float step = 1;  ///< 0: any value
  SliderValue value = {};
  SliderMapping mapping = {};
};

/// What the user did. A drag changes often and commits once; each key does both.
struct SliderEvent {
  enum class Kind : uint8_t { Change, Commit } kind = Kind::Change;
  SliderValue value;
};

/// The value behind a slider:
///   slider_ = make_entity<SliderState>(SliderOptions{.min = 5, .max = 60, .value = {18}});
///   subscribe<SliderEvent>(slider_, [this](const SliderEvent& event) { ... });
class SliderState : public framework::Model {
 public:
  enum class Thumb : uint8_t { Start, End };

  explicit SliderState(SliderOptions options);

  const SliderValue& value() const { return options_.value; }
  float min() const { return options_.min; }
  float max() const { return options_.max; }
  bool is_range() const { return options_.value.start.has_value(); }
  float fraction(Thumb thumb) const;  ///< the start of a single value is 0
  /// What an arrow key does.
  float keyboard_step() const;

  /// By the program: nobody is told by an event.
  void set_value(SliderValue value);

  // By the user. Keys move the end of a range.
  void step_by(float delta);
  void set_number(double number);
  void drag_to(float fraction, Thumb thumb);  ///< a thumb does not pass the other one
  void finish_drag();
  Thumb nearest_thumb(float fraction) const;

 private:
  float fraction_of(float value) const;
  float value_at(float fraction) const;
  float snapped(float value) const;
  void move_end(float value);
  void tell(SliderEvent::Kind kind) { emit(SliderEvent{kind, options_.value}); }

  SliderOptions options_;
  bool is_dragged_ = false;
};

}  // namespace ui_base::slider
