#pragma once

#include "framework/window.h"

// Selecting text outside of text fields, across the views of a window.

namespace ui_base::text_selection {

void clear(framework::Window& window);
bool is_selectable_at(const framework::Window& window, framework::Point position);
/// Only text in the layer with this id can be selected; 0 is the window's own content.
void set_scope(framework::Window& window, uint64_t layer);

}  // namespace ui_base::text_selection
