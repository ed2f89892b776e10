/*
 * Keeps what belongs to one window: its overlays, its focused text input and its base text style.
 * `prepare` makes the overlays registered for all windows that this one still lacks, and `render`
 * stacks the layers and then the overlays. `overlays_` stays sorted by rank, lowest first, and
 * both places that insert must keep it so, because the drawing order follows from it.
 */
#include "ui_component/root.h"
#include "ui_base/global_state.h"

#include <algorithm>

#include "framework/elements.h"
#include "framework/global.h"
#include "ui_component/theme/theme.h"
#include "ui_component/window_border.h"

namespace ui_component::root {

using framework::Element;
using framework::Entity;
using framework::Window;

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

void WindowState::add_overlay(Overlay overlay) {
  // The upper bound puts a newcomer after its equals: rank 2 among 1, 2, 2, 3 goes before the 3
  // and so lies above the older twos.
  auto place = std::ranges::upper_bound(overlays_, overlay.rank, {}, &Overlay::rank);
  overlays_.insert(place, std::move(overlay));
  notify();
}

// Only registers the type; a second call for the same type keeps the first entry with its rank.
// The views are made later by `make_overlays`, window by window, which is why all windows are
// refreshed.
void WindowState::add_everywhere(OverlayType type) {
  framework::update_global<Everywhere>([&](Everywhere& all) {
    if (std::ranges::find(all.types, type.type, &OverlayType::type) == all.types.end())
      all.types.push_back(std::move(type));
  });
  app().refresh_windows();
}

void WindowState::make_overlays(Window& window) {
  for (const auto& [type, rank, make] : framework::global_or_make<Everywhere>().types) {
    // Compares the type of the view itself, so one that `overlay` has already made here is not
    // made twice.
    auto is_there = [&](const Overlay& it) { return it.view.type() == type; };
    if (std::ranges::none_of(overlays_, is_there)) {
      auto place = std::ranges::upper_bound(overlays_, rank, {}, &Overlay::rank);
      overlays_.insert(place, {rank, make(window)});
    }
  }
}

void WindowState::sync_focus(const FocusedInput& input, Window& window) {
  auto state = find(window);
  if (!state) return;
  bool is_focused = input.focus && input.focus.is_focused(window);
  bool is_known = state->focused_input() == input;
  // Goes on only when something changed. An input without the focus that is not the recorded one
  // also stops here, so it cannot wipe the record of another.
  if (is_focused == is_known) return;
  // The commands of a menu are for the field that had the focus before.
  if (!is_focused && ui_base::global_state::GlobalState::current().is_menu_context(input.focus))
    return;
  state.update([&](WindowState& it) {
    it.focused_input_ = is_focused ? std::optional(input) : std::nullopt;
    it.notify();
  });
}

void WindowState::prepare(Window& window) {
  make_overlays(window);
  const auto& theme = theme::Theme::global();
  // Lines are 1.4 times the font size, rounded to whole units: 13 gives 18.2 and so 18.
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
  // Goes in before the overlays, so that even a layer opened later stays beneath them.
  above.child(render_layers());
  for (const Overlay& overlay : overlays_) above.child(Element(overlay.view));
  return framework::deferred(above, kAboveContent);
}

}  // namespace ui_component::root
