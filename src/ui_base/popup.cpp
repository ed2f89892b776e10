/*
 * Places floating content beside an anchor and keeps it inside the window. A popup's container
 * writes its bounds into a shared value during layout, and the overlay beside it becomes a
 * deferred node that reads them in prepaint. There the content is measured, `place` picks side and
 * position, `settle` may move it, and `on_placed` hears the result. The anchor must therefore be
 * filled in before the overlay's prepaint.
 */
#include "ui_base/popup.h"

#include "framework/elements.h"
#include "framework/window.h"
#include "ui_base/init.h"

namespace ui_base::popup {

using namespace framework;
using enum OverlaySide;

namespace {

OverlaySide opposite(OverlaySide side) {
  switch (side) {
    case Top:
      return Bottom;
    case Bottom:
      return Top;
    case Left:
      return Right;
    case Right:
      break;
  }
  return Left;
}

bool is_vertical(OverlaySide side) {
  return side == Top || side == Bottom;
}

// Space between the anchor's edge and the limit on that side; an anchor that reaches past the
// limit has 0, not a negative amount.
float room_at(OverlaySide side, const Bounds& anchor, const Bounds& limits) {
  float room = 0;
  if (side == Top) room = anchor.top() - limits.top();
  if (side == Bottom) room = limits.bottom() - anchor.bottom();
  if (side == Left) room = anchor.left() - limits.left();
  if (side == Right) room = limits.right() - anchor.right();
  return std::max(room, 0.0f);
}

// Compares sizes only across the chosen side. Content 200 high that prefers Bottom, with 120 below
// and 300 above, goes to Top; with 120 below and 80 above it fits neither and stays at Bottom.
OverlaySide choose_side(const Bounds& anchor, Size content, const Placement& placement,
                        const Bounds& limits) {
  OverlaySide side = placement.side, other = opposite(side);
  if (!placement.flips) return side;
  float needed = is_vertical(side) ? content.height : content.width;
  float room = room_at(side, anchor, limits), beyond = room_at(other, anchor, limits);
  if (room >= needed) return side;
  if (beyond >= needed) return other;
  // Neither: the larger one, and below rather than above.
  return beyond > room || (beyond == room && side == Top) ? other : side;
}

// For an anchor from 100 with length 80 and content of 200, Start gives 100, Center 100 + (80 -
// 200) / 2 = 40 and End -20. `place` pushes such values back inside the limits.
float align(OverlayAlign align, float start, float length, float content) {
  if (align == OverlayAlign::Center) return start + (length - content) / 2;
  return align == OverlayAlign::End ? start + length - content : start;
}

struct OverlayNode : ElementNode {
  explicit OverlayNode(PlacedOverlay overlay) : overlay(std::move(overlay)) {}

  LayoutId request_layout(Window& window) override {
    // The layout id is not passed on as a child below, so the container's layout does not count
    // the content; its size is found in prepaint.
    overlay.content.request_layout(window);
    return window.request_layout(style().absolute(), {});
  }
  void prepaint(const Bounds&, Window& window) override {
    Size view = window.viewport_size();
    float margins = 2 * overlay.placement.margin;
    // A window 800 wide with a margin of 8 offers 784; one narrower than both margins offers 0.
    Size room{std::max(0.0f, view.width - margins), std::max(0.0f, view.height - margins)};
    Size size = overlay.content.layout_as_root({room.width, room.height}, window);
    PlacedBounds placed = place(*overlay.anchor, size, overlay.placement, view);
    // Comes after the clamping in `place`, so nothing corrects this origin again, and before
    // `on_placed`, which thus reports the final one.
    if (overlay.settle) placed.bounds.origin = overlay.settle(placed.bounds);
    if (overlay.on_placed) overlay.on_placed(placed);
    overlay.content.prepaint_at(placed.bounds.origin, window);
  }
  void paint(const Bounds&, Window& window) override { overlay.content.paint(window); }

  PlacedOverlay overlay;
};

}  // namespace

PlacedBounds place(const Bounds& anchor, Size content, const Placement& placement, Size window) {
  Bounds limits = Bounds{{}, window}.expand(-placement.margin);
  if (placement.boundary) {
    const Bounds& inner = *placement.boundary;
    // The overlap of window and boundary: the stricter edge wins on each side.
    limits = Bounds::from_edges(
        std::max(limits.left(), inner.left()), std::max(limits.top(), inner.top()),
        std::min(limits.right(), inner.right()), std::min(limits.bottom(), inner.bottom()));
  }

  OverlaySide side = choose_side(anchor, content, placement, limits);
  OverlayAlign along = placement.align;
  // Only the horizontal alignment follows the reading direction; beside the anchor, Start remains
  // the top.
  if (is_vertical(side) && is_right_to_left() && along != OverlayAlign::Center)
    along = along == OverlayAlign::Start ? OverlayAlign::End : OverlayAlign::Start;
  // Aligns on both axes first; the chosen side then overwrites the one that leads away from the
  // anchor.
  Point at{align(along, anchor.left(), anchor.size.width, content.width),
           align(along, anchor.top(), anchor.size.height, content.height)};
  if (side == Top) at.y = anchor.top() - content.height - placement.gap;
  if (side == Bottom) at.y = anchor.bottom() + placement.gap;
  if (side == Left) at.x = anchor.left() - content.width - placement.gap;
  if (side == Right) at.x = anchor.right() + placement.gap;

  // The lower limit is applied last, so it wins for oversized content: 900 wide within 8 to 792 is
  // first pulled to at most -108, then set to 8.
  at.x = std::max(std::min(at.x, limits.right() - content.width), limits.left());
  at.y = std::max(std::min(at.y, limits.bottom() - content.height), limits.top());
  return {{{std::round(at.x), std::round(at.y)}, content}, side};
}

// Moves itself into the node, so an overlay is used up by rendering; the priority is copied out
// beforehand.
Element PlacedOverlay::render(Window&) {
  content = div().block_pointer().child(content);
  int above = priority;
  return deferred(Element(make_node<OverlayNode>(std::move(*this))), above);
}

Element Popup::render(Window&) {
  if (!content) return container;
  // Shared because the layout callback writes it after this method has returned, and the overlay's
  // node reads it later still.
  auto anchor = std::make_shared<Bounds>();
  return container.on_layout([anchor](const Bounds& bounds, Window&) { *anchor = bounds; })
      .child(PlacedOverlay{.content = content,
                           .anchor = anchor,
                           .placement = placement,
                           .on_placed = std::move(on_placed),
                           .priority = priority});
}

}  // namespace ui_base::popup
