/*
 * Turns a container into a focus trap by making it track the given focus handle and contain Tab.
 */
#include "ui_base/focus_trap.h"

namespace ui_base::focus_trap {

framework::Container focus_trap(framework::Container container,
                                const framework::FocusHandle& focus) {
  return container.track_focus(focus).contain_tab();
}

}  // namespace ui_base::focus_trap
