#pragma once

namespace ui_component {

/// Once, before the first window: themes, key bindings, and what every window gets.
void init();

}  // namespace ui_component
