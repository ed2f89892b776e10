#include <algorithm>

#include "framework/window/window_impl.h"
#include "framework/window/window_scope.h"

// Drags: of values between elements, and of files from outside.

namespace framework {

const detail::ReactingNode* WindowImpl::pressed_drag() const {
  // The press may have changed what is shown: elements are found again by their id, and where
  // several share one, by their place.
  for (uint64_t key : press_->armed) {
    const detail::ReactingNode* found = nullptr;
    for (auto& node : shown_.nodes)
      if (node.key == key && node.on && node.on->drag.type &&
          (!found || node.bounds.contains(press_->position)))
        found = &node;
    if (found) return found;
  }
  return nullptr;
}

void WindowImpl::start_drag(const detail::ReactingNode& node) {
  press_->dragged = true;
  Point grabbed_at = press_->position - node.bounds.origin;
  Drag drag{.payload = node.on->drag, .grabbed_at = grabbed_at, .source = node.key};
  if (node.on->drag_view) drag.view = node.on->drag_view(grabbed_at, *this);
  drag_ = std::move(drag);
  hide_tooltip();
  hit_test();
  refresh();
}

const detail::ReactingNode* WindowImpl::drop_target() const {
  auto& frame = current();
  for (uint64_t hit : hits_) {
    auto& entry = frame.hitboxes[(hit & 0xffffff) - 1];
    auto& node = frame.nodes[entry.node];
    if (!entry.is_node || !node.on) continue;
    for (auto& drop : node.on->drops)
      if (drop.type == drag_->payload.type && (drop.drop || drop.over)) return &node;
  }
  return nullptr;
}

void WindowImpl::tell_drag_move(const MoveEvent& event) {
  tell_drag_place(event);
  if (drag_ && drag_->view) refresh();
}

void WindowImpl::tell_drag_place(const MoveEvent& event) {
  auto payload = drag_->payload;
  for (auto& node : shown_.nodes) {
    if (!node.on) continue;
    for (auto& drop : node.on->drops)
      if (drop.move && drop.type == payload.type)
        drop.move(payload.value, event, node.bounds, *this);
  }
}

bool WindowImpl::drop() {
  auto* target = drop_target();
  auto payload = std::move(drag_->payload);
  end_drag();
  if (!target) return false;
  for (auto& entry : target->on->drops)
    if (entry.drop && entry.type == payload.type) entry.drop(payload.value, *this);
  return true;
}

void WindowImpl::end_drag() {
  if (!drag_) return;
  drag_.reset();
  hit_test();
  refresh();
}

void WindowImpl::cancel_drag() {
  detail::WindowScope scope(id_);
  end_drag();
}

bool WindowImpl::files_dragged(const DraggedFiles& files, Point position) {
  detail::WindowScope scope(id_);
  if (!drag_ || !drag_->from_outside) {
    drag_ = Drag{.payload = {files, type_id<DraggedFiles>()}, .from_outside = true};
    refresh();
  }
  pointer_at(position, modifiers_);
  tell_drag_move({position, PointerButton::Left, modifiers_});
  return drag_ && drop_target();
}

void WindowImpl::files_left() {
  detail::WindowScope scope(id_);
  pointer_inside_ = false;
  end_drag();
}

bool WindowImpl::files_dropped(const DraggedFiles& files, Point position) {
  detail::WindowScope scope(id_);
  drag_ = Drag{.payload = {files, type_id<DraggedFiles>()}, .from_outside = true};
  pointer_at(position, modifiers_);
  return drop();
}

}  // namespace framework
