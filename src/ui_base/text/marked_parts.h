#pragma once

#include <vector>

#include "framework/color.h"
#include "ui_base/text_selection.h"

namespace ui_base::text {

/// A part of a text that is marked, by what it says: `start` and `end` are bytes of the passage.
struct MarkedPart {
  uint64_t passage = 0;
  size_t start = 0, end = 0;
  framework::Hsla color;
};

/// The parts in a text that has changed. Those whose own words changed are gone.
std::vector<MarkedPart> carry_over(const std::vector<MarkedPart>& parts,
                                   const text_selection::Passages& before,
                                   const text_selection::Passages& now);

}  // namespace ui_base::text
