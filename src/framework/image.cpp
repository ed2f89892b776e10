#include "framework/image.h"

#include <algorithm>
#include <atomic>

#include "framework/drawing/decode.h"
#include "framework/qt/drawn_image.h"

namespace framework {

std::shared_ptr<const Image> Image::create(int width, int height, std::vector<uint8_t> bgra,
                                           bool opaque) {
  static std::atomic<uint64_t> last_id = 0;
  if (width <= 0 || height <= 0) return nullptr;
  size_t length = static_cast<size_t>(width) * static_cast<size_t>(height) * 4;
  if (bgra.size() < length) return nullptr;
  std::shared_ptr<Image> image(new Image());
  image->id_ = ++last_id;
  image->width_ = width;
  image->height_ = height;
  image->opaque_ = opaque;
  image->pixels_ = std::move(bgra);
  return image;
}

Image::~Image() {
  forget_drawn_image(id_);
}

namespace {
ImageDecoder& decoder() {
  static ImageDecoder instance = decode_png_or_jpeg;
  return instance;
}
}  // namespace

void set_image_decoder(ImageDecoder value) {
  decoder() = std::move(value);
}

bool is_svg(std::string_view file) {
  std::string_view head = file.substr(0, 4096);
  size_t first = head.find_first_not_of("\xef\xbb\xbf \t\r\n");
  return first != head.npos && head[first] == '<' && head.find("<svg") != head.npos;
}

Result<ImagePtr, std::string> decode_image(std::span<const uint8_t> file) {
  std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
  if (is_svg(text)) return render_svg(text);
  return decoder()(file);
}

}  // namespace framework
