#include "pdf_engine/content/marks/read_image.h"

namespace pdf_editor::content::marks {

Result<Image, picture::Failure> read_image(std::string file) {
  auto picture = TRY(picture::picture_from_bytes(std::move(file)));
  auto& pixels = picture.pixels.bgra;
  for (size_t i = 0; i < pixels.size(); i += 4) std::swap(pixels[i], pixels[i + 2]);
  return Image{.jpeg = std::move(picture.jpeg),
               .rgba = std::move(pixels),
               .width = picture.width,
               .height = picture.height};
}

}  // namespace pdf_editor::content::marks
