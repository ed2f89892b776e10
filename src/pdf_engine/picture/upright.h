#pragma once

#include "pdf_engine/picture/picture.h"

namespace pdf_editor::picture {

/// Width and height change places.
constexpr bool is_sideways(uint8_t orientation) {
  return orientation >= 5;
}
/// Turned and mirrored as a camera's mark of the orientation wants it.
Bitmap upright(Bitmap bitmap, uint8_t orientation);

/// At most so many pixels on the longer side; each is the mean of those that it stands for.
Bitmap shrunk(Bitmap bitmap, uint32_t longer_side);

}  // namespace pdf_editor::picture
