/*
 * Recognises a picture by its first bytes, reports its size and orientation, and decodes it to
 * BGRA with 8 bits per channel. Both read_info and decode start with format_of and then branch by
 * format. The decoders for JPEG, PNG, GIF, WebP and TIFF take the size from the file, let blank
 * check it and provide the buffer, and then fill that buffer; bitmaps are left to decode_bmp.
 * Pixels are not turned by the orientation, which read_info reports separately.
 */
#include "pdf_engine/picture/decode.h"

#include <gif_lib.h>
#include <png.h>
#include <tiffio.h>
#include <webp/decode.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstring>
#include <memory>
#include <span>

#include "pdf_engine/picture/bmp.h"
#include "pdf_engine/picture/jpeg_header.h"
#include "pdf_engine/picture/jpeg_library.h"

namespace pdf_editor::picture {
namespace {

using Decoded = Result<DecodedPicture, std::string>;

const uint8_t* bytes_of(std::string_view file) {
  return reinterpret_cast<const uint8_t*>(file.data());
}

// Called before any pixels are decoded, so a header with absurd dimensions costs no memory. The
// buffer starts as zeros, which is fully transparent; decode_gif relies on that.
Result<DecodedPicture, std::string> blank(uint64_t width, uint64_t height) {
  if (width == 0 || height == 0) return Err(std::string("the picture is empty"));
  // Dividing instead of multiplying keeps the test itself from overflowing.
  if (width > most_pixels / height) return Err(std::string("the picture is too large"));
  return DecodedPicture{std::vector<uint8_t>(width * height * 4), static_cast<uint32_t>(width),
                        static_cast<uint32_t>(height)};
}

// JPEG

/// Inks without a profile, as the simplest printer would mix them.
void inks_to_pixels(const uint8_t* row, uint32_t width, bool inverted, uint8_t* out) {
  for (uint32_t x = 0; x < width; ++x, row += 4, out += 4) {
    // Turns ink into the light it leaves. Inverted files store that light already, with 255 for no
    // ink.
    const auto light = [&](int ink) { return inverted ? row[ink] : 255 - row[ink]; };
    // Cyan takes away red, magenta green and yellow blue, hence 2 - colour in BGRA order. Cyan 55
    // and black 127, not inverted, leave 200 and 128, so red is 200 * 128 / 255 = 100.
    for (int colour = 0; colour < 3; ++colour)
      out[2 - colour] = static_cast<uint8_t>(light(colour) * light(3) / 255);
    out[3] = 255;
  }
}

// The try block spans the whole body, so a JpegFailure thrown at any step, from header to last
// row, becomes an error result.
Decoded decode_jpeg(std::string_view file) try {
  JpegReader jpeg(file);
  jpeg_read_header(&jpeg, TRUE);
  // The library can bring four components to CMYK but not to BGRA, so those rows take a detour
  // through inks_to_pixels. Others are written straight into the picture.
  const bool is_ink = jpeg.num_components == 4;
  jpeg.out_color_space = is_ink ? JCS_CMYK : JCS_EXT_BGRA;
  auto picture = TRY(blank(jpeg.image_width, jpeg.image_height));
  jpeg_start_decompress(&jpeg);
  std::vector<uint8_t> inks(is_ink ? size_t{4} * picture.width : 0);
  while (jpeg.output_scanline < jpeg.output_height) {
    // Must be worked out before the read, because jpeg_read_scanlines advances output_scanline.
    uint8_t* out = picture.bgra.data() + size_t{4} * picture.width * jpeg.output_scanline;
    JSAMPROW row = is_ink ? inks.data() : out;
    jpeg_read_scanlines(&jpeg, &row, 1);
    if (is_ink) inks_to_pixels(inks.data(), picture.width, jpeg.saw_Adobe_marker, out);
  }
  return picture;
} catch (const JpegFailure& failure) {
  return Err(failure.message);
}

// The others

Decoded decode_png(std::string_view file) {
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  // Frees what the library holds on every way out, including the early return from TRY when the
  // size is refused.
  const std::unique_ptr<png_image, decltype(&png_image_free)> guard(&png, png_image_free);
  if (!png_image_begin_read_from_memory(&png, file.data(), file.size()))
    return Err(std::string(png.message));
  auto picture = TRY(blank(png.width, png.height));
  // Set after the header is read, since that step fills in the file's own format. The library then
  // converts palettes, greys and 16-bit channels by itself.
  png.format = PNG_FORMAT_BGRA;
  if (!png_image_finish_read(&png, nullptr, picture.bgra.data(), 0, nullptr))
    return Err(std::string(png.message));
  return picture;
}

Decoded decode_webp(std::string_view file) {
  int width = 0, height = 0;
  if (!WebPGetInfo(bytes_of(file), file.size(), &width, &height))
    return Err(std::string("the picture is damaged"));
  // The size comes from the header alone, so blank can refuse it before the decoder runs.
  auto picture = TRY(blank(static_cast<uint64_t>(width), static_cast<uint64_t>(height)));
  if (!WebPDecodeBGRAInto(bytes_of(file), file.size(), picture.bgra.data(), picture.bgra.size(),
                          width * 4))
    return Err(std::string("the picture is damaged"));
  return picture;
}

// Hands the library its next bytes and drops them from the view behind UserData. At the end it
// returns fewer than asked for, which the library takes as a failed read.
int read_gif(GifFileType* gif, GifByteType* out, int size) {
  auto& rest = *static_cast<std::string_view*>(gif->UserData);
  const size_t count = std::min(rest.size(), static_cast<size_t>(size));
  std::memcpy(out, rest.data(), count);
  rest.remove_prefix(count);
  return static_cast<int>(count);
}

/// The first frame on its canvas.
Decoded decode_gif(std::string_view file) {
  // The library keeps a pointer to this view. It is declared before the handle so that it is still
  // there when the handle is closed.
  std::string_view rest = file;
  const std::unique_ptr<GifFileType, void (*)(GifFileType*)> gif(
      DGifOpen(&rest, read_gif, nullptr), [](GifFileType* open) { DGifCloseFile(open, nullptr); });
  if (!gif) return Err(std::string("the picture is damaged"));
  auto picture = TRY(blank(static_cast<uint64_t>(std::max(gif->SWidth, 0)),
                           static_cast<uint64_t>(std::max(gif->SHeight, 0))));
  // This value is no valid palette index, so without a control block no pixel counts as
  // transparent.
  int transparent = NO_TRANSPARENT_COLOR;
  GifRecordType record = UNDEFINED_RECORD_TYPE;
  // Extensions come before the frame they apply to. They are walked until the first image, which
  // is drawn and returned; later frames are not read.
  while (DGifGetRecordType(gif.get(), &record) == GIF_OK && record != TERMINATE_RECORD_TYPE) {
    if (record == EXTENSION_RECORD_TYPE) {
      int code = 0;
      GifByteType* block = nullptr;
      if (DGifGetExtension(gif.get(), &code, &block) != GIF_OK) break;
      // The first byte of a block is its length and the data follows, hence block[0] and block +
      // 1.
      while (block) {
        GraphicsControlBlock control;
        if (code == GRAPHICS_EXT_FUNC_CODE &&
            DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK)
          transparent = control.TransparentColor;
        // Leaves just the inner loop; the next record is then tried.
        if (DGifGetExtensionNext(gif.get(), &block) != GIF_OK) break;
      }
      continue;
    }
    if (record != IMAGE_DESC_RECORD_TYPE || DGifGetImageDesc(gif.get()) != GIF_OK) break;
    const GifImageDesc& frame = gif->Image;
    // A frame's own palette goes before the one shared by the file.
    const ColorMapObject* colours = frame.ColorMap ? frame.ColorMap : gif->SColorMap;
    if (!colours || frame.Width <= 0 || frame.Height <= 0) break;
    std::vector<GifPixelType> line(static_cast<size_t>(frame.Width));
    // First row and step of each interlace pass. For 10 rows the order is 0, 8, then 4, then 2, 6,
    // then 1, 3, 5, 7, 9.
    constexpr std::array<std::pair<int, int>, 4> passes = {{{0, 8}, {4, 8}, {2, 4}, {1, 2}}};
    const auto read_lines = [&](int first, int step) {
      for (int y = first; y < frame.Height; y += step) {
        // Each line is decoded even if it falls outside the canvas, because the compressed data
        // can only be read in sequence.
        if (DGifGetLine(gif.get(), line.data(), frame.Width) != GIF_OK) return false;
        const int row = frame.Top + y;
        if (row < 0 || row >= gif->SHeight) continue;
        for (int x = 0; x < frame.Width; ++x) {
          const int column = frame.Left + x;
          if (column < 0 || column >= gif->SWidth) continue;
          // Skipped pixels keep the transparent zeros from blank. The second test keeps the lookup
          // inside the palette.
          if (line[x] == transparent || line[x] >= colours->ColorCount) continue;
          const GifColorType& colour = colours->Colors[line[x]];
          uint8_t* pixel = picture.bgra.data() + 4 * (static_cast<size_t>(row) * picture.width +
                                                      static_cast<size_t>(column));
          pixel[0] = colour.Blue, pixel[1] = colour.Green, pixel[2] = colour.Red, pixel[3] = 255;
        }
      }
      return true;
    };
    // A file that ends early shows what it has.
    if (frame.Interlace)
      for (const auto& [first, step] : passes) {
        if (!read_lines(first, step)) break;
      }
    else
      read_lines(0, 1);
    return picture;
  }
  // Reached when the file ends or breaks off before a usable frame.
  return Err(std::string("the picture is damaged"));
}

// The library's view of a file in memory. It must outlive the handle from open_tiff, which holds
// its address.
struct TiffData {
  std::string_view bytes;
  uint64_t position = 0;
};

std::unique_ptr<TIFF, decltype(&TIFFClose)> open_tiff(TiffData& data) {
  // These handlers belong to the whole process, not to this handle: they silence the library for
  // other users too.
  TIFFSetErrorHandler(nullptr);
  TIFFSetWarningHandler(nullptr);
  const auto read = [](thandle_t handle, void* out, tmsize_t size) -> tmsize_t {
    auto& file = *static_cast<TiffData*>(handle);
    // A seek may have gone past the end. Without this limit the subtraction below would wrap
    // around to a huge count.
    const uint64_t start = std::min<uint64_t>(file.position, file.bytes.size());
    const auto count = static_cast<tmsize_t>(
        std::min<uint64_t>(static_cast<uint64_t>(size), file.bytes.size() - start));
    std::memcpy(out, file.bytes.data() + start, static_cast<size_t>(count));
    file.position = start + static_cast<uint64_t>(count);
    return count;
  };
  const auto write = [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; };
  const auto seek = [](thandle_t handle, toff_t offset, int from) -> toff_t {
    auto& file = *static_cast<TiffData*>(handle);
    // The offset is unsigned, so a step backwards arrives as a huge number, and the sum wraps
    // around to the right place.
    file.position = offset + (from == SEEK_CUR   ? file.position
                              : from == SEEK_END ? file.bytes.size()
                                                 : 0);
    return file.position;
  };
  const auto close = [](thandle_t) { return 0; };
  const auto size = [](thandle_t handle) -> toff_t {
    return static_cast<TiffData*>(handle)->bytes.size();
  };
  // "m" turns off memory mapping, so the two mapping callbacks can be null.
  return {TIFFClientOpen("picture", "rm", &data, read, write, seek, close, size, nullptr, nullptr),
          TIFFClose};
}

Decoded decode_tiff(std::string_view file) {
  TiffData data{file};
  const auto tiff = open_tiff(data);
  uint32_t width = 0, height = 0;
  if (!tiff || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width) ||
      !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height))
    return Err(std::string("the picture is damaged"));
  auto picture = TRY(blank(width, height));
  auto* pixels = reinterpret_cast<uint32_t*>(picture.bgra.data());
  // With the orientation that the file names, rows stay as they are stored.
  uint16_t orientation = ORIENTATION_TOPLEFT;
  // Asking for the orientation that the file already has means the library has nothing to flip.
  // The caller learns of it through read_info.
  TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_ORIENTATION, &orientation);
  if (!TIFFReadRGBAImageOriented(tiff.get(), width, height, pixels, orientation, 0))
    return Err(std::string("the picture is damaged"));
  // The library delivers red first, so red and blue change places. Colours are then divided by
  // alpha again: 64 at alpha 128 becomes 64 * 255 / 128 = 127. Alpha 0 is left out, as it would
  // divide by zero.
  for (size_t i = 0; i < picture.bgra.size(); i += 4) {
    uint8_t* pixel = picture.bgra.data() + i;
    std::swap(pixel[0], pixel[2]);
    // The library multiplies.
    if (const int alpha = pixel[3]; alpha != 0 && alpha != 255)
      for (int colour = 0; colour < 3; ++colour)
        pixel[colour] = static_cast<uint8_t>(std::min(255, pixel[colour] * 255 / alpha));
  }
  return picture;
}

