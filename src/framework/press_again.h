#pragma once

#include <vector>

#include "framework/window.h"

namespace framework {

/// As if the user pressed them once the window has been drawn again, before any that come now: for
/// keys that were pressed before what they are meant for was there.
void press_again(Window& window, std::vector<KeyDownEvent> keys);

}  // namespace framework
