#pragma once

#include "framework/elements.h"
#include "ui_component/icon.h"

namespace ui_component::input {

/// Small enough for the end of a field.
framework::Container small_button(framework::ElementId id, IconName icon, SharedString name);

}  // namespace ui_component::input
