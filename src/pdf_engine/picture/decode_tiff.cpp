#include <tiffio.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "pdf_engine/picture/black_and_white.h"
#include "pdf_engine/picture/decoders.h"

namespace pdf_editor::picture {
namespace {

/// The library reads through these, as if from a file.
struct Source {
  std::string_view file;
  uint64_t at = 0;

  static Source& of(thandle_t handle) { return *static_cast<Source*>(handle); }
  static tmsize_t read(thandle_t handle, void* to, tmsize_t count) {
    Source& it = of(handle);
    if (it.at >= it.file.size() || count <= 0) return 0;
    size_t size = std::min(static_cast<size_t>(count), it.file.size() - it.at);
    std::memcpy(to, it.file.data() + it.at, size);
    it.at += size;
    return static_cast<tmsize_t>(size);
  }
  static tmsize_t write(thandle_t, void*, tmsize_t) { return 0; }
  static toff_t seek(thandle_t handle, toff_t offset, int from) {
    Source& it = of(handle);
    if (from == SEEK_SET) it.at = 0;
    if (from == SEEK_END) it.at = it.file.size();
    return it.at += offset;
  }
  static int close(thandle_t) { return 0; }
  static toff_t size(thandle_t handle) { return of(handle).file.size(); }
};

using TiffPtr = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

TiffPtr open(Source& source) {
  // It would write to the terminal.
  [[maybe_unused]] static bool is_quiet = [] {
    TIFFSetErrorHandler(nullptr);
    TIFFSetWarningHandler(nullptr);
    return true;
  }();
  return {TIFFClientOpen("picture", "rm", &source, Source::read, Source::write, Source::seek,
                         Source::close, Source::size, nullptr, nullptr),
          TIFFClose};
}

Facts facts_of(TIFF* tiff) {
  Facts facts;
  TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &facts.width);
  TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &facts.height);
  uint16_t orientation = 1;
  TIFFGetFieldDefaulted(tiff, TIFFTAG_ORIENTATION, &orientation);
  if (orientation >= 1 && orientation <= 8) facts.orientation = static_cast<uint8_t>(orientation);
  float across = 0, down = 0;  // dots for each unit of length
  TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &across);
  TIFFGetField(tiff, TIFFTAG_YRESOLUTION, &down);
  // Fax machines use half or twice as many lines as columns; what is further off is a mistake.
  if (down > 0 && across / down > 0.4f && across / down < 2.5f) facts.dot_height = across / down;
  uint32_t kind = 0;
  TIFFGetFieldDefaulted(tiff, TIFFTAG_SUBFILETYPE, &kind);
  facts.is_copy = kind & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK);
  return facts;
}

std::optional<Facts> facts(std::string_view file, uint32_t page) {
  Source source{file};
  TiffPtr tiff = open(source);
  if (!tiff) return std::nullopt;
  uint32_t pages = std::max<uint32_t>(TIFFNumberOfDirectories(tiff.get()), 1);
  if (!TIFFSetDirectory(tiff.get(), static_cast<tdir_t>(page))) return std::nullopt;
  Facts facts = facts_of(tiff.get());
  facts.pages = pages;
  return facts;
}

/// Pictures for print with 16 bits for each ink, which the library reads but does not convert.
std::optional<Bitmap> decode_fine_inks(TIFF* tiff, const Facts& facts) {
  uint16_t colours = 0, bits = 0, samples = 0, planes = 0;
  TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &colours);
  TIFFGetFieldDefaulted(tiff, TIFFTAG_BITSPERSAMPLE, &bits);
  TIFFGetFieldDefaulted(tiff, TIFFTAG_SAMPLESPERPIXEL, &samples);
  TIFFGetFieldDefaulted(tiff, TIFFTAG_PLANARCONFIG, &planes);
  const size_t row_size = size_t{facts.width} * samples;
  if (colours != PHOTOMETRIC_SEPARATED || bits != 16 || samples < 4 || samples > 8 ||
      planes != PLANARCONFIG_CONTIG || TIFFIsTiled(tiff) ||
      static_cast<size_t>(TIFFScanlineSize(tiff)) != 2 * row_size)
    return std::nullopt;
  std::vector<uint16_t> row(row_size);
  Bitmap bitmap = empty_bitmap(facts.width, facts.height);
  uint8_t* to = bitmap.bgra.data();
  for (uint32_t y = 0; y < facts.height; ++y) {
    if (TIFFReadScanline(tiff, row.data(), y) < 0) return std::nullopt;
    for (const uint16_t* inks = row.data(); inks != row.data() + row_size; inks += samples) {
      const auto light = [&](int ink) {
        return static_cast<uint8_t>((255 - (inks[ink] >> 8)) * (255 - (inks[3] >> 8)) / 255);
      };
      *to++ = light(2), *to++ = light(1), *to++ = light(0), *to++ = 255;
    }
  }
  return bitmap;
}

