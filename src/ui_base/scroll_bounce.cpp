#include "ui_base/scroll_bounce.h"

#include <cmath>

#include "framework/app.h"
#include "framework/elements.h"
#include "framework/window.h"
#include "ui_base/overscroll.h"

namespace ui_base::scroll_bounce {

using namespace framework;

namespace {

/// How far the content is pulled, from frame to frame.
struct Pull : Model {
  overscroll::Overscroll spring;
  Point touched_at;

  /// One step of a gesture over the content.
  void follow(GesturePhase phase, Point by, const ScrollHandle& scroll, Window& window) {
    if (std::abs(by.x) > std::abs(by.y) || scroll.max_offset().y <= 0) return;
    // Fingers that only touch may go on sideways, which concerns what lies inside.
    if (by.y != 0) {
      if (!window.claim_gesture(entity_id())) return;
      window.stop_propagation();
    }
    float height = scroll.viewport().size.height;
    if (spring.on_wheel(phase, by.y, height, app().now(), scroll)) window.refresh();
  }
};

/// Moves its content by the pull; it takes no room of its own.
class PulledNode final : public ElementNode {
 public:
  PulledNode(Element content, Entity<Pull> pull)
      : content_(std::move(content)), pull_(std::move(pull)) {}

  LayoutId request_layout(Window& window) override { return content_.request_layout(window); }
  void prepaint(const Bounds&, Window& window) override {
    float by = pull_.update([&](Pull& it) {
      if (it.spring.is_moving() && it.spring.step(window.frame_time()))
        window.request_animation_frame();
      return std::round(it.spring.displayed());
    });
    window.with_offset({0, by}, [&] { content_.prepaint(window); });
  }
  void paint(const Bounds&, Window& window) override { content_.paint(window); }

 private:
  Element content_;
  Entity<Pull> pull_;
};

}  // namespace

Element ScrollBounce::render(Window& window) const {
  auto pull = window.keyed_entity<Pull>(id.child("pull"));
  auto area = div().id(id).clip().refine(style);
  area.child(Element(static_cast<ElementNode*>(make_node<PulledNode>(content, pull))));
  if (!enabled || app().reduced_motion()) {
    pull.update([](Pull& it) { it.spring.reset(); });
    return area;
  }
  // Before the content, which would stop at its end.
  auto& on = area.interactivity();
  on.listen<WheelEvent>([pull, scroll = scroll](const WheelEvent& event, Window& it) {
      if (event.modifiers.shift) return;  // sideways
      if (event.in_lines) return pull.update([](Pull& state) { state.spring.reset(); });
      pull.update([&](Pull& state) { state.follow(event.phase, event.delta, scroll, it); });
    }).phase = Phase::Capture;
  on.listen<TouchEvent>([pull, scroll = scroll](const TouchEvent& event, Window& it) {
      if (event.is_hold) return;
      pull.update([&](Pull& state) {
        Point from = event.phase == GesturePhase::Began ? event.start : state.touched_at;
        state.touched_at = event.position;
        state.follow(event.phase, event.position - from, scroll, it);
      });
    }).phase = Phase::Capture;
  return area;
}

}  // namespace ui_base::scroll_bounce
