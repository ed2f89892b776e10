#pragma once

#include <vector>

#include "framework/container.h"

// What the ready-made controls have in common.

namespace ui_component {

enum class ControlSize : uint8_t { XSmall, Small, Medium, Large };

/// The two lines around whatever has the focus, the upper one first.
std::vector<framework::BoxShadow> focus_ring();
/// Around empty controls: it can be told from every background.
framework::Hsla control_line();
/// `color` where the whole control is translucent, even if it lies on another of its colours.
framework::Hsla dimmed(framework::Hsla color, float opacity = 0.5f);
framework::Fill faded(framework::Fill fill, float factor);

/// The place for the focus that goes with `id`, for controls that draw the ring around a part of
/// themselves.
framework::FocusHandle focus_of(const framework::ElementId& id, framework::Window& window);
bool shows_focus(const framework::FocusHandle& focus, const framework::Window& window);

/// Makes `box` a control that Tab reaches. A disabled one keeps the focus that it has but gets
/// none, and presses on it reach nothing behind it.
framework::Container control(framework::Container box, const framework::FocusHandle& focus,
                             bool disabled);

}  // namespace ui_component
