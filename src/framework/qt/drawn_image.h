#pragma once

#include <QImage>
#include <deque>
#include <memory>

#include "framework/image.h"

namespace framework {

/// What drawing keeps of an image: premultiplied pixels, and halves of halves for small copies.
/// Opaque images need no copy at full size; their own pixels are used.
struct DrawnImage {
  /// Each half as large as the one before. They stay in place: one frame may paint several.
  std::deque<QImage> levels;
  /// The smallest level that is still as large as `width` x `height`.
  const QImage& level(int width, int height);
};

/// Made at the first use. Lives until the image goes or is released.
std::shared_ptr<DrawnImage> drawn_image(const Image& image);
void forget_drawn_image(uint64_t id);

}  // namespace framework
