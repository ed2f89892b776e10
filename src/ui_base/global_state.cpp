/*
 * Tracks which overlays, guards and menus are open by weak references, so dropping the token
 * closes the entry without an unregister call. Overlay order is registration order, which is what
 * "above" means here.
 */
#include "ui_base/global_state.h"

#include <algorithm>

namespace ui_base::global_state {

namespace {

OverlayToken add_token(std::vector<std::weak_ptr<const void>>& tokens) {
  // Dead entries are swept out only at the next registration, so queries have to test for expiry
  // themselves.
  std::erase_if(tokens, [](const auto& token) { return token.expired(); });
  OverlayToken token = std::make_shared<const char>();
  tokens.push_back(token);
  return token;
}

bool is_open(const std::weak_ptr<const void>& token) {
  return !token.expired();
}

}  // namespace

OverlayToken GlobalState::register_overlay() {
  return add_token(overlays_);
}

bool GlobalState::has_overlay_above(const OverlayToken& token) const {
  auto place = std::ranges::find_if(overlays_, [&](auto& other) { return other.lock() == token; });
  return place != overlays_.end() && std::any_of(place + 1, overlays_.end(), is_open);
}

OverlayToken GlobalState::register_overlay_guard() {
  return add_token(guards_);
}

bool GlobalState::is_input_menu_blocked() const {
  return std::ranges::any_of(guards_, is_open);
}

// There is one slot: a newer menu replaces the older, whose token then no longer counts.
OverlayToken GlobalState::register_menu(OpenMenu menu) {
  OverlayToken token = std::make_shared<const char>();
  menu_token_ = token;
  menu_ = std::move(menu);
  return token;
}

const GlobalState::OpenMenu* GlobalState::menu_in(const framework::Window& window) const {
  // `menu_` keeps its last value after the menu closes, hence the token test first.
  return !menu_token_.expired() && menu_.window == window.id() ? &menu_ : nullptr;
}

bool GlobalState::is_menu_context(const framework::FocusHandle& handle) const {
  return handle && !menu_token_.expired() && menu_.context.upgrade() == handle;
}

bool GlobalState::recent_touch() const {
  return last_touch_start && app().now() - *last_touch_start < 1s;
}

}  // namespace ui_base::global_state