/// The values that cameras and scanners write, 1 to 8.
Orientation orientation_of(uint32_t value) {
  // The value is the index, so 6 picks {1, false}. Entry 0 is padding; it and values above 8 give
  // the default orientation.
  constexpr std::array<Orientation, 9> all = {
      {{}, {}, {0, true}, {2, false}, {2, true}, {3, true}, {1, false}, {1, true}, {3, false}}};
  return value < all.size() ? all[value] : Orientation{};
}

/// The one number that is needed of what a camera says about its picture.
Orientation jpeg_orientation(std::string_view file) {
  // Looks only through the first 128 KiB, since the camera's data stands near the front. The
  // length is spelled out because the marker contains zero bytes.
  const size_t start = file.substr(0, 1 << 17).find(std::string_view("Exif\0\0", 6));
  if (start == std::string_view::npos) return {};
  const std::string_view tiff = file.substr(start + 6);
  const bool is_little = tiff.starts_with("II");
  // Places beyond the end count as zero, so a damaged offset leads to an entry that does not match
  // rather than to a read outside the file.
  const auto number = [&](size_t at, size_t length) -> uint32_t {
    uint32_t value = 0;
    for (size_t i = 0; i < length; ++i) {
      const size_t place = is_little ? at + length - 1 - i : at + i;
      value = value << 8 | (place < tiff.size() ? static_cast<uint8_t>(tiff[place]) : 0);
    }
    return value;
  };
  // Offsets count from the start of the embedded TIFF data, not of the file. The directory holds a
  // 2-byte count and then entries of 12 bytes, with the value 8 bytes in: entry 2 starts at
  // directory + 26.
  const size_t directory = number(4, 4);
  for (uint32_t i = 0; i < std::min(number(directory, 2), 100u); ++i)
    if (const size_t entry = directory + 2 + 12 * size_t{i}; number(entry, 2) == 0x0112)
      return orientation_of(number(entry + 8, 2));
  return {};
}

}  // namespace

