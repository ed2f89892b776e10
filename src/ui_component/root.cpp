#include "ui_component/root.h"

#include <algorithm>

#include "framework/elements.h"
#include "ui_base/motion/transition.h"
#include "ui_base/text_selection.h"
#include "ui_component/theme/theme.h"
#include "ui_component/window_border.h"

namespace ui_component::root {

using framework::Element;
using framework::Entity;
using framework::FocusHandle;
using framework::Window;
using ui_base::motion::PresencePhase;
using ui_base::motion::PresenceSpec;

WindowState::WindowState(Window& window) {
  keep(window.observe_appearance([](Window&) { theme::follow_system_appearance(); }));
}

Entity<WindowState> WindowState::find(const Window& window) {
  auto root = window.root().as<ui_base::root::Root>();
  return root ? root->plugin<WindowState>() : Entity<WindowState>();
}

Entity<WindowState> WindowState::of(const Window& window) {
  auto state = find(window);
  expect(static_cast<bool>(state),
         "component window state is missing; call ui_component::init before ui_kit::open_window");
  return state;
}

// --- Layers --------------------------------------------------------------------------------------

uint64_t WindowState::open_layer(LayerBuilder build, Window& window) {
  // Ids are never used again, in any window: text selections remember them.
  static uint64_t last_id = 0;
  Layer layer{.id = ++last_id, .build = std::move(build), .focus = FocusHandle::create()};
  layer.had_focus = return_focus_to_.upgrade() ? return_focus_to_ : window.focused();
  return_focus_to_ = {};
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
  FocusHandle next = layer->had_focus.upgrade();
  bool had_focus = layer->focus.contains_focused(window);
  if (layer->animates)
    layer->is_closing = true;
  else
    layers_.erase(layer);

  // What had the focus before may be gone. The focus must not stay in a layer that fades away.
  if (!next && had_focus) next = top_layer_focus();
  if (next)
    window.focus(next);
  else if (had_focus)
    window.clear_focus();
  focused_input_.reset();
  ui_base::text_selection::clear(window);
  ui_base::text_selection::set_scope(window, top_layer() ? top_layer()->id : 0);
  notify();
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
                      .child(it.content.render(it.place, window)));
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

void close_top_dialog(Window& window) {
  WindowState::of(window).update([&](WindowState& state) { state.close_top_layer(window); });
}

// --- Overlays, focus, frame ----------------------------------------------------------------------

void WindowState::add_overlay(Overlay overlay) {
  auto place = std::ranges::upper_bound(overlays_, overlay.rank, {}, &Overlay::rank);
  overlays_.insert(place, std::move(overlay));
  notify();
}

void WindowState::sync_focus(const FocusedInput& input, Window& window) {
  auto state = find(window);
  if (!state) return;
  bool is_focused = input.focus && input.focus.is_focused(window);
  bool is_known = state->focused_input() == input;
  if (is_focused == is_known) return;
  state.update([&](WindowState& it) {
    it.focused_input_ = is_focused ? std::optional(input) : std::nullopt;
    it.notify();
  });
}

void WindowState::prepare(Window& window) {
  const auto& theme = theme::Theme::global();
  window.set_base_text_style(framework::style()
                                 .font_family(theme.font_family)
                                 .text(theme.font_size, std::round(theme.font_size * 1.4f))
                                 .text_color(theme.colors.foreground));
}

Element WindowState::frame(Element content, Window&) {
  return window_border::WindowBorder{content};
}

Element WindowState::render(Window&) {
  auto above = framework::div().absolute().inset(0);
  above.child(WindowStateLayers{handle(this)});
  for (const Overlay& overlay : overlays_) above.child(Element(overlay.view));
  // Above what floats in the content.
  return framework::deferred(above, 1000);
}

}  // namespace ui_component::root
