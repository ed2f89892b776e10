#pragma once

#include <optional>
#include <string>

#include "foundation/job_control.h"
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

enum class Copied : uint8_t { Clipboard, Selection };
/// The text that another program has copied, over a connection of its own: Qt would wait for it
/// with all windows. None when that offers no text, or nothing comes for as long as `patience`.
std::optional<std::string> text_of_other_program(Copied what, Duration patience,
                                                 const JobControl& job);

}  // namespace framework::qt
