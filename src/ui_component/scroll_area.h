#pragma once

#include "framework/container.h"
#include "ui_base/scrollbar.h"

namespace ui_component {

/// `content` with scrollbars over it; it must scroll and track `scroll`. The area takes the room
/// that its parent gives, whatever the content's size.
///   scroll_area("pages", scroll_, column().id("list").fill().scroll_y().track_scroll(scroll_)...)
framework::Container scroll_area(
    framework::ElementId id, const framework::ScrollHandle& scroll, framework::Element content,
    ui_base::scrollbar::Axes axes = ui_base::scrollbar::Axes::Vertical);

}  // namespace ui_component
