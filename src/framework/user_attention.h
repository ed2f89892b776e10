#pragma once

#include "framework/window.h"

// What the user is at, for everything that comes up without being asked for.

namespace framework {

/// A dialog of the system is open in front of the window.
bool has_prompt(const Window& window);
/// Where the text stands that has the focus; none: nobody writes.
std::optional<Bounds> writing_place(Window& window);

}  // namespace framework
