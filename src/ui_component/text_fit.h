#pragma once

#include "framework/container.h"
#include "framework/window.h"

namespace ui_component {

/// How much room one line of text had when it was drawn last.
struct TextFit {
  float room = 0, needed = 0;
  bool is_cut() const { return room + 0.5f < needed; }
  bool operator==(const TextFit&) const = default;
};

/// Measures `text` in `box`, in every frame; when the answer changes, the window is drawn again.
TextFit watch_fit(const framework::ElementId& id, SharedString text, framework::Container box,
                  framework::Window& window);

}  // namespace ui_component
