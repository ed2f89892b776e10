#include "pdf_engine/picture/encode.h"

#include <png.h>

#include <csetjmp>
#include <cstdio>
#include <cstdlib>

// After <cstdio>, which it needs but does not include.
#include <jpeglib.h>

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

namespace {

struct JpegFailure : jpeg_error_mgr {
  std::jmp_buf back;
  char message[JMSG_LENGTH_MAX];
};

/// Nothing with a destructor may live here: the library leaves with longjmp.
bool write_jpeg(const Pixels& picture, uint8_t* row, uint8_t*& out, unsigned long& size,
                JpegFailure& failure) {
  jpeg_compress_struct jpeg;
  jpeg.err = jpeg_std_error(&failure);
  failure.error_exit = [](j_common_ptr common) {
    auto* self = static_cast<JpegFailure*>(common->err);
    self->format_message(common, self->message);
    std::longjmp(self->back, 1);
  };
  if (setjmp(failure.back)) {
    jpeg_destroy_compress(&jpeg);
    return false;
  }
  jpeg_create_compress(&jpeg);
  jpeg_mem_dest(&jpeg, &out, &size);
  jpeg.image_width = picture.width;
  jpeg.image_height = picture.height;
  jpeg.input_components = 3;
  jpeg.in_color_space = JCS_RGB;
  jpeg_set_defaults(&jpeg);
  jpeg_set_quality(&jpeg, 90, TRUE);
  for (int i = 0; i < jpeg.num_components; ++i)
    jpeg.comp_info[i].h_samp_factor = jpeg.comp_info[i].v_samp_factor = 1;
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    const uint8_t* pixel = &picture.bgra[size_t{4} * picture.width * jpeg.next_scanline];
    for (uint32_t x = 0; x < picture.width; ++x, pixel += 4) {
      row[3 * x] = pixel[2];
      row[3 * x + 1] = pixel[1];
      row[3 * x + 2] = pixel[0];
    }
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  return true;
}

}  // namespace

Result<std::string, std::string> encode_jpeg(const Pixels& picture) {
  std::string row(size_t{3} * picture.width, '\0');
  uint8_t* out = nullptr;
  unsigned long size = 0;
  JpegFailure failure;
  bool written = write_jpeg(picture, reinterpret_cast<uint8_t*>(row.data()), out, size, failure);
  std::string bytes(reinterpret_cast<const char*>(out), written ? size : 0);
  std::free(out);
  if (!written) return Err(std::string(failure.message));
  return bytes;
}

}  // namespace pdf_editor::picture
