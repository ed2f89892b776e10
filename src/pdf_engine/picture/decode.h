#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/result.h"

// Picture files of every kind that the program opens.

namespace pdf_editor::picture {

enum class Format : uint8_t { Jpeg, Png, Gif, Bmp, WebP, Tiff };
/// By the first bytes of the file; nothing when it is no picture.
std::optional<Format> format_of(std::string_view file);

/// How a camera was held: what the pixels need to stand upright.
struct Orientation {
  uint8_t quarter_turns = 0;  ///< clockwise, done after mirroring
  bool mirrored = false;      ///< left and right change places
};

struct PictureInfo {
  Format format{};
  uint32_t width = 0, height = 0;  ///< of the pixels as they are stored
  Orientation orientation;

  uint32_t upright_width() const { return orientation.quarter_turns % 2 ? height : width; }
  uint32_t upright_height() const { return orientation.quarter_turns % 2 ? width : height; }
};
/// Without unpacking the pixels. Nothing when the file is damaged or no picture.
std::optional<PictureInfo> read_info(std::string_view file);

/// Blue, green, red, alpha, not multiplied; rows from the top without gaps, as they are stored.
struct DecodedPicture {
  std::vector<uint8_t> bgra;
  uint32_t width = 0, height = 0;
};
inline constexpr uint64_t most_pixels = uint64_t{1} << 28;
/// The first picture of the file, or why it cannot be shown.
Result<DecodedPicture, std::string> decode(std::string_view file);

}  // namespace pdf_editor::picture
