#include "framework/scroll.h"

#include "framework/scroller.h"
#include "framework/window.h"

namespace framework {

// --- Handles -------------------------------------------------------------------------------------

ScrollHandle::ScrollHandle() : state_(std::make_shared<ContainerScroll>()) {}

void ScrollHandle::show_child(size_t index) const {
  if (auto* scroll = dynamic_cast<ContainerScroll*>(state_.get())) scroll->wanted_child = index;
}

// --- Scrolling -----------------------------------------------------------------------------------

namespace {

/// -0 would differ from 0 in comparisons of what is painted.
float within(float offset, float limit) {
  return offset < 0 && limit > 0 ? std::max(offset, -limit) : 0.0f;
}

/// The least motion that brings [start, end) into [0, room); the start wins if it is too long.
float motion_into(float start, float end, float room) {
  if (start < 0 || end - start > room) return -start;
  return end > room ? room - end : 0;
}

}  // namespace

void Scroller::attach(Window& window, uint64_t key, detail::Interactivity& on) {
  if (!handle)
    handle = window.with_state<ScrollHandle>(ElementId("scroll", key),
                                             [](ScrollHandle& kept) { return kept; });

  // Names the scrolled area when several want the same gesture.
  EntityId owner{static_cast<uint32_t>(key), static_cast<uint32_t>(key >> 32) | 1u << 31};
  auto move = [state = handle->state(), x = x, y = y, owner](Point by, Window& window) {
    if (!y && by.x == 0) by.x = by.y;  // a plain wheel moves what only scrolls sideways
    Point limit = state->max_offset(), before = state->offset();
    Point after{x ? within(before.x + by.x, limit.x) : before.x,
                y ? within(before.y + by.y, limit.y) : before.y};
    // At its end it leaves the wheel to the areas around it.
    if (after == before || !window.claim_gesture(owner)) return;
    state->set_offset(after);
    window.stop_propagation();
    window.refresh();
  };
  float line_height = window.text_style().line_height;
  on.listen<WheelEvent>([move, line_height](const WheelEvent& event, Window& window) {
    Point by = event.pixels(line_height);
    if (event.modifiers.shift && by.x == 0) std::swap(by.x, by.y);
    move(by, window);
  });
  on.listen<TouchEvent>([move, last = Point()](const TouchEvent& event, Window& window) mutable {
    if (event.is_hold) return;
    Point from = event.phase == GesturePhase::Began ? event.start : last;
    last = event.position;
    move(event.position - from, window);
  });
}

Point Scroller::update(const Window& window, const Bounds& view, Size content,
                       FunctionRef<Bounds(size_t child)> child_bounds) {
  if (ContainerScroll* own = own_state()) {
    own->view = view;
    // Edges are rounded to pixels: what just fits may seem to be larger than its area.
    auto beyond = [pixel = 1 / window.scale_factor()](float content, float view) {
      return content - view < pixel ? 0 : content - view;
    };
    own->limit = {x ? beyond(content.width, view.size.width) : 0,
                  y ? beyond(content.height, view.size.height) : 0};
    if (own->wanted_child)
      show(child_bounds(*std::exchange(own->wanted_child, std::nullopt)), view);
  }
  Point offset = state().offset(), limit = state().max_offset();
  Point inside{within(offset.x, limit.x), within(offset.y, limit.y)};
  if (inside != offset) state().set_offset(inside);
  return inside;
}

void Scroller::show(const Bounds& bounds, const Bounds& view) {
  Point offset = state().offset();
  Bounds seen = bounds.moved(offset);
  if (x) offset.x += motion_into(seen.left(), seen.right(), view.size.width);
  if (y) offset.y += motion_into(seen.top(), seen.bottom(), view.size.height);
  state().set_offset(offset);
}

void Scroller::prepaint(Window& window, const Bounds& view, FunctionRef<void()> content) {
  auto others = window.take_reveal();
  content();
  if (auto wanted = window.take_reveal())
    follow_reveal(window, *wanted, view);
  else if (others)
    window.reveal(*others);
}

void Scroller::follow_reveal(Window& window, const Bounds& wanted, const Bounds& view) {
  Point before = state().offset();
  show(wanted.moved(-view.origin - before), view);
  Point limit = state().max_offset(), after = state().offset();
  after = {within(after.x, limit.x), within(after.y, limit.y)};
  state().set_offset(after);
  if (after != before) window.refresh();
  window.reveal(wanted.moved(after - before).intersect(view));
}

}  // namespace framework
