#include "pdf_engine/picture/jpeg.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>

#include "pdf_engine/picture/jpeg_header.h"

// After <cstdio>, which it needs but does not include.
#include <jpeglib.h>

namespace pdf_editor::picture {
namespace {

struct Failure : jpeg_error_mgr {
  std::jmp_buf back;
  char message[JMSG_LENGTH_MAX] = "the picture is damaged";

  jpeg_error_mgr* begin() {
    jpeg_std_error(this);
    error_exit = [](j_common_ptr common) {
      auto* self = static_cast<Failure*>(common->err);
      self->format_message(common, self->message);
      std::longjmp(self->back, 1);
    };
    // A warning means damaged data.
    emit_message = [](j_common_ptr common, int level) {
      if (level < 0) common->err->error_exit(common);
    };
    return this;
  }
};

struct Output {
  uint8_t* bytes = nullptr;
  unsigned long size = 0;
  ~Output() { std::free(bytes); }
  std::string text() const { return {reinterpret_cast<const char*>(bytes), size}; }
};

// Nothing with a destructor may live in these functions: the library leaves them with longjmp.

void set_source(jpeg_decompress_struct& jpeg, std::string_view bytes) {
  jpeg_mem_src(&jpeg, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
}

bool decode(std::string_view bytes, JpegPicture& picture, Failure& failure) {
  jpeg_decompress_struct jpeg;
  jpeg.err = failure.begin();
  if (setjmp(failure.back)) {
    jpeg_destroy_decompress(&jpeg);
    return false;
  }
  jpeg_create_decompress(&jpeg);
  set_source(jpeg, bytes);
  jpeg_read_header(&jpeg, TRUE);
  picture.has_adobe_marker = jpeg.saw_Adobe_marker;
  picture.inks_are_luminance = jpeg.jpeg_color_space == JCS_YCCK;
  if (jpeg.num_components == 4) jpeg.out_color_space = JCS_CMYK;
  jpeg_start_decompress(&jpeg);
  const Samples& samples = picture.samples;
  const bool fits = jpeg.output_width == samples.width && jpeg.output_height == samples.height &&
                    jpeg.output_components == static_cast<int>(samples.colors);
  while (fits && jpeg.output_scanline < jpeg.output_height) {
    auto* row = reinterpret_cast<uint8_t*>(picture.samples.bytes.data()) +
                samples.row_bytes() * jpeg.output_scanline;
    jpeg_read_scanlines(&jpeg, &row, 1);
  }
  if (fits) jpeg_finish_decompress(&jpeg);
  jpeg_destroy_decompress(&jpeg);
  return fits;
}

bool encode(const JpegPicture& picture, int quality, Output& out, Failure& failure) {
  const Samples& samples = picture.samples;
  jpeg_compress_struct jpeg;
  jpeg.err = failure.begin();
  if (setjmp(failure.back)) {
    jpeg_destroy_compress(&jpeg);
    return false;
  }
  jpeg_create_compress(&jpeg);
  jpeg_mem_dest(&jpeg, &out.bytes, &out.size);
  jpeg.image_width = samples.width;
  jpeg.image_height = samples.height;
  jpeg.input_components = static_cast<int>(samples.colors);
  jpeg.in_color_space = samples.colors == 1   ? JCS_GRAYSCALE
                        : samples.colors == 3 ? JCS_RGB
                                              : JCS_CMYK;
  jpeg_set_defaults(&jpeg);
  if (samples.colors == 4) {
    jpeg_set_colorspace(&jpeg, picture.inks_are_luminance ? JCS_YCCK : JCS_CMYK);
    jpeg.write_Adobe_marker = picture.has_adobe_marker;
  }
  jpeg_set_quality(&jpeg, quality, TRUE);
  jpeg.optimize_coding = TRUE;
  jpeg_simple_progression(&jpeg);
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    auto* row = reinterpret_cast<uint8_t*>(const_cast<char*>(samples.bytes.data())) +
                samples.row_bytes() * jpeg.next_scanline;
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  return true;
}

bool repack(std::string_view bytes, Output& out, Failure& failure) {
  jpeg_decompress_struct old;
  jpeg_compress_struct jpeg;
  old.err = jpeg.err = failure.begin();
  jpeg_create_decompress(&old);
  jpeg_create_compress(&jpeg);
  if (setjmp(failure.back)) {
    jpeg_destroy_compress(&jpeg);
    jpeg_destroy_decompress(&old);
    return false;
  }
  set_source(old, bytes);
  jpeg_read_header(&old, TRUE);
  jvirt_barray_ptr* coefficients = jpeg_read_coefficients(&old);
  jpeg_copy_critical_parameters(&old, &jpeg);
  jpeg.write_Adobe_marker = old.saw_Adobe_marker;
  jpeg.optimize_coding = TRUE;
  jpeg_simple_progression(&jpeg);
  jpeg_mem_dest(&jpeg, &out.bytes, &out.size);
  jpeg_write_coefficients(&jpeg, coefficients);
  jpeg_finish_compress(&jpeg);
  jpeg_finish_decompress(&old);
  jpeg_destroy_compress(&jpeg);
  jpeg_destroy_decompress(&old);
  return true;
}

}  // namespace

Result<JpegPicture, std::string> decode_jpeg(std::string_view jpeg) {
  const auto header = read_jpeg_header(jpeg);
  if (!header) return Err(std::string("the picture is no JPEG"));
  JpegPicture picture{{header->width, header->height, header->components}};
  picture.samples.bytes.resize(picture.samples.row_bytes() * header->height);
  Failure failure;
  if (!decode(jpeg, picture, failure)) return Err(std::string(failure.message));
  return picture;
}

Result<std::string, std::string> encode_jpeg(const JpegPicture& picture, int quality) {
  Output out;
  Failure failure;
  if (!encode(picture, quality, out, failure)) return Err(std::string(failure.message));
  return out.text();
}

Result<std::string, std::string> repack_jpeg(std::string_view jpeg) {
  Output out;
  Failure failure;
  if (!repack(jpeg, out, failure)) return Err(std::string(failure.message));
  return out.text();
}

}  // namespace pdf_editor::picture
