/*
 * Keeps each image, by its id, in a format that Qt draws, together with smaller copies.
 * drawn_image() converts on first use, level() adds halved copies when they are wanted, and
 * forget_drawn_image() drops the entry, though shared pointers already handed out keep theirs
 * alive.
 */
#include "framework/qt/drawn_image.h"

#include <mutex>
#include <unordered_map>

namespace framework {
namespace {

struct Kept {
  std::mutex mutex;
  std::unordered_map<uint64_t, std::shared_ptr<DrawnImage>> images;
};
Kept& kept() {
  static Kept& instance = *new Kept();  // images may go after the last static object
  return instance;
}

// Opaque images are only wrapped, not copied: the Image's pixels must outlive the result.
QImage convert(const Image& image) {
  QImage own(image.pixels().data(), image.width(), image.height(), image.width() * 4,
             image.is_opaque() ? QImage::Format_RGB32 : QImage::Format_ARGB32);
  return image.is_opaque() ? own : own.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

}  // namespace

// Picks the smallest copy that is not below the wanted size: 1000 by 800 drawn at 300 by 200 takes
// 500 by 400, as 250 would be too narrow.
const QImage& DrawnImage::level(int width, int height) {
  size_t level = 0;
  while (true) {
    const QImage& larger = levels[level];
    int half_width = larger.width() / 2, half_height = larger.height() / 2;
    if (half_width < std::max(width, 1) || half_height < std::max(height, 1)) return larger;
    if (++level == levels.size())
      levels.push_back(
          larger.scaled(half_width, half_height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
              .convertToFormat(levels[0].format()));
    if (levels[level].isNull()) return levels[0];
  }
}

std::shared_ptr<DrawnImage> drawn_image(const Image& image) {
  std::lock_guard lock(kept().mutex);
  std::shared_ptr<DrawnImage>& slot = kept().images[image.id()];
  if (!slot) slot = std::make_shared<DrawnImage>(DrawnImage{{convert(image)}});
  return slot;
}

void forget_drawn_image(uint64_t id) {
  // Declared before the lock, so that the pixels are freed after the mutex is released.
  std::shared_ptr<DrawnImage> dropped;
  std::lock_guard lock(kept().mutex);
  auto found = kept().images.find(id);
  if (found == kept().images.end()) return;
  dropped = std::move(found->second);
  kept().images.erase(found);
}

}  // namespace framework
