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

/// Escape first hides the handles of what a finger has selected.
void hide_handles(const framework::KeyDownEvent& event, Window& window) {
  if (event.stroke.key != "escape" || !touch_selection::current(window)) return;
  touch_selection::hide(window);
  window.stop_propagation();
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

Element Root::render(Window& window) {
  for (auto& plugin : plugins_) plugin.update([&](WindowPlugin& it) { it.prepare(window); });

  auto layers = framework::div()
                    .fill()
                    .relative()
                    .key_context("Root")
                    .capture_press(begin_press)
                    .capture_key_down(hide_handles)
                    .on_action<::root::Tab>([](const ::root::Tab&, Window& it) { it.focus_next(); })
                    .on_action<::root::TabPrev>(
                        [](const ::root::TabPrev&, Window& it) { it.focus_previous(); })
                    .child(text_selection::listener(window))
                    .child(framework::div().fill().child(content_));
  for (auto& plugin : plugins_) layers.child(Element(framework::Entity<framework::View>(plugin)));

  Element framed = layers;
  for (auto& plugin : plugins_)
    framed = plugin.update([&](WindowPlugin& it) { return it.frame(framed, window); });
  return framed;
}

}  // namespace ui_base::root
