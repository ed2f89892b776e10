#pragma once

#include <string>
#include <string_view>

#include "foundation/result.h"
#include "pdf_engine/picture/samples.h"

// JPEG pictures as PDF files hold them. Failures give the library's message.

namespace pdf_editor::picture {

struct JpegPicture {
  Samples samples;  ///< gray; red, green and blue; or inks
  /// How inks are stored, which tells readers whether 0 is full.
  bool has_adobe_marker = false;
  bool inks_are_luminance = false;
};

/// Fails for damaged data, too.
Result<JpegPicture, std::string> decode_jpeg(std::string_view jpeg,
                                             uint64_t most_pixels = uint64_t{1} << 28);
/// `quality` goes up to 100.
Result<std::string, std::string> encode_jpeg(const JpegPicture& picture, int quality);
/// The same pixels in fewer bytes, without the notes of cameras and programs.
Result<std::string, std::string> repack_jpeg(std::string_view jpeg);

}  // namespace pdf_editor::picture
