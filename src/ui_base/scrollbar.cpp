/*
 * Draws scrollbars over scrollable content and turns presses and drags on them into scroll
 * offsets. In each frame prepaint computes the bars from the scroll handle and from state kept
 * under the element's id; paint draws them and registers listeners that hold a copy of these bars.
 * The state is shared by pointer, so a drag or hover noted by one frame's listeners is seen by the
 * next frame. `ThumbMetrics` converts between offset and thumb position in both directions;
 * offsets run from 0 at the start down to minus the range.
 */
#include "ui_base/scrollbar.h"

#include <algorithm>
#include <array>

#include "framework/app.h"
#include "ui_base/motion/transition.h"

namespace ui_base::scrollbar {

using namespace framework;

namespace {

constexpr float kThickness = 6, kWideThickness = 8;
// Taken off both ends of the thumb's slot, so the drawn thumb is 8 shorter than the slot it moves
// with.
constexpr float kEndInset = 4;
// Applies to the slot before the insets: the drawn thumb is at least 40 long, unless the track
// itself is shorter than 48.
constexpr float kMinimumLength = 48;
constexpr float kEdgeGap = 3;
// Width of the strip that catches the pointer when the theme names none; it is wider than the
// thumb.
constexpr float kBarSize = 14;

struct State {
  // Empty until the first frame, so appearing does not count as scrolling.
  std::optional<Point> last_offset;
  std::optional<Instant> shown_until;
  std::optional<Axis> hovered;  ///< the bar under the pointer
  bool on_thumb = false;
  std::optional<Axis> dragged;
  float grabbed_at = 0;  ///< the pointer's place on the thumb
  Task<void> hide;

  // A dragged bar stays lit even when the pointer strays from it; a hovered one needs the pointer
  // on the thumb, not just on the track.
  bool is_lit(Axis axis) const { return dragged == axis || (hovered == axis && on_thumb); }
};
using StatePtr = std::shared_ptr<State>;

float along(Axis axis, Point point) {
  return axis == Axis::Vertical ? point.y : point.x;
}
float along(Axis axis, Size size) {
  return axis == Axis::Vertical ? size.height : size.width;
}

/// One bar as this frame draws it.
struct Bar {
  Axis axis;
  Bounds track, thumb;
  ThumbMetrics metrics;
  Hitbox hitbox;
  float opacity = 0;

