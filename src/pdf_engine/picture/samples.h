#pragma once

#include <cstdint>
#include <string>

namespace pdf_editor::picture {

/// A picture as PDF files hold it: rows of samples with 8 bits each, without gaps.
struct Samples {
  uint32_t width = 0, height = 0;
  uint32_t colors = 0;  ///< samples a pixel
  std::string bytes;

  size_t row_bytes() const { return size_t{width} * colors; }
};

/// The same picture with fewer pixels, each the mean of the area that it stands for.
Samples scale_down(const Samples& picture, uint32_t width, uint32_t height);

}  // namespace pdf_editor::picture
