#pragma once

#include "framework/window.h"

namespace ui_base::focus_trap {

/// Keeps Tab inside `container` while the focus is there. `focus` is the container's own: it may
/// have the focus before anything inside does.
///   focus_trap(column().child(...), focus)
framework::Container focus_trap(framework::Container container,
                                const framework::FocusHandle& focus);

}  // namespace ui_base::focus_trap
