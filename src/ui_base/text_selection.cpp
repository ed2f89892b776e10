#include "ui_base/text_selection.h"

// No view has selectable text yet, so there is nothing to clear or to find.

namespace ui_base::text_selection {

void clear(framework::Window&) {}

bool is_selectable_at(const framework::Window&, framework::Point) {
  return false;
}

void set_scope(framework::Window&, uint64_t) {}

}  // namespace ui_base::text_selection
