#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace pdf_editor::picture {

struct JpegHeader {
  uint32_t width, height;
  uint32_t components;  ///< 1 gray, 3 red, green and blue, 4 inks
  bool inverted;        ///< inks as Adobe's programs store them: 0 is full
};
/// What a PDF file must say about a JPEG picture that it holds. Nothing when it is none.
std::optional<JpegHeader> read_jpeg_header(std::string_view jpeg);
/// What its colours mean: an ICC profile for as many components, empty when there is none.
std::string colour_profile_of(std::string_view jpeg);

}  // namespace pdf_editor::picture
