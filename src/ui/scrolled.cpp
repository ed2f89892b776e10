#include "ui/scrolled.h"

#include "framework/window.h"
#include "ui_base/scrollbar.h"

namespace ui {

using namespace framework;

Container scrolled(const ElementId& id, Element content, Window& window) {
  const auto scroll =
      window.with_state<ScrollHandle>(id.child("scroll"), [](ScrollHandle& it) { return it; });
  return div()
      .relative()
      .child(div()
                 .id(id)
                 .max_height(0.4f * window.viewport_size().height)
                 .scroll_y()
                 .track_scroll(scroll)
                 .child(std::move(content)))
      .child(div().absolute().inset(0).right(-8).child(
          ui_base::scrollbar::Scrollbar{.id = id.child("scrollbar"), .scroll = scroll}));
}

}  // namespace ui
