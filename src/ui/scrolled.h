#pragma once

#include "framework/elements.h"

namespace ui {

/// For a card in a corner of the window: what is long scrolls in it, before the card takes much of
/// the window's height.
framework::Container scrolled(const framework::ElementId& id, framework::Element content,
                              framework::Window& window);

}  // namespace ui
