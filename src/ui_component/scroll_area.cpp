/*
 * Lays a scrollbar over some content in one relative box, tied by one scroll handle.
 */
#include "ui_component/scroll_area.h"

namespace ui_component {

framework::Container scroll_area(framework::ElementId id, const framework::ScrollHandle& scroll,
                                 framework::Element content, ui_base::scrollbar::Axes axes) {
  // Zero minimums let the box shrink below its content instead of being stretched by it.
  return framework::div()
      .id(id)
      .relative()
      .flex()
      .align_self(framework::Align::Stretch)
      .min_width(0)
      .min_height(0)
      .child(content)
      .child(ui_base::scrollbar::Scrollbar{
          .id = id.child("scrollbar"), .scroll = scroll, .axes = axes});
}

}  // namespace ui_component
