#pragma once

#include <optional>

#include "framework/window.h"
#include "shell/startup.h"

namespace shell {

/// The main window's options: where it stood last time if that place is still on a display, else
/// in the middle of the primary one.
framework::WindowOptions main_window_options(const std::optional<startup::WindowPlacement>& last);

/// Saves the window's place whenever it has rested for 400 ms, until the subscription ends.
framework::Subscription remember_placement(framework::Window& window);

}  // namespace shell
