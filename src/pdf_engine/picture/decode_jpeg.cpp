#include <algorithm>
#include <cstring>

#include "pdf_engine/picture/decoders.h"
#include "pdf_engine/picture/jpeg_header.h"
#include "pdf_engine/picture/jpeg_library.h"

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

std::optional<Bitmap> decode(std::string_view file, uint32_t shrink_to, uint32_t) try {
  JpegReader jpeg(file);
  jpeg.mem->max_memory_to_use = 400 << 20;
  jpeg_read_header(&jpeg, TRUE);
  bool has_inks = jpeg.jpeg_color_space == JCS_CMYK || jpeg.jpeg_color_space == JCS_YCCK;
  jpeg.out_color_space = has_inks ? JCS_CMYK : JCS_EXT_BGRX;
  // The library shrinks by eighths for nothing.
  uint64_t longer = std::max(jpeg.image_width, jpeg.image_height);
  jpeg.scale_denom = jpeg.scale_num = 8;
  while (jpeg.scale_num > 1 && longer * (jpeg.scale_num - 1) / 8 >= shrink_to) --jpeg.scale_num;
  jpeg_start_decompress(&jpeg);
  Bitmap bitmap = empty_bitmap(jpeg.output_width, jpeg.output_height);
  std::vector<uint8_t> row(size_t{4} * jpeg.output_width);
  uint8_t* line = row.data();
  while (jpeg.output_scanline < jpeg.output_height) {
    uint8_t* to = &bitmap.bgra[row.size() * jpeg.output_scanline];
    jpeg_read_scanlines(&jpeg, &line, 1);
    write_row(line, to, jpeg);
  }
  return bitmap;
} catch (const JpegFailure&) {
  return std::nullopt;
}

}  // namespace

const Decoder jpeg_decoder{Format::Jpeg,
                           [](std::string_view file) { return file.starts_with("\xff\xd8\xff"); },
                           facts, decode};

}  // namespace pdf_editor::picture