std::optional<Bitmap> decode(std::string_view file, uint32_t, uint32_t page) {
  Source source{file};
  TiffPtr tiff = open(source);
  if (!tiff || !TIFFSetDirectory(tiff.get(), static_cast<tdir_t>(page))) return std::nullopt;
  Facts facts = facts_of(tiff.get());
  if (!facts.width || !facts.height || uint64_t{facts.width} * facts.height > most_pixels)
    return std::nullopt;
  std::vector<uint32_t> pixels(size_t{facts.width} * facts.height);
  // In the order in which they are stored: turning is the same for all formats.
  if (!TIFFReadRGBAImageOriented(tiff.get(), facts.width, facts.height, pixels.data(),
                                 facts.orientation, 0))
    return decode_fine_inks(tiff.get(), facts);
  Bitmap bitmap = empty_bitmap(facts.width, facts.height);
  uint8_t* to = bitmap.bgra.data();
  for (uint32_t pixel : pixels) {
    uint32_t alpha = TIFFGetA(pixel);
    auto straight = [&](uint32_t channel) {
      return static_cast<uint8_t>(alpha ? std::min(channel * 255 / alpha, 255u) : 0);
    };
    to[0] = straight(TIFFGetB(pixel));
    to[1] = straight(TIFFGetG(pixel));
    to[2] = straight(TIFFGetR(pixel));
    to[3] = static_cast<uint8_t>(alpha);
    bitmap.opaque &= alpha == 255;
    to += 4;
  }
  return bitmap;
}

}  // namespace

std::optional<std::string> decode_fax(std::string_view data, BitSize size) {
  // The library knows faxes as parts of files alone.
  struct Entry {
    uint16_t tag, type;
    uint32_t count, value;
  };
  const uint32_t length = static_cast<uint32_t>(data.size());
  constexpr uint32_t head = 8;
  const Entry entries[] = {
      {TIFFTAG_IMAGEWIDTH, TIFF_LONG, 1, size.width},
      {TIFFTAG_IMAGELENGTH, TIFF_LONG, 1, size.height},
      {TIFFTAG_BITSPERSAMPLE, TIFF_SHORT, 1, 1},
      {TIFFTAG_COMPRESSION, TIFF_SHORT, 1, COMPRESSION_CCITTFAX4},
      {TIFFTAG_PHOTOMETRIC, TIFF_SHORT, 1, PHOTOMETRIC_MINISWHITE},
      {TIFFTAG_STRIPOFFSETS, TIFF_LONG, 1, head},
      {TIFFTAG_ROWSPERSTRIP, TIFF_LONG, 1, size.height},
      {TIFFTAG_STRIPBYTECOUNTS, TIFF_LONG, 1, length},
  };
  std::string file("II*\0", 4);
  const auto add = [&](auto number) {
    for (size_t i = 0; i < sizeof number; ++i) file += static_cast<char>(number >> 8 * i & 0xff);
  };
  add(head + length);
  file += data;
  add(static_cast<uint16_t>(std::size(entries)));
  for (const Entry& entry : entries)
    add(entry.tag), add(entry.type), add(entry.count), add(entry.value);
  add(uint32_t{0});

  // It goes on behind what it does not understand, and only tells of it.
  bool is_damaged = false;
  const auto tell = [](TIFF*, void* damaged, const char*, const char*, va_list) {
    return static_cast<int>(*static_cast<bool*>(damaged) = true);
  };
  Source source{file};
  const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(
      TIFFOpenOptionsAlloc(), TIFFOpenOptionsFree);
  TIFFOpenOptionsSetErrorHandlerExtR(options.get(), tell, &is_damaged);
  TIFFOpenOptionsSetWarningHandlerExtR(options.get(), tell, &is_damaged);
  const TiffPtr tiff(
      TIFFClientOpenExt("fax", "rm", &source, Source::read, Source::write, Source::seek,
                        Source::close, Source::size, nullptr, nullptr, options.get()),
      TIFFClose);
  std::string rows(size.bytes(), '\0');
  if (!tiff ||
      TIFFReadEncodedStrip(tiff.get(), 0, rows.data(), static_cast<tmsize_t>(rows.size())) !=
          static_cast<tmsize_t>(rows.size()))
    return std::nullopt;
  return is_damaged ? std::nullopt : std::optional(std::move(rows));
}

const Decoder tiff_decoder{Format::Tiff,
                           [](std::string_view file) {
                             // With "+" in place of "*" they may be larger than 4 GB.
                             return file.starts_with(std::string_view("II*\0", 4)) ||
                                    file.starts_with(std::string_view("MM\0*", 4)) ||
                                    file.starts_with(std::string_view("II+\0", 4)) ||
                                    file.starts_with(std::string_view("MM\0+", 4));
                           },
                           facts, decode};

}  // namespace pdf_editor::picture
