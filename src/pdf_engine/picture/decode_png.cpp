#include <png.h>

#include "pdf_engine/picture/decoders.h"

namespace pdf_editor::picture {
namespace {

constexpr std::string_view kSignature = "\x89PNG\r\n\x1a\n";

std::optional<Facts> facts(std::string_view file, uint32_t) {
  if (part(file, 12, 4) != "IHDR") return std::nullopt;
  Facts facts{.width = big(file, 16, 4), .height = big(file, 20, 4)};
  for (size_t at = 8; at + 12 <= file.size(); at += 12 + size_t{big(file, at, 4)}) {
    std::string_view name = part(file, at + 4, 4);
    if (name == "eXIf") facts.orientation = exif_orientation(part(file, at + 8, big(file, at, 4)));
    if (name == "IDAT") break;
  }
  return facts;
}

std::optional<Bitmap> decode(std::string_view file, uint32_t, uint32_t) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) return std::nullopt;
  bool has_alpha = image.format & PNG_FORMAT_FLAG_ALPHA;
  image.format = PNG_FORMAT_BGRA;
  Bitmap bitmap = empty_bitmap(image.width, image.height);
  bitmap.opaque = !has_alpha;
  if (!png_image_finish_read(&image, nullptr, bitmap.bgra.data(), 0, nullptr)) return std::nullopt;
  return bitmap;
}

}  // namespace

const Decoder png_decoder{
    Format::Png, [](std::string_view file) { return file.starts_with(kSignature); }, facts, decode};

}  // namespace pdf_editor::picture
