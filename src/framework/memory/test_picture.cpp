/*
 * Copies what a window has drawn out of its render target as a QImage, for tests to keep, save or
 * compare. A comparison goes against a stored PNG, which is overwritten instead if an environment
 * variable says so; a mismatch leaves the picture that was seen beside the expected one.
 */
#include <QtGui/QImage>

#include <cstdlib>

#include "framework/memory/test_app_state.h"

// Pictures of windows, and those that tests expect.

namespace framework {
namespace {

QImage picture_of(MemoryWindow& window) {
  RenderTarget target = window.target();
  // This QImage only borrows the target's pixels. The conversion copies them, so the result
  // outlives the next frame.
  return QImage(target.pixels, target.width, target.height, target.stride,
                QImage::Format_ARGB32_Premultiplied)
      .convertToFormat(QImage::Format_ARGB32);
}

/// Rounding may differ between processors; anything that people see is more.
bool look_the_same(const QImage& a, const QImage& b) {
  // Per channel: 100 against 103 passes, 100 against 104 does not.
  constexpr int kTolerance = 3;
  if (a.size() != b.size()) return false;
  for (int y = 0; y < a.height(); ++y) {
    const uint8_t *left = a.constScanLine(y), *right = b.constScanLine(y);
    for (int i = 0; i < a.width() * 4; ++i)
      if (std::abs(left[i] - right[i]) > kTolerance) return false;
  }
  return true;
}

}  // namespace

ImagePtr TestWindow::picture() const {
  QImage picture = picture_of(impl().shell());
  // ARGB32 rows have four bytes a pixel and no padding, so the whole buffer can be copied in one
  // go.
  std::vector<uint8_t> pixels(picture.constBits(), picture.constBits() + picture.sizeInBytes());
  return Image::create(picture.width(), picture.height(), std::move(pixels));
}

void TestWindow::save_picture(const std::string& file) const {
  if (!picture_of(impl().shell()).save(QString::fromStdString(file), "PNG"))
    throw TestFailure(fmt::format("cannot write {}", file));
}

bool TestWindow::matches(std::string_view name) const {
  std::string file = fmt::format("{}/{}", TEST_PICTURES, name);
  std::filesystem::create_directories(std::filesystem::path(file).parent_path());
  const char* accept = std::getenv("KELVO_ACCEPT_PICTURES");
  // Unset, empty or starting with 0 means compare; "1" stores what is shown as the new
  // expectation.
  if (accept && *accept && *accept != '0') {
    save_picture(file + ".png");
    return true;
  }
  // A missing file gives a null image of size 0x0, which fails the comparison and so leaves a
  // .seen.png to look at.
  QImage expected =
      QImage(QString::fromStdString(file + ".png")).convertToFormat(QImage::Format_ARGB32);
  bool same = look_the_same(expected, picture_of(impl().shell()));
  if (same)
    std::filesystem::remove(file + ".seen.png");
  else
    save_picture(file + ".seen.png");
  return same;
}

}  // namespace framework
