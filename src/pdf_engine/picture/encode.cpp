#include "pdf_engine/picture/encode.h"

#include <png.h>

#include "pdf_engine/picture/jpeg_library.h"

namespace pdf_editor::picture {

Result<std::string, std::string> encode_png(const Pixels& picture) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = picture.width;
  image.height = picture.height;
  image.format = PNG_FORMAT_BGR;
  image.flags = PNG_IMAGE_FLAG_FAST;
  std::string rgb;
  rgb.reserve(size_t{3} * picture.width * picture.height);
  for (size_t i = 0; i + 3 < picture.bgra.size(); i += 4)
    rgb.append(reinterpret_cast<const char*>(&picture.bgra[i]), 3);

  std::string bytes(PNG_IMAGE_PNG_SIZE_MAX(image), '\0');
  png_alloc_size_t size = bytes.size();
  if (!png_image_write_to_memory(&image, bytes.data(), &size, 0, rgb.data(), 0, nullptr))
    return Err(std::string(image.message));
  bytes.resize(size);
  return bytes;
}

Result<std::string, std::string> encode_jpeg(const Pixels& picture) try {
  JpegWriter jpeg;
  jpeg.image_width = picture.width;
  jpeg.image_height = picture.height;
  jpeg.input_components = 4;
  jpeg.in_color_space = JCS_EXT_BGRX;
  jpeg_set_defaults(&jpeg);
  jpeg_set_quality(&jpeg, 90, TRUE);
  for (int i = 0; i < jpeg.num_components; ++i)
    jpeg.comp_info[i].h_samp_factor = jpeg.comp_info[i].v_samp_factor = 1;
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    JSAMPROW row =
        const_cast<uint8_t*>(&picture.bgra[size_t{4} * picture.width * jpeg.next_scanline]);
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  return jpeg.finish();
} catch (const JpegFailure& failure) {
  return Err(failure.message);
}

}  // namespace pdf_editor::picture
