/*
 * Draws a slider and turns presses, touches, keys and screen reader requests into changes of its
 * SliderState. Painting stores the bar's bounds in Kept, which the window holds under the slider's
 * id, and Way maps pointer places on them to fractions. A drag runs from begin_drag over drag to
 * end_drag: a press marks the thumb in Kept and asks for a redraw, whose paint step adds the move
 * and release handlers. Touches call the same three functions directly.
 */
#include "ui_component/slider.h"

#include <algorithm>

#include "framework/elements.h"
#include "framework/window.h"
#include "ui_base/init.h"
#include "ui_component/theme/theme.h"

namespace ui_component::slider {

using namespace framework;
using Thumb = SliderState::Thumb;

namespace {

// The control is 24 across though its bar is only 4 thick, so the 16 knob fits and a press just
// beside the bar still counts.
constexpr float kBreadth = 24, kBar = 4, kKnob = 16;

/// What lasts between frames: where the bar lies, and the drag that runs.
struct Kept {
  Bounds bar;
  // Empty while no drag runs; the paint step and the touch handler go by this.
  std::optional<Thumb> dragged;
  float grabbed_at = 0;  ///< the pointer's way from the knob's middle
};
using KeptPtr = std::shared_ptr<Kept>;

/// Maps places on the bar to fractions.
struct Way {
  Axis axis;
  // Matters for a horizontal bar alone; a vertical one starts at its bottom either way.
  bool is_mirrored;

