#include "shell/window_placement.h"

#include <algorithm>

#include "framework/app.h"
#include "shell/identity.h"

namespace shell {
namespace {

Task<void> save_when_rested(startup::WindowPlacement placement) {
  co_await sleep_for(400ms);
  startup::save_window_placement(placement);
}

}  // namespace

framework::WindowOptions main_window_options(const std::optional<startup::WindowPlacement>& last) {
  framework::WindowOptions options{
      .title = app().display_name, .size = {1180, 820}, .minimum_size = {600, 440}};
  if (!last) return options;
  auto displays = framework::app().platform().displays();
  if (!std::ranges::any_of(displays, [&](const framework::DisplayInfo& display) {
        return display.bounds.intersects(last->bounds);
      }))
    return options;
  options.bounds = last->bounds;
  options.maximized = last->maximized;
  return options;
}

framework::Subscription remember_placement(framework::Window& window) {
  // Each move replaces, and so cancels, the save that the one before has put off.
  auto pending = std::make_shared<Task<void>>();
  return window.observe_bounds([pending](framework::Window& it) {
    *pending = framework::app().spawn(save_when_rested({it.bounds(), it.is_maximized()}));
  });
}

}  // namespace shell