  /// The pointer need not be exact: the thumb is narrow.
  bool is_on_thumb(Point at) const {
    float start = along(axis, thumb.origin), place = along(axis, at);
    return place >= start && place <= start + along(axis, thumb.size);
  }
};
using Bars = std::vector<Bar>;

// Takes a handle, not a reference, because the window may have gone by the time the coroutine
// resumes.
Task<void> refresh_after(Duration time, WindowHandle window) {
  co_await sleep_for(time);
  window.update([](Window& it) { it.refresh(); });
}

/// The bars stay for a while after the last movement.
void keep_shown(State& state, Window& window) {
  Duration delay = theme::Theme::current().scrollbar_hide_delay;
  state.shown_until = window.frame_time() + delay;
  // The extra 10ms puts the refresh past `shown_until`. A frame drawn before that moment would
  // still count the bar as shown, and no later one would be asked for to start the fade.
  state.hide = app().spawn(refresh_after(delay + 10ms, WindowHandle(window.id())));
}

void point_at(std::optional<Axis> bar, bool on_thumb, State& state, Window& window) {
  // Movement that changes neither bar nor thumb causes no redraw and does not extend the time
  // shown.
  if (bar == state.hovered && on_thumb == state.on_thumb) return;
  state.hovered = bar, state.on_thumb = on_thumb;
  keep_shown(state, window);
  window.refresh();
}

void drag_to(const Bar& bar, float thumb_start, const ScrollHandle& scroll) {
  auto offset = bar.metrics.offset_for(thumb_start);
  // Without travel there is no position to convert, and the scroll offset stays as it is.
  if (!offset) return;
  Point place = scroll.offset();
  (bar.axis == Axis::Vertical ? place.y : place.x) = *offset;
  scroll.set_offset(place);
}

void listen(const Bars& bars, const ScrollHandle& scroll, const StatePtr& state, Window& window) {
  window.on_event<PressEvent>([=](const PressEvent& event, Phase phase, Window& it) {
    if (phase != Phase::Bubble || event.button != PointerButton::Left) return;
    for (const Bar& bar : bars) {
      // A fully faded bar does not take the press, which goes on to what lies beneath.
      if (bar.opacity <= 0 || !it.is_hovered(bar.hitbox)) continue;
      float pointer = along(bar.axis, event.position);
      float start = along(bar.axis, bar.thumb.origin);
      float length = along(bar.axis, bar.thumb.size);
      state->dragged = bar.axis;
      // Kept for the whole drag: a thumb from 100 pressed at 110 is held at 10, so a pointer at
      // 150 brings it to 140.
      state->grabbed_at = pointer - start;
      // A press beside the thumb brings it to the pointer.
      if (state->grabbed_at < 0 || state->grabbed_at > length) {
        // Held by its middle: for a thumb 40 long and a press at 300, it starts at 280.
        state->grabbed_at = length / 2;
        drag_to(bar, pointer - state->grabbed_at, scroll);
      }
      it.stop_propagation();
      it.prevent_default();
      it.refresh();
    }
  });
  window.on_event<MoveEvent>([=](const MoveEvent& event, Phase phase, Window& it) {
    if (phase != Phase::Capture) return;
    // No hit test during a drag, so the thumb follows a pointer that has left the track. The hover
    // state is not touched until a move after the release.
    if (state->dragged) {
      for (const Bar& bar : bars)
        if (bar.axis == *state->dragged)
          drag_to(bar, along(bar.axis, event.position) - state->grabbed_at, scroll);
      it.refresh();
      return;
    }
    std::optional<Axis> hovered;
    bool on_thumb = false;
    for (const Bar& bar : bars)
      if (it.is_hovered(bar.hitbox)) hovered = bar.axis, on_thumb = bar.is_on_thumb(event.position);
    point_at(hovered, on_thumb, *state, it);
  });
  window.on_event<LeaveEvent>([=](const LeaveEvent&, Phase phase, Window& it) {
    if (phase == Phase::Capture) point_at({}, false, *state, it);
  });
  window.on_event<ReleaseEvent>([=](const ReleaseEvent&, Phase phase, Window& it) {
    if (phase != Phase::Capture || !state->dragged) return;
    state->dragged.reset();
    // `shown_until` may have run out during a long drag; without this the bar could fade at the
    // moment of release.
    keep_shown(*state, it);
    it.refresh();
  });
}

}  // namespace

float ThumbMetrics::thumb_start(float offset) const {
  // Clamped, so an offset beyond either end keeps the thumb within the track; a range of 0 puts it
  // at the start instead of dividing by zero.
  float ratio = range > 0 ? std::clamp(-offset / range, 0.f, 1.f) : 0;
  return track_start + ratio * travel + inset;
}

// Inverse of `thumb_start`. With a track from 0, inset 4, travel 300 and range 1200, a start of
// 154 gives (154 - 4) / 300 = 0.5, so -600.
std::optional<float> ThumbMetrics::offset_for(float start) const {
  if (travel <= 0) return std::nullopt;
  return -std::clamp((start - track_start - inset) / travel, 0.f, 1.f) * range;
}

// A viewport of 400, content of 1600 and a track of 400 give a slot of 100, a drawn length of 92,
// a travel of 300 and a range of 1200.
ThumbMetrics thumb_metrics(float track_start, float track, float viewport, float content,
                           float minimum_length) {
  track = std::max(track, 0.f);
  float thumb = content > 0 ? viewport / content * track : track;
  // The track has the last word over the minimum: content of 16000 in that example gives 10,
  // raised to 48, but a track of 30 gives 30 and a travel of 0, not a negative one.
  thumb = std::min(std::max(thumb, minimum_length), track);
  float inset = std::min(kEndInset, thumb / 2);
  return {track_start, inset, thumb - 2 * inset, track - thumb, content - viewport};
}

Element Scrollbar::render(Window&) const {
  // Captures a copy of the whole struct, since the closure runs after `render` has returned.
  auto prepaint = [it = *this](const Bounds& area, Window& window) {
    return window.with_state<StatePtr>(it.id, [&](StatePtr& state) {
      if (!state) state = std::make_shared<State>();
      const auto& look = theme::Theme::current();
      auto show = it.show.value_or(look.scrollbar_show);

      Point offset = it.scroll.offset();
      // Comparing with the previous frame notices scrolling whatever caused it. It precedes
      // `is_shown`, so the bar begins to appear in this very frame.
      if (state->last_offset && *state->last_offset != offset) keep_shown(*state, window);
      state->last_offset = offset;

      bool is_shown = show == theme::ScrollbarShow::Always || state->dragged || state->hovered ||
                      (state->shown_until && window.frame_time() < *state->shown_until);
      float opacity = motion::ValueTransition::animate(it.id, "opacity", is_shown ? 1 : 0,
                                                       {.duration = look.scrollbar_fade}, window);

      Size viewport = area.size;
      Point limit = it.scroll.max_offset();
      // An overflow of half a pixel or less, as rounding can leave, brings up no bar.
      bool has_vertical = it.axes != Axes::Horizontal && limit.y > 0.5f;
      bool has_horizontal = it.axes != Axes::Vertical && limit.x > 0.5f;
      float size = look.scrollbar_size.value_or(kBarSize);

      Bars bars;
      auto add = [&](Axis axis, const Bounds& track, float content) {
        Bar bar{.axis = axis, .track = track, .opacity = opacity};
        // Each axis has its own key, so the two bars widen independently under one id.
        float thickness = motion::ValueTransition::animate(
            it.id, axis == Axis::Vertical ? SharedString("vertical") : "horizontal",
            state->is_lit(axis) ? kWideThickness : kThickness, {.duration = look.scrollbar_fade},
            window);
        // The thumb's share comes from viewport and content, its length from the track, which is
        // shorter than the viewport when the other bar takes the corner.
        bar.metrics = thumb_metrics(along(axis, track.origin), along(axis, track.size),
                                    along(axis, viewport), content, kMinimumLength);
        float start = bar.metrics.thumb_start(along(axis, offset));
        if (axis == Axis::Vertical) {
          // Measured from the outer edge, so a lit thumb widens inwards: with the track's right
          // edge at 500, x goes from 491 to 489.
          float x = it.at_left ? track.left() + kEdgeGap : track.right() - kEdgeGap - thickness;
          bar.thumb = {{x, start}, {thickness, bar.metrics.length}};
        } else {
          float y = it.at_top ? track.top() + kEdgeGap : track.bottom() - kEdgeGap - thickness;
          bar.thumb = {{start, y}, {bar.metrics.length, thickness}};
        }
        // What lies beneath still gets the wheel.
        bar.hitbox = window.insert_hitbox(track);
        bars.push_back(bar);
      };
      if (has_horizontal) {
        float y = it.at_top ? area.top() : area.bottom() - size;
        // Leaves the corner to the vertical bar, which keeps the full height: 300 wide with a size
        // of 14 leaves 286.
        float length = area.size.width - (has_vertical ? size : 0);
        add(Axis::Horizontal, {{area.left(), y}, {length, size}}, viewport.width + limit.x);
      }
      if (has_vertical) {
        float x = it.at_left ? area.left() : area.right() - size;
        add(Axis::Vertical, {{x, area.top()}, {size, area.size.height}}, viewport.height + limit.y);
      }
      // Nobody would hear how it ends.
      if (bars.empty()) state->dragged.reset(), state->hovered.reset();
      return std::pair(state, std::move(bars));
    });
  };
  auto paint = [scroll = scroll](const Bounds&, const std::pair<StatePtr, Bars>& frame,
                                 Window& window) {
    const auto& [state, bars] = frame;
    const auto& look = theme::Theme::current();
    for (const Bar& bar : bars) {
      if (bar.opacity <= 0) continue;
      Hsla color =
          (state->is_lit(bar.axis) ? look.scrollbar_thumb_hover : look.scrollbar_thumb).color;
      float radius = std::min(bar.thumb.size.width, bar.thumb.size.height) / 2;
      window.set_cursor(bar.hitbox, Cursor::Arrow);
      window.paint(Quad{.bounds = bar.thumb,
                        .fill = color.faded(bar.opacity),
                        .radii = Corners<float>::all(radius)});
    }
    // Also when the bars have faded out: the move listener is what lets a hover bring them back.
    if (!bars.empty()) listen(bars, scroll, state, window);
  };
  // As an element of its own it hears presses before the content that it covers.
  return div().id(id).absolute().inset(0).child(
      canvas(std::move(prepaint), std::move(paint)).absolute().inset(0));
}

}  // namespace ui_base::scrollbar
