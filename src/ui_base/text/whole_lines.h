#pragma once

#include <memory>
#include <vector>

#include "framework/scroll.h"
#include "ui_base/text_selection.h"

namespace ui_base::text {

/// The texts of a frame, as they are placed.
struct PlacedLines {
  framework::Bounds bounds;
  std::shared_ptr<const text_selection::TextPlace> place;
};
using AllLines = std::shared_ptr<std::vector<PlacedLines>>;

/// Where to end a view whose content goes on below `edge`, so that no line is cut in half.
float end_of_whole_lines(const std::vector<PlacedLines>& lines, float edge);

/// Shows `content`, which `scroll` moves, up to the last whole line in view.
framework::Element whole_lines(framework::Element content, framework::ScrollHandle scroll,
                               AllLines lines);

}  // namespace ui_base::text
