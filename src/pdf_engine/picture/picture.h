#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/result.h"

// Picture files: JPEG, PNG, TIFF, WebP, GIF and BMP, told apart by what they contain. Everything is
// upright when it leaves here, whichever way the camera was held.

namespace pdf_editor::picture {

enum class Format : uint8_t { Jpeg, Png, Tiff, WebP, Gif, Bmp };
enum class Failure : uint8_t { Unreadable, NotAPicture, Damaged, TooLarge };

/// By the first bytes of the file; none when it is no picture.
std::optional<Format> format_of(std::string_view file);

/// What a file says of its picture; reading it costs next to nothing.
struct Facts {
  Format format = Format::Jpeg;
  uint32_t width = 0, height = 0;  ///< upright
  uint8_t orientation = 1;         ///< as cameras count, 1 to 8; 1: stored upright
  uint32_t pages = 1;              ///< of a TIFF file, which may hold a whole letter
  bool is_copy = false;            ///< a small rendition or a mask of another of these pages
  float dot_height = 1;            ///< of one pixel, in pixel widths: those of faxes are high
};
Result<Facts, Failure> read_facts(std::string_view file, uint32_t page = 0);

/// More than these are never decoded: they take 400 MB.
constexpr uint64_t most_pixels = 100'000'000;

/// Blue, green, red, alpha; alpha is not multiplied into the others.
struct Bitmap {
  uint32_t width = 0, height = 0;
  std::vector<uint8_t> bgra;
  bool opaque = true;
};
/// `shrink_to`: the most pixels on the longer side.
Result<Bitmap, Failure> decode(std::string_view file, uint32_t shrink_to = UINT32_MAX,
                               uint32_t page = 0);

struct Limits {
  uint64_t file_size = 64 << 20;
  uint32_t keep_up_to = 6000;  ///< pixels on the longer side of a JPEG that stays as it is
  uint32_t shrink_to = 2400;   ///< others
};

/// A picture to draw or to put into a document.
struct Picture {
  uint32_t width = 0, height = 0;
  std::string jpeg;  ///< the file itself, if it can be used as it is
  Bitmap pixels;     ///< else
};
Result<Picture, Failure> picture_from_bytes(std::string file, const Limits& limits = {});

struct PictureError {
  std::string file_name;
  Failure reason;
};
/// Blocks until the file is read.
Result<Picture, PictureError> read_picture_file(const std::filesystem::path& path,
                                                const Limits& limits = {});

}  // namespace pdf_editor::picture
