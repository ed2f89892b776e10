#include <algorithm>

#include "framework/elements.h"
#include "ui_base/global_state.h"
#include "ui_base/motion/transition.h"
#include "ui_base/text_selection.h"
#include "ui_component/root.h"
#include "ui_component/theme/theme.h"

// The layers of a window: how they open, close, keep the focus and are drawn.

namespace ui_component::root {

using framework::Element;
using framework::Entity;
using framework::FocusHandle;
using framework::Window;
using ui_base::global_state::GlobalState;
using ui_base::motion::PresencePhase;
using ui_base::motion::PresenceSpec;

uint64_t WindowState::open_layer(LayerBuilder build, Window& window,
                                 std::shared_ptr<const void> held) {
  // Ids are never used again, in any window: text selections remember them.
  static uint64_t last_id = 0;
  Layer layer{.id = ++last_id, .build = std::move(build), .focus = FocusHandle::create()};
  layer.had_focus = window.focused();
  layer.held = std::move(held);
  if (const auto* menu = GlobalState::current().menu_in(window)) {
    // Later: the menu itself may have opened the layer.
    layer.had_focus = menu->context;
    window.defer(menu->close);
  }
  window.focus(layer.focus);
  layers_.push_back(std::move(layer));
  ui_base::text_selection::clear(window);
  ui_base::text_selection::set_scope(window, last_id);
  notify();
  return last_id;
}

const WindowState::Layer* WindowState::top_layer() const {
  for (auto layer = layers_.rbegin(); layer != layers_.rend(); ++layer)
    if (!layer->is_closing) return &*layer;
  return nullptr;
}

bool WindowState::has_layers() const {
  return top_layer() != nullptr;
}

FocusHandle WindowState::top_layer_focus() const {
  const Layer* layer = top_layer();
  return layer ? layer->focus : FocusHandle();
}

void WindowState::close_top_layer(Window& window) {
  if (const Layer* layer = top_layer()) close_layer(layer->id, window);
}

void WindowState::close_layer(uint64_t id, Window& window) {
  auto layer = std::ranges::find(layers_, id, &Layer::id);
  if (layer == layers_.end() || layer->is_closing) return;
  // Whoever hears that it ends may look at this state.
  app().defer([held = std::exchange(layer->held, {})] {});
  bool was_top = layer->id == top_layer()->id;
  auto had_focus = layer->had_focus;
  // What the next layer would give the focus back to goes with this one.
  auto above = std::find_if(layer + 1, layers_.end(), [](auto& it) { return !it.is_closing; });
  if (above != layers_.end()) above->had_focus = had_focus;
  if (layer->animates)
    layer->is_closing = true;
  else
    layers_.erase(layer);

  if (was_top) {
    FocusHandle next = had_focus.upgrade();
    GlobalState::update([&](GlobalState& it) { it.returned_focus = next; });
    if (!next) next = top_layer_focus();
    if (next)
      window.focus(next);
    else
      window.clear_focus();
  }
  focused_input_.reset();
  ui_base::text_selection::clear(window);
  ui_base::text_selection::set_scope(window, top_layer() ? top_layer()->id : 0);
  notify();
}

void WindowState::keep_focus_on_top(Window& window) {
  FocusHandle focused = window.focused();
  if (GlobalState::current().menu_in(window)) return;
  Layer *top = nullptr, *above = nullptr;  // the layer directly above what has the focus
  for (auto layer = layers_.rbegin(); layer != layers_.rend(); ++layer) {
    bool has_focus = layer->focus.contains_focused(window);
    if (has_focus && layer->is_closing) focused = {};
    if (layer->is_closing) continue;
    if (!top) top = &*layer;
    if (has_focus) break;
    above = &*layer;
  }
  if (!top) {
    if (!focused && window.focused()) window.clear_focus();
  } else if (!above) {
    top->inside = focused;
  } else {
    // Somebody beneath asked for the focus, and gets it when the layers above have closed; or what
    // had it in the topmost layer is no longer there.
    FocusHandle inside = std::exchange(top->inside, {}).upgrade();
    bool is_gone = focused == inside;
    if (focused && !is_gone) above->had_focus = focused;
    window.focus(inside && !is_gone ? inside : top->focus);
  }
}

/// Draws the layers. Their builders run outside of any update of the state, so they may ask it.
struct WindowStateLayers {
  Entity<WindowState> state;

