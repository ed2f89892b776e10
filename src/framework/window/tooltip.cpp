#include <algorithm>
#include <cmath>

#include "framework/tooltip.h"
#include "framework/window/window_impl.h"

// Tooltips: one at a time, beside the element that it explains. It comes after the pointer has been
// there for a while; while one is there, that of a neighbour takes its place at once. A press, a
// key or the wheel silences an element until the pointer comes again.

namespace framework {
namespace {

constexpr Duration kShowDelay = 500ms;
constexpr Duration kHideDelay = 300ms;
constexpr Duration kEnterTime = 150ms;
constexpr Duration kSlideTime = 200ms;
constexpr float kRise = 4;
constexpr float kGap = 6;
constexpr float kMargin = 4;
constexpr float kNear = 100;     // of a large element, what lies this near to the pointer counts
constexpr float kSameLine = 10;  // neighbours stand at the same height, more or less

float ease_out_cubic(float t) {
  return 1 - std::pow(1 - t, 3.0f);
}
float ease_in_out_cubic(float t) {
  return t < 0.5f ? 4 * t * t * t : 1 - std::pow(2 - 2 * t, 3.0f) / 2;
}

}  // namespace

void WindowImpl::update_tooltip() {
  if (press_ || drag_) return;
  uint64_t owner = 0;
  for (uint64_t hit : hits_) {
    auto request = std::ranges::find(shown_.tooltips, hit, &detail::TooltipRequest::hitbox);
    if (request == shown_.tooltips.end()) continue;
    owner = request->key;
    break;
  }
  if (owner == tooltip_.owner) return;
  // Nobody pointed at what came to lie under a resting pointer.
  if (owner && !tooltip_.shown && app_.now() - tooltip_.moved > kShowDelay) return;
  tooltip_.owner = owner;
  uint64_t turn = ++tooltip_.turn;
  if (owner && tooltip_.shown) return show_tooltip(owner);
  if (!owner && !tooltip_.shown) return;
  app_.executor()->post_at(app_.now() + (owner ? kShowDelay : kHideDelay),
                           [&app = app_, id = id_, turn, owner] {
                             auto* window = app.find_window(id);
                             if (window && window->tooltip_.turn == turn)
                               window->show_tooltip(owner);
                           });
}

void WindowImpl::show_tooltip(uint64_t owner) {
  tooltip_.before = tooltip_.shown ? std::optional(tooltip_.anchor) : std::nullopt;
  tooltip_.size_before = tooltip_.size;
  tooltip_.shown = owner;
  tooltip_.pointer = pointer_;
  tooltip_.since = app_.now();
  refresh();
}

void WindowImpl::hide_tooltip() {
  ++tooltip_.turn;
  if (tooltip_.shown) show_tooltip(0);
}

void WindowImpl::add_tooltip() {
  if (!tooltip_.shown) return;
  auto request = std::ranges::find(next_.tooltips, tooltip_.shown, &detail::TooltipRequest::key);
  if (request == next_.tooltips.end() || !request->hitbox) {
    tooltip_.shown = 0;
    return;
  }
  Point pointer = tooltip_.pointer;
  Bounds all = next_.hitboxes[(request->hitbox & 0xffffff) - 1].box.bounds;
  Bounds anchor = all.intersect(Bounds{pointer, {}}.expand(kNear));
  if (anchor.is_empty()) anchor = all;
  tooltip_.anchor = anchor;

  bool slides = tooltip_.before && std::abs(tooltip_.before->top() - anchor.top()) < kSameLine;
  Duration time = slides ? kSlideTime : kEnterTime;
  float progress = app_.reduced_motion()
                       ? 1
                       : std::chrono::duration<float>(frame_time_ - tooltip_.since) /
                             std::chrono::duration<float>(time);
  if (progress < 1) request_animation_frame();
  progress = std::clamp(progress, 0.0f, 1.0f);
  Point away;
  if (slides)
    away.x = (tooltip_.before->center().x - anchor.center().x) * (1 - ease_in_out_cubic(progress));
  else
    away.y = kRise * (1 - ease_out_cubic(progress));

  auto& node = next_.nodes[request->node];
  auto before = std::exchange(context_.view, node.view);
  // A copy: building it may ask for more tooltips.
  auto build = request->build ? request->build : node.on->tooltip;
  if (slides && progress < 1) {
    // It grows or shrinks on its way.
    const Size from = tooltip_.size_before;
    const Size to = build(*this).layout_as_root(
        {AvailableSpace::max_content(), AvailableSpace::max_content()}, *this);
    const float way = ease_in_out_cubic(progress);
    if (from != to)
      value<TooltipSize>().on_way = {from.width + (to.width - from.width) * way,
                                     from.height + (to.height - from.height) * way};
    tooltip_.size = to;
  }
  auto content = div().opacity(slides ? 1 : ease_out_cubic(progress)).child(build(*this));
  const bool is_on_way = std::exchange(value<TooltipSize>().on_way, std::nullopt).has_value();
  add_overlay(content, [&](Size size) {
    if (!is_on_way) tooltip_.size = size;
    Point at{anchor.center().x - size.width / 2, anchor.top() - kGap - size.height};
    if (at.y < kMargin) at.y = anchor.bottom() + kGap;
    at.x = std::max(std::min(at.x, next_.size.width - kMargin - size.width), kMargin);
    at.y = std::max(std::min(at.y, next_.size.height - kMargin - size.height), kMargin);
    return Point{std::round(at.x), std::round(at.y)} + away;
  });
  context_.view = before;
}

}  // namespace framework