std::optional<Format> format_of(std::string_view file) {
  if (file.starts_with("\xff\xd8\xff")) return Format::Jpeg;
  if (file.starts_with("\x89PNG\r\n\x1a\n")) return Format::Png;
  if (file.starts_with("GIF87a") || file.starts_with("GIF89a")) return Format::Gif;
  // The length is checked first because substr throws when it starts beyond the end.
  if (file.starts_with("RIFF") && file.size() >= 12 && file.substr(8, 4) == "WEBP")
    return Format::WebP;
  // Explicit lengths are needed: a plain literal would end at its zero byte, and for "MM" nothing
  // after it would be compared.
  if (file.starts_with(std::string_view("II*\0", 4)) ||
      file.starts_with(std::string_view("MM\0*", 4)))
    return Format::Tiff;
  if (file.starts_with("BM")) return Format::Bmp;
  return std::nullopt;
}

std::optional<PictureInfo> read_info(std::string_view file) {
  const auto format = format_of(file);
  if (!format) return std::nullopt;
  PictureInfo info{.format = *format};
  // Yields 0 when the field is not fully in the file; the size test at the end then turns that
  // into no result.
  const auto number = [&](size_t at, size_t length, bool is_little) {
    uint32_t value = 0;
    for (size_t i = 0; i < length; ++i)
      value =
          value << 8 | (at + length <= file.size()
                            ? static_cast<uint8_t>(file[is_little ? at + length - 1 - i : at + i])
                            : 0);
    return value;
  };
  if (*format == Format::Jpeg) {
    const auto header = read_jpeg_header(file);
    if (!header) return std::nullopt;
    info.width = header->width, info.height = header->height;
    info.orientation = jpeg_orientation(file);
  } else if (*format == Format::Png) {
    // The PNG size follows 8 bytes of signature and 8 of chunk header, with the high byte first.
    // GIF stores its size with the low byte first.
    info.width = number(16, 4, false), info.height = number(20, 4, false);
  } else if (*format == Format::Gif) {
    info.width = number(6, 2, true), info.height = number(8, 2, true);
  } else if (*format == Format::WebP) {
    int width = 0, height = 0;
    if (!WebPGetInfo(bytes_of(file), file.size(), &width, &height)) return std::nullopt;
    info.width = static_cast<uint32_t>(width), info.height = static_cast<uint32_t>(height);
  } else if (*format == Format::Tiff) {
    TiffData data{file};
    const auto tiff = open_tiff(data);
    if (!tiff) return std::nullopt;
    // A missing tag leaves the field as it was, and a size that is still 0 is refused below.
    TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &info.width);
    TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &info.height);
    uint16_t orientation = ORIENTATION_TOPLEFT;
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_ORIENTATION, &orientation);
    info.orientation = orientation_of(orientation);
  } else if (const auto size = bmp_size(file)) {
    info.width = size->width, info.height = size->height;
  }
  // The one check that all formats share, so a caller can divide by either side of a returned
  // size.
  if (info.width == 0 || info.height == 0) return std::nullopt;
  return info;
}

// Goes by content alone; no file name is involved. Errors come back as text, whichever library
// found them.
Result<DecodedPicture, std::string> decode(std::string_view file) {
  const auto format = format_of(file);
  if (!format) return Err(std::string("the file is no picture"));
  switch (*format) {
    case Format::Jpeg:
      return decode_jpeg(file);
    case Format::Png:
      return decode_png(file);
    case Format::Gif:
      return decode_gif(file);
    case Format::WebP:
      return decode_webp(file);
    case Format::Tiff:
      return decode_tiff(file);
    case Format::Bmp:
      return decode_bmp(file);
  }
  return Err(std::string("the file is no picture"));
}

}  // namespace pdf_editor::picture
