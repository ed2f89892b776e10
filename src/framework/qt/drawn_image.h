#pragma once

#include <QImage>
#include <memory>
#include <vector>

#include "framework/image.h"

namespace framework {

/// What drawing keeps of an image: premultiplied pixels, and halves of halves for small copies.
/// Opaque images need no copy at full size; their own pixels are used.
struct DrawnImage {
  std::vector<QImage> levels;  ///< each half as large as the one before
  /// The smallest level that is still as large as `width` x `height`.
  const QImage& level(int width, int height);
};

enum class ImageColors { Normal, Gray };
/// Made at the first use. Lives until the image goes or is released.
std::shared_ptr<DrawnImage> drawn_image(const Image& image, ImageColors colors);
void forget_drawn_image(uint64_t id);

}  // namespace framework
