#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "framework/container.h"
#include "framework/element.h"

namespace ui_base::popup {

enum class OverlaySide : uint8_t { Top, Bottom, Left, Right };
/// Along the side: for one above or below, `Start` is where the lines of the language begin.
enum class OverlayAlign : uint8_t { Start, Center, End };

/// How floating content stands beside what it belongs to.
struct Placement {
  OverlaySide side = OverlaySide::Bottom;
  OverlayAlign align = OverlayAlign::Start;
  float gap = 0;
  bool flips = true;  ///< goes to the opposite side if it fits only there, or better there
  float margin = 8;   ///< kept free to the window's edges
  std::optional<framework::Bounds> boundary = {};  ///< it stays inside this, too
};

struct PlacedBounds {
  framework::Bounds bounds;
  OverlaySide side = OverlaySide::Bottom;
};

/// Where content of this size goes. What is too large for the window shows its top left corner.
PlacedBounds place(const framework::Bounds& anchor, framework::Size content,
                   const Placement& placement, framework::Size window);

/// A floating element; it takes no room where it stands, and keeps the pointer from what lies
/// beneath it. `anchor` is read when the frame's layout is known.
struct PlacedOverlay {
  framework::Element content;
  std::shared_ptr<const framework::Bounds> anchor;
  Placement placement;
  std::function<void(const PlacedBounds&)> on_placed = {};
  int priority = 100;  ///< above others; all lie above normal content
  /// Has the last word on where it goes.
  std::function<framework::Point(const framework::Bounds&)> settle = {};

  framework::Element render(framework::Window& window);
};

/// A box with floating content beside it. Whoever builds it decides whether it is open:
///   Popup{.container = row().child(field), .content = is_open ? suggestions() : Element()}
struct Popup {
  framework::Container container;
  framework::Element content = {};  ///< empty: closed
  Placement placement = {};
  std::function<void(const PlacedBounds&)> on_placed = {};
  int priority = 100;  ///< see `PlacedOverlay`

  framework::Element render(framework::Window& window);
};

}  // namespace ui_base::popup
