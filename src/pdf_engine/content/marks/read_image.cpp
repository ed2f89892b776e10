#include "pdf_engine/content/marks/read_image.h"

#include "pdf_engine/picture/encode.h"

namespace pdf_editor::content::marks {

Result<Image, picture::Failure> read_image(std::string file, const picture::Limits& limits) {
  const picture::Facts facts = TRY(picture::read_facts(file));
  auto picture = TRY(picture::picture_from_bytes(std::move(file), limits));
  auto& pixels = picture.pixels.bgra;
  // It was turned upright or made smaller: as pixels it would take ten times the room.
  if (facts.format == picture::Format::Jpeg && picture.jpeg.empty())
    if (auto packed = picture::encode_jpeg({pixels, picture.width, picture.height}))
      return Image{.jpeg = std::move(*packed), .width = picture.width, .height = picture.height};
  for (size_t i = 0; i < pixels.size(); i += 4) std::swap(pixels[i], pixels[i + 2]);
  return Image{.jpeg = std::move(picture.jpeg),
               .rgba = std::move(pixels),
               .width = picture.width,
               .height = picture.height,
               .dot_height = facts.dot_height};
}

}  // namespace pdf_editor::content::marks
