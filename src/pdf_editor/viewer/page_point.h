#pragma once

#include "framework/geometry.h"

namespace pdf_editor::viewer {

/// A place on a page, in points from its top left corner as it is shown.
struct PagePoint {
  size_t page = 0;  ///< in the page table
  framework::Point at;
};

}  // namespace pdf_editor::viewer
