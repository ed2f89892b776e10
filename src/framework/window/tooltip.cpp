#include <algorithm>

#include "framework/window/window_impl.h"

// Tooltips: shown after the pointer has rested, gone when it leaves or something is pressed.

namespace framework {
namespace {

constexpr Duration kTooltipDelay = 500ms;
constexpr float kTooltipGap = 20;  // keeps it clear of the pointer
constexpr float kTooltipMargin = 4;

}  // namespace

void WindowImpl::update_tooltip() {
  uint64_t key = 0;
  if (!press_ && !drag_)
    for (uint64_t hit : hits_) {
      auto request = std::ranges::find(shown_.tooltips, hit, &detail::TooltipRequest::hitbox);
      if (request == shown_.tooltips.end()) continue;
      key = request->key;
      break;
    }
  bool rests = key == tooltip_.key && pointer_ == tooltip_.position;
  if (rests || (key == tooltip_.key && (tooltip_.visible || tooltip_.silenced))) return;
  if (key != tooltip_.key) {
    hide_tooltip();
    tooltip_.silenced = false;
  }
  tooltip_.key = key;
  tooltip_.position = pointer_;
  uint64_t turn = ++tooltip_.turn;
  if (!key) return;
  app_.executor()->post_at(app_.now() + kTooltipDelay, [&app = app_, id = id_, turn] {
    auto* window = app.find_window(id);
    if (!window || window->tooltip_.turn != turn) return;
    window->tooltip_.visible = true;
    window->refresh();
  });
}

void WindowImpl::hide_tooltip() {
  ++tooltip_.turn;
  tooltip_.silenced = true;
  if (std::exchange(tooltip_.visible, false)) refresh();
}

void WindowImpl::add_tooltip() {
  if (!tooltip_.visible) return;
  auto request = std::ranges::find(next_.tooltips, tooltip_.key, &detail::TooltipRequest::key);
  if (request == next_.tooltips.end()) {
    tooltip_.visible = false;
    return;
  }
  auto& node = next_.nodes[request->node];
  auto before = std::exchange(context_.view, node.view);
  // A copy: building it may ask for more tooltips.
  auto build = request->build ? request->build : node.on->tooltip;
  add_overlay(build(*this), [&](Size size) {
    Point at = tooltip_.position + Point{0, kTooltipGap};
    if (at.y + size.height > next_.size.height - kTooltipMargin)
      at.y = tooltip_.position.y - kTooltipMargin - size.height;
    at.x = std::min(at.x, next_.size.width - kTooltipMargin - size.width);
    return Point{std::max(at.x, kTooltipMargin), std::max(at.y, kTooltipMargin)};
  });
  context_.view = before;
}

}  // namespace framework
