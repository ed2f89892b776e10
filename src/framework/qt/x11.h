#pragma once

#include <string>

#include "foundation/time.h"

class QWindow;

namespace framework::qt {

// What Qt leaves to us on X11.

/// Whether somebody moves, maximises and raises windows for us. Always true on Wayland.
bool has_window_manager();

/// Brings the window to the front with the right that `startup_id` carries: the time of the click
/// that started another program, which then handed its work to us. Also ends the desktop's sign
/// that something is starting. False when not on X11.
bool activate_with(QWindow& window, const std::string& startup_id);

/// Asks the program that owns the clipboard what it has to offer, over a connection of its own. On
/// threads that may block.
bool clipboard_owner_answers(Duration patience);

}  // namespace framework::qt
