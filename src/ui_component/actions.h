#pragma once

#include "ui_base/actions.h"

// The commands of the ready-made views.

namespace menu {
/// Opens the context menu of what has the focus, as a right click on it would.
KELVO_ACTION(menu, ShowContextMenu);
}  // namespace menu

namespace input {
KELVO_ACTION(input, Tab);
/// Replaces the current match, as the search panel's Replace button does.
KELVO_ACTION(input, ReplaceNext);
/// Replaces every match, as the search panel's Replace All button does.
KELVO_ACTION(input, ReplaceAll);
}  // namespace input

/// Scrolling, and extending the selection, in a comparison of two texts.
namespace diff {
KELVO_ACTION(diff, ScrollUp);
KELVO_ACTION(diff, ScrollDown);
KELVO_ACTION(diff, ScrollLeft);
KELVO_ACTION(diff, ScrollRight);
KELVO_ACTION(diff, PageUp);
KELVO_ACTION(diff, PageDown);
KELVO_ACTION(diff, First);
KELVO_ACTION(diff, Last);
KELVO_ACTION(diff, ExtendUp);
KELVO_ACTION(diff, ExtendDown);
}  // namespace diff

namespace dock {
KELVO_ACTION(dock, ClosePanel);
KELVO_ACTION(dock, ToggleZoom);
}  // namespace dock
