#include "ui_base/touch_selection.h"

namespace ui_base::touch_selection {

namespace {
struct Shown {
  std::optional<Target> target;
  bool is_scrolling = false;
};
}  // namespace

void show(Target target, framework::Window& window) {
  window.value<Shown>() = {std::move(target)};
  window.refresh();
}

void hide(framework::Window& window) {
  auto& shown = window.value<Shown>();
  if (std::exchange(shown.target, std::nullopt)) window.refresh();
}

const Target* current(framework::Window& window) {
  const auto& shown = window.value<Shown>();
  return shown.target ? &*shown.target : nullptr;
}

void set_scrolling(bool is_scrolling, framework::Window& window) {
  auto& shown = window.value<Shown>();
  if (std::exchange(shown.is_scrolling, is_scrolling) != is_scrolling && shown.target)
    window.refresh();
}

bool is_scrolling(framework::Window& window) {
  return window.value<Shown>().is_scrolling;
}

}  // namespace ui_base::touch_selection
