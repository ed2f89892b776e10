#include "ui_base/root.h"

#include <algorithm>

#include "ui_base/actions.h"
#include "ui_base/global_state.h"
#include "ui_base/text_selection.h"
#include "ui_base/touch_selection.h"

namespace ui_base::root {

using framework::Element;
using framework::Window;

namespace {

/// Every press belongs to nobody until a view takes it.
void begin_press(const framework::PressEvent& event) {
  global_state::GlobalState::update([&](global_state::GlobalState& state) {
    state.pointer_press_taken = false;
    if (event.is_touch) state.last_touch_start = app().now();
  });
}

}  // namespace

void PluginRegistry::add(framework::TypeId type, Factory make) {
  auto entry = std::ranges::find(entries_, type, &Entry::type);
  if (entry == entries_.end())
    entries_.push_back({type, std::move(make)});
  else
    entry->make = std::move(make);
}

Root::Root(framework::Entity<framework::View> content, Window& window)
    : content_(std::move(content)) {
  // A copy: a factory may register others, for later windows.
  auto entries = framework::global_or_make<PluginRegistry>().entries();
  for (const auto& entry : entries) plugins_.push_back(entry.make(window));
}

void Root::hear_key(const framework::KeyDownEvent& event, Window& window) {
  // What has got the focus now must not hear the rest of the key: an editor would indent its text.
  if (event.is_repeat && has_moved_focus_) return window.stop_propagation();
  has_moved_focus_ = false;
  // Escape first hides the handles of what a finger has selected.
  if (event.stroke.key != "escape" || !touch_selection::current(window)) return;
  touch_selection::hide(window);
  window.stop_propagation();
}

Element Root::render(Window& window) {
  for (auto& plugin : plugins_) plugin.update([&](WindowPlugin& it) { it.prepare(window); });

  auto move_focus = [this](void (Window::*move)()) {
    return listener([this, move](const auto&, Window& it) {
      has_moved_focus_ = true;
      (it.*move)();
    });
  };
  auto layers = framework::div()
                    .fill()
                    .relative()
                    .key_context("Root")
                    .capture_press(begin_press)
                    .capture_key_down(listener([this](const framework::KeyDownEvent& event,
                                                      Window& it) { hear_key(event, it); }))
                    .on_action<::root::Tab>(move_focus(&Window::focus_next))
                    .on_action<::root::TabPrev>(move_focus(&Window::focus_previous))
                    .child(text_selection::listener(window))
                    .child(framework::div().fill().child(content_));
  for (auto& plugin : plugins_) layers.child(Element(framework::Entity<framework::View>(plugin)));

  Element framed = layers;
  for (auto& plugin : plugins_)
    framed = plugin.update([&](WindowPlugin& it) { return it.frame(framed, window); });
  return framed;
}

}  // namespace ui_base::root
