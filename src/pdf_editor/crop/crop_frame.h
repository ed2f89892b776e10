#pragma once

#include <optional>

#include "framework/input.h"

namespace pdf_editor::crop {

/// The frame around what stays visible of a page, in points from its top left corner. It is moved
/// inside, resized at its edges and corners, and drawn anew outside.
class CropFrame {
 public:
  static constexpr float smallest = 20;

  explicit CropFrame(framework::Size page);

  const framework::Bounds& area() const { return area_; }
  bool is_dragged() const { return drag_.has_value(); }

  /// `reach`: how near a press must be to an edge to take it.
  void press(framework::Point at, float reach);
  void drag(framework::Point to);
  /// A frame that is too small goes back to what it was.
  void release();
  /// From the keyboard: the frame, or its right and lower edge.
  void step(framework::Point by, bool resizes);

  framework::Cursor cursor(framework::Point at, float reach) const;

 private:
  /// Which sides follow the pointer: -1 left or top, 1 right or bottom, 0 neither.
  struct Grip {
    int x = 0, y = 0;
    bool moves = false, is_new = false;
  };
  Grip grip_at(framework::Point at, float reach) const;

  struct Drag {
    Grip grip;
    framework::Point start;
    framework::Bounds base, before;
  };
  framework::Size page_;
  framework::Bounds area_;
  std::optional<Drag> drag_;
};

}  // namespace pdf_editor::crop
