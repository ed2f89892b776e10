#pragma once

#include <optional>

#include "framework/elements.h"
#include "framework/scroll.h"
#include "framework/window.h"
#include "ui_base/theme.h"

namespace ui_base::scrollbar {

enum class Axes : uint8_t { Vertical, Horizontal, Both };

/// Where the thumb of one axis lies, along it.
struct ThumbMetrics {
  float track_start = 0;
  float inset = 0;   ///< kept free at both ends of the thumb
  float length = 0;  ///< as drawn
  float travel = 0;  ///< how far the thumb can go
  float range = 0;   ///< how far the content can go

  float thumb_start(float offset) const;
  /// The content's offset that puts the thumb at `start`; none if it cannot move.
  std::optional<float> offset_for(float start) const;
};
ThumbMetrics thumb_metrics(float track_start, float track, float viewport, float content,
                           float minimum_length);

/// Overlay scrollbars for the area that `scroll` stands for. Put it over the area as its parent's
/// last child; `ui_component::scroll_area` does so.
struct Scrollbar {
  framework::ElementId id;
  framework::ScrollHandle scroll;
  Axes axes = Axes::Vertical;
  std::optional<theme::ScrollbarShow> show = {};  ///< else as the theme says
  bool at_left = false;
  bool at_top = false;

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui_base::scrollbar