  float length(const Bounds& bar) const {
    return axis == Axis::Horizontal ? bar.size.width : bar.size.height;
  }
  /// None before the bar was laid out.
  std::optional<float> fraction(const Bounds& bar, Point at) const {
    if (length(bar) <= 0) return std::nullopt;
    // Measured upwards: with the bottom at 200, a height of 100 and the pointer at 170, this is
    // 0.3. Nothing is clamped, so a pointer past the ends gives less than 0 or more than 1.
    if (axis == Axis::Vertical) return (bar.bottom() - at.y) / bar.size.height;
    return (is_mirrored ? bar.right() - at.x : at.x - bar.left()) / bar.size.width;
  }
  /// Puts `box` so far from the start.
  Container from_start(Container box, Length length) const {
    if (axis == Axis::Vertical) return box.bottom(length);
    return is_mirrored ? box.right(length) : box.left(length);
  }
  Container from_end(Container box, Length length) const {
    if (axis == Axis::Vertical) return box.top(length);
    return is_mirrored ? box.left(length) : box.right(length);
  }
};

void begin_drag(const Way& way, Kept& kept, const Entity<SliderState>& state, Point at) {
  auto place = way.fraction(kept.bar, at);
  if (!place) return;
  kept.dragged = state->nearest_thumb(*place);
  // On a bar 200 long with the knob at 0.5, a press at 0.53 is 6 off, within 8, and leaves the
  // value alone; one at 0.6 is 20 off and moves the knob there.
  float off = *place - state->fraction(*kept.dragged);
  // A press on the knob takes hold of it; beside it the knob comes to the pointer.
  bool is_on_knob = std::abs(off) * way.length(kept.bar) <= kKnob / 2;
  kept.grabbed_at = is_on_knob ? off : 0;
  if (!is_on_knob) state.update([&](SliderState& it) { it.drag_to(*place, *kept.dragged); });
}

void drag(const Way& way, const Kept& kept, const Entity<SliderState>& state, Point at) {
  auto place = way.fraction(kept.bar, at);
  if (!place || !kept.dragged) return;
  // Taking off the grabbed distance keeps the same spot of the knob under the pointer, so it does
  // not jump at the first move.
  state.update([&](SliderState& it) { it.drag_to(*place - kept.grabbed_at, *kept.dragged); });
}

void end_drag(Kept& kept, const Entity<SliderState>& state, Window& window) {
  // Lets finish_drag run just once per drag, however many releases arrive.
  if (!kept.dragged) return;
  kept.dragged.reset();
  state.update([](SliderState& it) { it.finish_drag(); });
  window.refresh();
}

std::optional<float> key_step(const KeyStroke& stroke, const Way& way, const SliderState& state) {
  if (stroke.modifiers.any()) return std::nullopt;
  float step = state.keyboard_step(), all = state.max() - state.min();
  float right = way.is_mirrored && way.axis == Axis::Horizontal ? -step : step;
  // Home and End go by the whole range: from 30 in 0 to 100, End asks for 100 more, past the
  // maximum.
  const std::pair<std::string_view, float> steps[] = {
      {"up", step},   {"down", -step}, {"right", right},      {"left", -right},
      {"home", -all}, {"end", all},    {"pageup", 10 * step}, {"pagedown", -10 * step}};
  for (auto [key, by] : steps)
    if (stroke.key == key) return by;
  return std::nullopt;
}

}  // namespace

Element Slider::render(Window& window) const {
  const auto& colors = theme::Theme::global().colors;
  Way way{axis, ui_base::is_right_to_left()};
  bool is_horizontal = axis == Axis::Horizontal;
  ElementId id("slider", state.id());
  FocusHandle focus = focus_of(id, window);
  auto kept = window.with_state<KeptPtr>(id, [](KeptPtr& it) {
    if (!it) it = std::make_shared<Kept>();
    return it;
  });
  float start = state->fraction(Thumb::Start), end = state->fraction(Thumb::End);
  float value = state->value().value;

  Fill fill = colors.slider_background;
  if (disabled) fill = faded(fill, 0.5f);
  auto filled = div().absolute().pill().background(fill);
  // A range from 0.2 to 0.6 gets insets of 20 and 40 per cent; a single 0.6 with fill_to_end gets
  // 60 and 0. The results are dropped here, which counts on copies of a Container naming one
  // element.
  bool fills_end = fill_to_end && !state->is_range();
  way.from_start(filled, percent(100 * (fills_end ? end : start)));
  way.from_end(filled, percent(fills_end ? 0 : 100 * (1 - end)));
  // Made from the fill as it is now, so a disabled bar pales along with its filled part.
  auto bar = div().relative().pill().background(faded(fill, 0.2f)).child(filled);
  if (is_horizontal) {
    bar.size(full(), kBar);
    filled.top(0).bottom(0);
  } else {
    bar.size(kBar, full());
    filled.left(0).right(0);
  }

  auto knob = [&](Thumb thumb, float at) {
    auto knob = div()
                    .id({"knob", static_cast<uint64_t>(thumb)})
                    .absolute()
                    .size(kKnob)
                    .pill()
                    .background(colors.slider_thumb_background);
    // Half a knob back, so that its middle stands on the value.
    way.from_start(knob, percent(100 * at));
    // The margin has to be on the side that from_start has set. Across the bar, (4 - 16) / 2 = -6
    // centres the knob.
    if (!is_horizontal)
      knob.left((kBar - kKnob) / 2).margin_bottom(-kKnob / 2);
    else if (way.is_mirrored)
      knob.top((kBar - kKnob) / 2).margin_right(-kKnob / 2);
    else
      knob.top((kBar - kKnob) / 2).margin_left(-kKnob / 2);
    std::vector<BoxShadow> ring{{.spread = 1, .color = black(0.18f)},
                                {.offset = {0, 1}, .blur = 3, .color = black(0.25f)}};
    // The End knob is the one that is drawn for single values and ranges alike, so it shows the
    // focus.
    bool has_focus = thumb == Thumb::End && shows_focus(focus, window);
    if (has_focus) ring = focus_ring();
    knob.shadow(ring);
    if (has_focus || disabled) return knob;
    ring.push_back({.spread = 4, .color = colors.ring.faded(0.5f)});
    // During a drag the halo stays even when the pointer has left the knob.
    if (kept->dragged == thumb) return knob.shadow(ring);
    return knob.hover(style().shadow(ring));
  };
  if (state->is_range()) bar.child(knob(Thumb::Start, start));
  bar.child(knob(Thumb::End, end));

  auto drags = [=, state = state](const Bounds& bounds, Window& window) {
    kept->bar = bounds;
    if (!kept->dragged) return;
    // Heard on the window in the capture phase, so the drag goes on when the pointer leaves the
    // slider.
    window.on_event<MoveEvent>([=](const MoveEvent& event, Phase phase) {
      if (phase == Phase::Capture) drag(way, *kept, state, event.position);
    });
    window.on_event<ReleaseEvent>([=](const ReleaseEvent&, Phase phase, Window& window) {
      if (phase == Phase::Capture) end_drag(*kept, state, window);
    });
  };
  bar.child(canvas([](const Bounds&, Window&) {}, drags).absolute().inset(0));

  auto box = control(row().id(id), focus, disabled)
                 .center()
                 .role(Role::Slider)
                 .label(name)
                 .value_range(value, state->min(), state->max(), state->keyboard_step())
                 .describe([&](AccessNode& node) { node.orientation = axis; })
                 .child(bar);
  if (value_text) box.value_text(value_text(value));
  if (is_horizontal)
    box.size(full(), kBreadth);
  else
    box.size(kBreadth, full()).min_height(120);
  // Leaves a disabled slider without the handlers below.
  if (disabled) return box;

  return box
      .on_press([=, state = state](const PressEvent& event, Window& window) {
        begin_drag(way, *kept, state, event.position);
        // Needed even when the press only took hold of the knob and changed no state: without a
        // new paint the move and release handlers would be missing.
        window.refresh();
      })
      .on_touch([=, state = state](const TouchEvent& event, Window& window) {
        if (event.phase == GesturePhase::Began) {
          if (!window.claim_gesture(state.id())) return;
          begin_drag(way, *kept, state, event.start);
        }
        // Also drops the later phases of a gesture whose claim was refused.
        if (!kept->dragged) return;
        window.stop_propagation();
        // Began comes here too, since event.position may already differ from event.start.
        if (event.phase == GesturePhase::Began || event.phase == GesturePhase::Moved)
          drag(way, *kept, state, event.position);
        else
          end_drag(*kept, state, window);
      })
      .on_key_down([=, state = state](const KeyDownEvent& event, Window& window) {
        auto by = key_step(event.stroke, way, state.read());
        if (!by) return;
        // Reached only for keys that have a step, so the others travel on.
        window.stop_propagation();
        state.update([&](SliderState& it) { it.step_by(*by); });
      })
      .on_access_request([state = state](const AccessRequest& request) {
        state.update([&](SliderState& it) {
          if (request.action == AccessAction::Increment) it.step_by(it.keyboard_step());
          if (request.action == AccessAction::Decrement) it.step_by(-it.keyboard_step());
          auto* number = std::get_if<double>(&request.value);
          if (request.action == AccessAction::SetValue && number) it.set_number(*number);
        });
      });
}

}  // namespace ui_component::slider
