#pragma once

#include "framework/element.h"
#include "framework/scroll.h"
#include "framework/style.h"

namespace ui_base::scroll_bounce {

/// Around something that scrolls up and down: at its ends it gives way like a rubber band and
/// springs back. A wheel with notches stops hard, as does everything when the user wants less
/// motion. Nothing inside may scroll up and down by itself.
struct ScrollBounce {
  framework::ElementId id;
  framework::ScrollHandle scroll;
  framework::Element content;
  bool enabled = true;
  framework::StyleBuilder style = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui_base::scroll_bounce
