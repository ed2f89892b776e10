#include <csetjmp>
#include <cstdio>
#include <cstring>

#include "pdf_engine/picture/decoders.h"
#include "pdf_engine/picture/jpeg_header.h"

// After <cstdio>, which it needs but does not include.
#include <jpeglib.h>

namespace pdf_editor::picture {
namespace {

uint8_t orientation(std::string_view file) {
  for (size_t at = 2; at + 4 <= file.size() && byte_at(file, at) == 0xff;) {
    uint32_t marker = byte_at(file, at + 1), length = big(file, at + 2, 2);
    if (marker == 0xda || length < 2) break;
    std::string_view segment = file.substr(at + 4, length - 2);
    if (marker == 0xe1 && segment.starts_with(std::string_view("Exif\0\0", 6)))
      return exif_orientation(segment.substr(6));
    at += marker == 0xff ? 1 : 2 + length;
  }
  return 1;
}

std::optional<Facts> facts(std::string_view file, uint32_t) {
  auto header = read_jpeg_header(file);
  if (!header) return std::nullopt;
  return Facts{.width = header->width, .height = header->height, .orientation = orientation(file)};
}

struct Failed : jpeg_error_mgr {
  std::jmp_buf back;
};

void write_row(const uint8_t* from, uint8_t* to, const jpeg_decompress_struct& jpeg) {
  bool has_inks = jpeg.out_color_space == JCS_CMYK;
  for (uint32_t x = 0; x < jpeg.output_width; ++x, to += 4) {
    to[3] = 255;
    if (!has_inks) {
      std::memcpy(to, from + 4 * x, 3);
      continue;
    }
    // Adobe's programs store how much white is left, others how much ink there is.
    const uint8_t* ink = from + 4 * x;
    auto light = [&](int which) -> uint32_t {
      return jpeg.saw_Adobe_marker ? ink[which] : 255u - ink[which];
    };
    for (int channel = 0; channel < 3; ++channel)
      to[channel] = static_cast<uint8_t>(light(2 - channel) * light(3) / 255);
  }
}

/// Nothing with a destructor may live here: the library leaves with longjmp.
bool read(std::string_view file, uint32_t shrink_to, Bitmap& out, std::vector<uint8_t>& row) {
  jpeg_decompress_struct jpeg;
  Failed failed;
  jpeg.err = jpeg_std_error(&failed);
  failed.error_exit = [](j_common_ptr common) {
    std::longjmp(static_cast<Failed*>(common->err)->back, 1);
  };
  failed.output_message = [](j_common_ptr) {};
  if (setjmp(failed.back)) {
    jpeg_destroy_decompress(&jpeg);
    return false;
  }
  jpeg_create_decompress(&jpeg);
  jpeg.mem->max_memory_to_use = 400 << 20;
  jpeg_mem_src(&jpeg, reinterpret_cast<const uint8_t*>(file.data()), file.size());
  jpeg_read_header(&jpeg, TRUE);
  bool has_inks = jpeg.jpeg_color_space == JCS_CMYK || jpeg.jpeg_color_space == JCS_YCCK;
  jpeg.out_color_space = has_inks ? JCS_CMYK : JCS_EXT_BGRX;
  // The library shrinks by eighths for nothing.
  uint64_t longer = jpeg.image_width > jpeg.image_height ? jpeg.image_width : jpeg.image_height;
  jpeg.scale_denom = 8;
  jpeg.scale_num = 8;
  while (jpeg.scale_num > 1 && longer * (jpeg.scale_num - 1) / 8 >= shrink_to) --jpeg.scale_num;
  jpeg_start_decompress(&jpeg);
  out = empty_bitmap(jpeg.output_width, jpeg.output_height);
  row.resize(size_t{4} * jpeg.output_width);
  uint8_t* line = row.data();
  while (jpeg.output_scanline < jpeg.output_height) {
    uint8_t* to = &out.bgra[size_t{4} * jpeg.output_width * jpeg.output_scanline];
    jpeg_read_scanlines(&jpeg, &line, 1);
    write_row(line, to, jpeg);
  }
  // An end that is missing costs only the lower part.
  jpeg_destroy_decompress(&jpeg);
  return true;
}

std::optional<Bitmap> decode(std::string_view file, uint32_t shrink_to, uint32_t) {
  Bitmap bitmap;
  std::vector<uint8_t> row;
  if (!read(file, shrink_to, bitmap, row)) return std::nullopt;
  return bitmap;
}

}  // namespace

const Decoder jpeg_decoder{Format::Jpeg,
                           [](std::string_view file) { return file.starts_with("\xff\xd8\xff"); },
                           facts, decode};

}  // namespace pdf_editor::picture
