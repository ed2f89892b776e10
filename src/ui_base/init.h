#pragma once

namespace ui_base {

/// Once, before the first window: globals and key bindings of the kit's primitives.
/// `ui_component::init` calls it.
void init();

/// The interface is in a language that is read from right to left.
bool is_right_to_left();

}  // namespace ui_base
