#include <algorithm>

#include "framework/window/window_impl.h"

// Elements that react: their place in the tree, their hitboxes, and how they look right now.

namespace framework {
namespace {

bool has(const std::vector<uint64_t>& keys, uint64_t key) {
  return std::ranges::find(keys, key) != keys.end();
}

bool looks_different_hovered(const detail::Interactivity& on) {
  return on.hover_style || !on.group.empty();
}

bool hears_pointer(const detail::Interactivity& on) {
  if (on.blocks_pointer || on.focus || on.area != WindowArea::None || on.tooltip || on.drag.type ||
      on.pressed_style || looks_different_hovered(on) || !on.drops.empty())
    return true;
  return std::ranges::any_of(on.listeners, [](auto& it) {
    return it.event != type_id<KeyDownEvent>() && it.event != type_id<KeyUpEvent>() &&
           it.event != type_id<ModifiersEvent>() && it.event != type_id<AccessRequest>();
  });
}

}  // namespace

// --- Phase by phase ------------------------------------------------------------------------------

void WindowImpl::open_element(const ElementPlace& place, const detail::Interactivity* on) {
  scopes_.push_back({context_, groups_.size()});
  context_.path = place.path;
  if (on && !on->group.empty()) groups_.push_back({on->group, place.key});
}

void WindowImpl::end_element() {
  context_ = scopes_.back().context;
  groups_.resize(scopes_.back().groups);
  scopes_.pop_back();
}

void WindowImpl::begin_layout(ElementPlace& place, const ElementId& id, detail::Interactivity* on,
                              Style& style) {
  place.path = add_path(id);
  place.key = next_.paths[place.path].key;
  open_element(place, on);
  if (!on) return;
  if (on->focusable && !on->focus) {
    StateAccess access(*this, "focus", type_id<FocusHandle>());
    if (!access.slot().has_value()) access.slot() = FocusHandle::create();
    on->focus = std::any_cast<FocusHandle&>(access.slot());
  }
  apply_looks(place.key, *on, style);
}

void WindowImpl::begin_prepaint(ElementPlace& place, std::unique_ptr<detail::Interactivity> on,
                                const Bounds& bounds, const Style& style) {
  open_element(place, on.get());
  place.node = static_cast<uint32_t>(next_.nodes.size());
  context_.hidden |= style.hidden;
  context_.ignores_pointer |= on && on->ignores_pointer;

  detail::ReactingNode node{.key = place.key,
                            .parent = context_.node,
                            .path = place.path,
                            .layer = context_.layer,
                            .view = context_.view,
                            .bounds = bounds,
                            .hidden = context_.hidden};
  context_.node = place.node;
  bool hears = on && hears_pointer(*on);
  if (hears || style.has(Style::Property::cursor)) {
    node.hitbox = insert_hitbox(
        bounds, on && on->blocks_pointer ? HitboxKind::BlocksPointer : HitboxKind::Normal);
    if (node.hitbox.id) {
      auto& entry = next_.hitboxes.back();
      entry.is_node = true;
      entry.redraws = on && looks_different_hovered(*on);
    }
  }
  if (on && on->focus && on->focus == focused_ && std::exchange(reveals_focus_, false))
    reveal(bounds.expand(4));  // with the ring around it
  if (on && on->tooltip) next_.tooltips.push_back({place.key, node.hitbox.id, {}, place.node});
  if (on && on->access && on->access->role != Role::None && !context_.hidden) {
    next_.access.push_back({.parent = context_.access, .node = place.node});
    context_.access = static_cast<uint32_t>(next_.access.size() - 1);
  }
  node.on = std::move(on);
  next_.nodes.push_back(std::move(node));
}

void WindowImpl::begin_paint(const ElementPlace& place, Style& style) {
  auto& node = next_.nodes[place.node];
  open_element(place, node.on.get());
  context_.node = place.node;
  if (node.on) apply_looks(place.key, *node.on, style);
  if (style.has(Style::Property::cursor)) set_cursor(node.hitbox, style.cursor);
}

void WindowImpl::apply_looks(uint64_t key, const detail::Interactivity& on, Style& style) const {
  bool pressed_anything = press_ && press_->button == PointerButton::Left && !drag_;
  auto is_hovered = [&](uint64_t who) { return !drag_ && has(hovered_keys_, who); };
  auto is_pressed = [&](uint64_t who) { return pressed_anything && has(press_->armed, who); };

  for (auto& look : on.group_styles) {
    auto group = std::find_if(groups_.rbegin(), groups_.rend(),
                              [&](auto& it) { return it.name == look.group; });
    if (group != groups_.rend() && is_hovered(group->key)) style.merge(look.style);
  }
  if (on.hover_style && is_hovered(key)) style.merge(*on.hover_style);
  if (on.focus_style && keyboard_used_ && on.focus && on.focus == focused_)
    style.merge(*on.focus_style);
  if (on.pressed_style && is_pressed(key)) style.merge(*on.pressed_style);
  if (!drag_) return;
  if (on.drag_style && drag_->source == key) style.merge(*on.drag_style);
  if (drag_->target != key) return;
  for (auto& entry : on.drops)
    if (entry.over && entry.type == drag_->payload.type) style.merge(*entry.over);
}

// --- Hitboxes ------------------------------------------------------------------------------------

Hitbox WindowImpl::insert_hitbox(const Bounds& bounds, HitboxKind kind) {
  Hitbox box{0, bounds.intersect(mask_)};
  if (context_.ignores_pointer || context_.hidden || box.bounds.is_empty()) return box;
  // Ids of another frame are never found.
  box.id = next_.number << 24 | (next_.hitboxes.size() + 1);
  next_.hitboxes.push_back(
      {.box = box, .node = context_.node, .layer = context_.layer, .kind = kind});
  return box;
}

void WindowImpl::hit_test() {
  auto& frame = drawing_ ? next_ : shown_;
  hits_.clear();
  hovered_keys_.clear();
  if (!pointer_inside_) return;

  std::vector<const detail::HitboxEntry*> under;
  for (auto& entry : frame.hitboxes)
    if (entry.box.bounds.contains(pointer_)) under.push_back(&entry);
  std::ranges::stable_sort(under, {}, [&](auto* it) { return frame.layer_ranks[it->layer]; });
  for (auto it = under.rbegin(); it != under.rend(); ++it) {
    hits_.push_back((*it)->box.id);
    if ((*it)->is_node && (*it)->redraws) hovered_keys_.push_back(frame.nodes[(*it)->node].key);
    if ((*it)->kind == HitboxKind::BlocksPointer) break;
  }
  if (drag_) {
    auto* target = drop_target();
    drag_->target = target ? target->key : 0;
  }
}

bool WindowImpl::is_hovered(const Hitbox& hitbox) const {
  if (!hitbox.id) return false;
  // Whoever asks while painting looks different when the answer changes.
  if (painting_) {
    size_t index = (hitbox.id & 0xffffff) - 1;
    if (hitbox.id >> 24 == next_.number && index < next_.hitboxes.size())
      next_.hitboxes[index].redraws = true;
  }
  return has(hits_, hitbox.id);
}

std::vector<uint64_t> WindowImpl::hovered_looks() const {
  std::vector<uint64_t> looks;
  for (uint64_t hit : hits_)
    if (shown_.hitboxes[(hit & 0xffffff) - 1].redraws) looks.push_back(hit);
  return looks;
}

void WindowImpl::set_cursor(const Hitbox& hitbox, Cursor cursor) {
  if (hitbox.id) next_.cursors.push_back({hitbox.id, cursor});
}

void WindowImpl::request_tooltip(const Hitbox& hitbox, std::function<Element(Window&)> build) {
  uint64_t key = next_.paths[add_path({})].key;
  next_.tooltips.push_back({key, hitbox.id, std::move(build), context_.node});
}

}  // namespace framework
