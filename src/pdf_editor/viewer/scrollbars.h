#pragma once

#include <optional>
#include <vector>

#include "framework/geometry.h"

namespace pdf_editor::viewer {

/// One scrollbar of the page view, in its pixels.
struct Scrollbar {
  framework::Axis axis;
  float start = 3;  ///< of the track, along its axis
  float length = 0;
  float thumb_start = 0, thumb_length = 0;
  float cross = 0;  ///< where the bar begins across its axis
  float range = 0;  ///< how far the content can scroll

  /// Presses reach a little further than the thumb is wide.
  bool contains(framework::Point at) const;
  framework::Bounds thumb() const;
  float along(framework::Point at) const;
  /// Where the content goes when a thumb that is held at `grabbed` is brought to `at`.
  float scroll_for(framework::Point at, float grabbed) const;
};

/// Those that are needed, the vertical one first.
std::vector<Scrollbar> scrollbars(framework::Size view, framework::Size content,
                                  framework::Point scroll);

}  // namespace pdf_editor::viewer
