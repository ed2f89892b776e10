#pragma once

#include <cstdint>

#include "pdf_engine/engine/snapshot.h"

namespace pdf_editor::engine {

struct PixelSize {
  uint32_t width = 0, height = 0;
  bool operator==(const PixelSize&) const = default;
};

/// A page at this resolution, smaller where no picture can be that large.
PixelSize picture_size(const PageEntry& page, uint32_t dpi);

}  // namespace pdf_editor::engine
