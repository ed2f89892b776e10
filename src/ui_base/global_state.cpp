#include "ui_base/global_state.h"

#include <algorithm>

namespace ui_base::global_state {

namespace {

OverlayToken add_token(std::vector<std::weak_ptr<const void>>& tokens) {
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

OverlayToken GlobalState::register_menu(const framework::FocusHandle& context) {
  OverlayToken token = std::make_shared<const char>();
  menu_ = token;
  menu_context_ = context;
  return token;
}

bool GlobalState::is_menu_context(const framework::FocusHandle& handle) const {
  return handle && !menu_.expired() && menu_context_.upgrade() == handle;
}

bool GlobalState::recent_touch() const {
  return last_touch_start && app().now() - *last_touch_start < 1s;
}

}  // namespace ui_base::global_state