  Element render(Window& window) {
    struct Shown {
      LayerPlace place;
      LayerContent content;
    };
    std::vector<Shown> shown;
    std::vector<uint64_t> gone;
    auto layers = state->layers_;
    if (!layers.empty())
      window.defer([state = state](Window& window) {
        // After the popovers inside, which keep the focus among themselves.
        window.defer([state](Window& it) {
          state.update([&](WindowState& now) { now.keep_focus_on_top(it); });
        });
      });
    uint64_t top = state->top_layer() ? state->top_layer()->id : 0;
    size_t open = 0;
    for (size_t i = 0; i < layers.size(); ++i) {
      WindowState::Layer& layer = layers[i];
      LayerContent content = layer.build(window);
      PresenceSpec spec = presence_of(layer.id, content.motion);
      spec.present = !layer.is_closing;
      auto presence = ui_base::motion::use_presence(spec, window);
      if (presence.phase == PresencePhase::Hidden) {
        gone.push_back(layer.id);
        continue;
      }
      layer.animates = spec.duration > 0ns;
      shown.push_back({{.id = layer.id,
                        .index = i,
                        .depth = open,
                        .progress = presence.value,
                        .animates = layer.animates,
                        .is_closing = layer.is_closing,
                        .is_top = layer.id == top,
                        .focus = layer.focus},
                       std::move(content)});
      if (!layer.is_closing) ++open;
    }
    state.update([&](WindowState& it) {
      for (auto& layer : it.layers_)
        for (const Shown& seen : shown)
          if (seen.place.id == layer.id) layer.animates = seen.place.animates;
    });
    if (!gone.empty()) forget(std::move(gone), window);

    // One layer dims the window: the topmost open one that wants to, or the last one that leaves.
    Shown* owner = nullptr;
    for (Shown& it : shown)
      if (it.content.has_backdrop && (!owner || owner->place.is_closing || !it.place.is_closing))
        owner = &it;
    if (owner) owner->place.owns_backdrop = true;

    auto stack = framework::div().absolute().inset(0);
    for (Shown& it : shown)
      stack.child(framework::div()
                      .id({"dialog-instance", it.place.id})
                      .absolute()
                      .inset(0)
                      .child(ui_base::text_selection::in_scope(
                          it.place.id, it.content.render(it.place, window))));
    return stack;
  }

 private:
  static PresenceSpec presence_of(uint64_t layer, LayerMotion kind) {
    PresenceSpec spec{.id = {"dialog-presence", layer}};
    const auto& motion = theme::Theme::global().motion;
    if (kind == LayerMotion::None || app().reduced_motion()) {
      spec.duration = 0ns;
    } else if (kind != LayerMotion::Drop) {
      spec.duration = motion.duration_medium;
      spec.easing = motion.easing_decelerate;
    }
    return spec;
  }

  void forget(std::vector<uint64_t> gone, Window& window) const {
    window.defer([gone = std::move(gone), state = state](Window&) {
      state.update([&](WindowState& it) {
        std::erase_if(it.layers_, [&](const auto& layer) {
          return layer.is_closing && std::ranges::find(gone, layer.id) != gone.end();
        });
      });
    });
  }
};

Element WindowState::render_layers() {
  return WindowStateLayers{handle(this)};
}

void close_top_dialog(Window& window) {
  WindowState::of(window).update([&](WindowState& state) { state.close_top_layer(window); });
}

}  // namespace ui_component::root
