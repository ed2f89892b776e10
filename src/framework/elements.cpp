/*
 * Provides elements that draw through callbacks, float above or beside the page, or change over
 * time. Each is a node in the frame's arena that wraps a child or callbacks and decides when and
 * where these run. Deferred and anchored nodes take a finished child, while an animated one builds
 * its content anew in each layout phase from a start time kept in the window's state.
 */
#include "framework/elements.h"

#include "framework/container_node.h"

namespace framework {

// --- Canvas --------------------------------------------------------------------------------------

struct Canvas::Node : ElementNode {
  LayoutId request_layout(Window& window) override { return window.request_layout(style, {}); }
  void prepaint(const Bounds& bounds, Window& window) override {
    // A hidden canvas still gets its `prepare` call and only skips painting; with display none,
    // both callbacks are skipped.
    if (style.display != Display::None && prepare) prepare(bounds, window);
  }
  void paint(const Bounds& bounds, Window& window) override {
    if (style.hidden || style.display == Display::None) return;
    paint_box(style, bounds, window, [&] {
      if (draw) with_text_style_of(style, window, [&] { draw(bounds, window); });
    });
  }
  Style style;
  std::function<void(const Bounds&, Window&)> prepare, draw;
};

Canvas::Canvas(std::function<void(const Bounds&, Window&)> prepaint,
               std::function<void(const Bounds&, Window&)> paint)
    : node_(make_node<Node>()) {
  node_->prepare = std::move(prepaint);
  node_->draw = std::move(paint);
}
Canvas::operator Element() const {
  return Element(node_);
}
Style& Canvas::style_ref() {
  return node_->style;
}

// --- Floating elements ---------------------------------------------------------------------------

namespace {

// The child takes part in the layout where it stands, but prepaint hands it to the window instead
// of running it. Its stage lives in the node, which the copied handle shares, so `paint` must not
// run it again.
struct DeferredNode : ElementNode {
  DeferredNode(Element child, int priority) : child(child), priority(priority) {}
  LayoutId request_layout(Window& window) override { return child.request_layout(window); }
  void prepaint(const Bounds&, Window& window) override { window.defer_draw(child, {}, priority); }
  void paint(const Bounds&, Window&) override {}

  Element child;
  int priority;
};

struct AnchoredNode : ElementNode {
  AnchoredNode(AnchorOptions options, Element child) : options(options), child(child) {}

  /// Only marks a place: the child may be larger than everything around it.
  LayoutId request_layout(Window& window) override {
    // The child's box is not passed on as a child of the mark, so it does not affect the layout
    // around it. `layout_as_root` later finds the request made and only computes.
    child.request_layout(window);
    return window.request_layout(style().absolute(), {});
  }

  void prepaint(const Bounds& mark, Window& window) override {
    Size view = window.viewport_size();
    float margin = options.margin;
    Size size = child.layout_as_root(
        {std::max(0.0f, view.width - 2 * margin), std::max(0.0f, view.height - 2 * margin)},
        window);
    Point at = options.position.value_or(mark.origin);
    bool ends_x = options.corner == Corner::TopRight || options.corner == Corner::BottomRight;
    bool ends_y = options.corner == Corner::BottomLeft || options.corner == Corner::BottomRight;
    child.prepaint_at({place(at.x, options.offset.x, size.width, view.width, ends_x),
                       place(at.y, options.offset.y, size.height, view.height, ends_y)},
                      window);
  }
  void paint(const Bounds&, Window& window) override { child.paint(window); }

  // Finds the start on one axis, so x and y flip independently. With view 800, margin 8, at 780,
  // offset 4 and size 100, the normal start 784 would end at 884, past 792; the flipped start 780
  // - 4 - 100 = 676 fits. Without `flip`, 784 is pushed back to 692. `std::clamp` would not do, as
  // its bounds cross when the child is too large.
  float place(float at, float offset, float size, float view, bool ends_there) const {
    float normal = ends_there ? at + offset - size : at + offset;
    auto fits = [&](float start) {
      return start >= options.margin && start + size <= view - options.margin;
    };
    if (options.flip && !fits(normal)) {
      float flipped = ends_there ? at - offset : at - offset - size;
      if (fits(flipped)) return flipped;
    }
    // Too large for the window, it shows its start.
    return std::max(std::min(normal, view - options.margin - size), options.margin);
  }

  AnchorOptions options;
  Element child;
};

}  // namespace

Element deferred(Element child, int priority) {
  return Element(make_node<DeferredNode>(child, priority));
}
Element anchored(AnchorOptions options, Element child) {
  return Element(make_node<AnchoredNode>(options, child));
}

// --- Animation -----------------------------------------------------------------------------------

float ease_linear(float t) {
  return t;
}
float ease_in_out(float t) {
  // Both halves meet at 0.5: 0.25 gives 0.125, and 0.75 gives 0.875.
  return t < 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t);
}
float ease_out(float t) {
  return 1 - (1 - t) * (1 - t);
}

namespace {

struct AnimatedNode : ElementNode {
  AnimatedNode(ElementId id, Animation animation, std::function<Element(float)> build)
      : own_id(std::move(id)), animation(std::move(animation)), build(std::move(build)) {}
  ElementId id() const override { return own_id; }

  struct Start {
    std::optional<Instant> time;
  };
  LayoutId request_layout(Window& window) override {
    Instant now = window.frame_time();
    // The first frame stores its time under the element's id path, so later frames, with new
    // nodes, measure from the same start.
    Instant start = window.with_state<Start>(
        "animation", [&](Start& kept) { return kept.time ? *kept.time : kept.time.emplace(now); });
    float progress = 1;
    if (animation.duration > Duration::zero())
      progress = std::max(0.0f, std::chrono::duration<float>(now - start) /
                                    std::chrono::duration<float>(animation.duration));
    // Keeps the fraction of the current round: 500 ms into a 200 ms animation is 2.5, so 0.5.
    if (animation.repeats) progress -= std::floor(progress);
    // Without this request nothing here would ask for the next step; a finished animation stops
    // asking.
    if (animation.repeats || progress < 1) window.request_animation_frame();
    // A late frame can be past 1, where the easing curves turn back: `ease_out(1.5)` would give
    // 0.75.
    content = build(animation.easing(std::min(progress, 1.0f)));
    return content.request_layout(window);
  }
  void prepaint(const Bounds&, Window& window) override { content.prepaint(window); }
  void paint(const Bounds&, Window& window) override { content.paint(window); }

  ElementId own_id;
  Animation animation;
  std::function<Element(float)> build;
  Element content;
};

}  // namespace

Element animated(ElementId id, Animation animation, std::function<Element(float progress)> build) {
  return Element(make_node<AnimatedNode>(std::move(id), std::move(animation), std::move(build)));
}

}  // namespace framework
