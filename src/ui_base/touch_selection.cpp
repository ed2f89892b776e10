#include "ui_base/touch_selection.h"

namespace ui_base::touch_selection {

namespace {
struct Shown {
  std::optional<Target> target;
};
}  // namespace

void show(Target target, framework::Window& window) {
  window.value<Shown>().target = std::move(target);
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

}  // namespace ui_base::touch_selection
