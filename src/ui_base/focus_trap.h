#pragma once

#include "framework/window.h"

namespace ui_base::focus_trap {

/// Keeps Tab inside `child` while the focus is there. `focus` is the container's own handle, which
/// must be shown by `child`; it takes the focus when nothing inside can.
framework::Element focus_trap(framework::ElementId id, const framework::FocusHandle& focus,
                              framework::Element child);

/// The innermost trap that holds the focus, or an empty handle.
framework::FocusHandle active_trap(const framework::Window& window);

enum class Move : uint8_t { Next, Previous };
/// One step of Tab that stays inside the innermost trap.
void cycle_focus(framework::Window& window, Move move);

}  // namespace ui_base::focus_trap
