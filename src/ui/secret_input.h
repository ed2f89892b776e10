#pragma once

#include "ui_base/input/state.h"

namespace ui {

/// What a password is typed into: nobody reads it there.
inline framework::Entity<ui_base::input::InputBaseState> secret_input() {
  auto input = framework::make_entity<ui_base::input::InputBaseState>();
  input.update([](ui_base::input::InputBaseState& it) { it.set_masked(true); });
  return input;
}

}  // namespace ui
