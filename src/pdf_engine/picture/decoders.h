#pragma once

#include <optional>
#include <span>

#include "pdf_engine/picture/picture.h"

// One decoder for each format, in a file of its own. `facts` reads the header only and leaves the
// picture as it is stored; `decode` may count on a size that was checked.

namespace pdf_editor::picture {

struct Decoder {
  Format format;
  bool (*recognises)(std::string_view file);
  std::optional<Facts> (*facts)(std::string_view file, uint32_t page);
  /// A picture may come out smaller, but not below `shrink_to` on its longer side.
  std::optional<Bitmap> (*decode)(std::string_view file, uint32_t shrink_to, uint32_t page);
};
extern const Decoder jpeg_decoder, png_decoder, tiff_decoder, webp_decoder, gif_decoder,
    bmp_decoder;

/// From Exif data, which begins with the byte order; 1 if there is none to be found.
uint8_t exif_orientation(std::string_view exif);

/// Numbers of a file; 0 behind its end.
inline uint32_t byte_at(std::string_view file, size_t at) {
  return at < file.size() ? static_cast<uint8_t>(file[at]) : 0;
}
inline uint32_t little(std::string_view file, size_t at, int bytes) {
  uint32_t value = 0;
  for (int i = bytes; i-- > 0;) value = value << 8 | byte_at(file, at + static_cast<size_t>(i));
  return value;
}
inline uint32_t big(std::string_view file, size_t at, int bytes) {
  uint32_t value = 0;
  for (int i = 0; i < bytes; ++i) value = value << 8 | byte_at(file, at + static_cast<size_t>(i));
  return value;
}

inline std::string_view part(std::string_view file, size_t at, size_t size) {
  return at < file.size() ? file.substr(at, size) : std::string_view();
}

inline Bitmap empty_bitmap(uint32_t width, uint32_t height) {
  return {width, height, std::vector<uint8_t>(size_t{4} * width * height)};
}

}  // namespace pdf_editor::picture
