/*
 * Makes pictures smaller in two ways. For the first, read_picture turns down what a JPEG would
 * spoil and notes how large the picture is drawn, picture_scale derives a scale from that, and
 * shrink_picture scales, encodes and picks between JPEG and packing without loss. The second,
 * repack_picture, leaves width and height alone and packs a JPEG or a scan in black and white
 * again. Both work from the stored stream without a Reader and return nothing when too little is
 * gained.
 */
#include "pdf_engine/compression/shrink_picture.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/picture/black_and_white.h"
#include "pdf_engine/picture/jpeg.h"

namespace pdf_editor::compression {

using pdf::Dictionary;
using pdf::Object;
using pdf::Reader;
using pdf::SourceBytes;
using pdf::save::NewStream;
using pdf::save::StoredStream;

namespace {

struct Limits {
  int quality;
  double longest_side;  ///< pixels
  double resolution;    ///< pixels an inch
};
constexpr Limits limits_of(Level level) {
  // The level is the index, so the rows must stand in the order of Level, and a level without a
  // row would read past the end.
  constexpr Limits limits[] = {{82, 2200, 220}, {70, 1600, 150}, {55, 1100, 100}};
  return limits[static_cast<size_t>(level)];
}

/// What is smaller comes out no smaller.
constexpr uint32_t shortest_side = 64;
// 67,108,864 pixels, so 8192 by 8192 is just allowed.
constexpr uint64_t most_pixels = 1 << 26;
// 307,200 bytes. A smaller JPEG that needs no scaling is left alone by shrink_picture.
constexpr size_t large_jpeg = 300 << 10;

/// Gray 1, red, green and blue 3, inks 4; 0 for colours that a JPEG picture would spoil.
uint32_t colors_of(const Reader& reader, const Object& space) {
  if (space.is_name("DeviceGray")) return 1;
  if (space.is_name("DeviceRGB")) return 3;
  if (space.is_name("DeviceCMYK")) return 4;
  const auto* parts = space.array();
  // An ICC profile is judged only by its number of colours, N. Other spaces written as arrays,
  // such as Indexed, give 0: their samples may be numbers in a table, which JPEG's small errors
  // would turn into other colours.
  if (!parts || parts->size() != 2 || !reader.resolve(parts->front().value).is_name("ICCBased"))
    return 0;
  const auto profile = reader.resolve_dictionary(parts->back().value);
  const int64_t colors = profile ? reader.resolve(*profile, "N").integer().value_or(0) : 0;
  return colors == 1 || colors == 3 || colors == 4 ? static_cast<uint32_t>(colors) : 0;
}

// DecodeParms is set to nothing because the old settings belonged to the old filters.
NewStream jpeg_stream(std::string bytes) {
  return {{{"Filter", "/DCTDecode"}, {"DecodeParms", {}}}, SourceBytes::own(std::move(bytes))};
}

bool is_jpeg(const pdf::FilteredData& data) {
  return data.picture_filter == "DCTDecode" || data.picture_filter == "DCT";
}

/// True when the picture's own settings say what its colours mean.
bool has_settings(const StoredStream& stream) {
  // Null, an empty dictionary, and a list of only these all count as no settings.
  const Object* settings = stream.dictionary.dictionary()->get("DecodeParms");
  const auto says_nothing = [](const Object& value) {
    return value.is_null() || (value.dictionary() && value.dictionary()->entries.empty());
  };
  if (!settings || says_nothing(*settings)) return false;
  const auto* list = settings->array();
  return !list || !std::ranges::all_of(*list, says_nothing, &pdf::Spanned::value);
}

// Strictly more than a tenth: for 1000 bytes, 899 is enough and 900 isn't.
bool saves_a_tenth(size_t size, size_t than) {
  return size * 10 < than * 9;
}

/// The rows of a picture in black and white, as its filters give them.
std::optional<std::string> scanned_rows(const StoredStream& stream, pdf::FilteredData data,
                                        picture::BitSize size) {
  // Surplus bytes at the end are accepted, but with too few, rows would be missing.
  if (data.picture_filter.empty())
    return data.data.size() < size.bytes() ? std::nullopt : std::optional(std::move(data.data));
  const Object* settings = stream.dictionary.dictionary()->get("DecodeParms");
  // In a list with one entry for each filter, the last belongs to the fax filter, which is the one
  // still to be undone.
  if (settings && settings->array() && settings->array()->size() == stream.filters->size())
    settings = &settings->array()->back().value;
  const Dictionary* facts = settings ? settings->dictionary() : nullptr;
  if (!facts || (data.picture_filter != "CCITTFaxDecode" && data.picture_filter != "CCF"))
    return std::nullopt;
  const auto number = [&](std::string_view key) {
    const Object* value = facts->get(key);
    return value ? value->integer().value_or(0) : 0;
  };
  // Nothing when that cannot be told.
  const auto is = [&](std::string_view key) {
    // A missing entry means false, the standard's default. An entry that is no boolean gives
    // nothing, and both tests below then refuse.
    const Object* value = facts->get(key);
    return value ? value->boolean() : std::optional(false);
  };
  const std::optional<bool> is_black_1 = is("BlackIs1");
  const bool is_group_4 = number("K") < 0 && is("EncodedByteAlign") == false;
  // A missing Columns counts as 0 and is refused too, since rows of another width than the
  // picture's would be decoded wrongly.
  if (!is_group_4 || !is_black_1 || number("Columns") != size.width) return std::nullopt;
  auto rows = picture::decode_fax(data.data, size);
  // Without BlackIs1 the filter gives black as 0, so the bits are turned round: 0xF0 becomes 0x0F.
  if (rows && !*is_black_1)
    for (char& bits : *rows) bits = static_cast<char>(~bits);
  return rows;
}

std::optional<NewStream> repack_scan(const StoredStream& stream, pdf::FilteredData data) {
  const Dictionary& dictionary = *stream.dictionary.dictionary();
  // There is no Reader to follow a reference, so a size that isn't written as a plain number
  // counts as 0 and fails the test for the shortest side.
  const auto number = [&](std::string_view key) -> int64_t {
    const Object* value = dictionary.get(key);
    return value ? value->integer().value_or(0) : 0;
  };
  const Object* mask = dictionary.get("ImageMask");
  const bool is_mask = mask && mask->boolean() == true;
  const int64_t width = number("Width"), height = number("Height");
  if (!is_mask &&
      (number("BitsPerComponent") != 1 || !dictionary.has_name("ColorSpace", "DeviceGray")))
    return std::nullopt;
  // The order matters: the first two tests leave both sides between 64 and INT32_MAX, so the
  // product can neither be negative nor overflow 64 bits.
  if (std::min(width, height) < shortest_side || std::max(width, height) > INT32_MAX ||
      static_cast<uint64_t>(width * height) > most_pixels)
    return std::nullopt;
  const picture::BitSize size{static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
  const auto rows = scanned_rows(stream, std::move(data), size);
  if (!rows) return std::nullopt;
  std::string packed = picture::encode_jbig2(*rows, size);
  if (!saves_a_tenth(packed.size(), stream.data.size())) return std::nullopt;
  return NewStream{{{"Filter", "/JBIG2Decode"}, {"DecodeParms", {}}},
                   SourceBytes::own(std::move(packed))};
}

}  // namespace

std::optional<Picture> read_picture(const Reader& reader, const pdf::FetchedObject& stream,
                                    const Usage& usage) {
  const Dictionary& dictionary = *stream.dictionary();
  const auto number = [&](std::string_view key) {
    return reader.resolve(dictionary, key).integer().value_or(0);
  };
  const int64_t width = number("Width"), height = number("Height");
  if (!reader.resolve(dictionary, "Subtype").is_name("Image") || number("BitsPerComponent") != 8 ||
      reader.resolve(dictionary, "ImageMask").boolean().value_or(false) ||
      std::min(width, height) < shortest_side || std::max(width, height) > INT32_MAX ||
      static_cast<uint64_t>(width * height) > most_pixels)
    return std::nullopt;
  // Both entries depend on exact sample values: a mask may name a range of colours, and Decode
  // gives the samples another meaning.
  for (std::string_view key : {"Mask", "Decode"})
    if (!reader.resolve(dictionary, key).is_null()) return std::nullopt;
  // A picture that was mixed with a colour for its mask must fit that pixel by pixel.
  const auto mask = reader.resolve_dictionary(reader.resolve(dictionary, "SMask"));
  if (dictionary.find("Matte") || (mask && mask->find("Matte"))) return std::nullopt;

  Picture picture{static_cast<uint32_t>(width), static_cast<uint32_t>(height),
                  colors_of(reader, reader.resolve(dictionary, "ColorSpace"))};
  if (picture.colors == 0) return std::nullopt;
  // With incomplete usage a larger drawing may have been overlooked, so `drawn` stays empty and
  // picture_scale goes by the longest side alone.
  if (const auto drawn = usage.pictures.find(stream.id);
      usage.complete && drawn != usage.pictures.end())
    picture.drawn = drawn->second;
  return picture;
}

double picture_scale(const Picture& picture, Level level) {
  const Limits limits = limits_of(level);
  const double scale = std::min(limits.longest_side / std::max(picture.width, picture.height), 1.0);
  if (!picture.drawn) return scale;
  // Points divided by 72 are inches. A picture 2400 pixels wide, drawn 288 points wide at 150
  // pixels an inch, needs 4 * 150 = 600 pixels, a scale of 0.25. The larger of both directions
  // counts, so that neither gets too few.
  const double needed =
      std::max(picture.drawn->width / picture.width, picture.drawn->height / picture.height) / 72 *
      limits.resolution;
  // From 0.8 upwards the drawn size would save few pixels, so only the limit on the longest side
  // applies.
  return needed < 0.8 ? std::min(scale, needed) : scale;
}

std::optional<NewStream> shrink_picture(const Picture& picture, const StoredStream& stream,
                                        Level level) {
  const double scale = picture_scale(picture, level);
  if (!stream.filters) return std::nullopt;
  auto unpacked = pdf::undo_filters(stream.data, *stream.filters);
  if (!unpacked || unpacked->damaged) return std::nullopt;

  picture::JpegPicture pixels{{picture.width, picture.height, picture.colors}};
  const size_t size = pixels.samples.row_bytes() * picture.height;
  const bool was_jpeg = is_jpeg(*unpacked);
  if (was_jpeg) {
    // A small JPEG at full size would lose quality for little gain. One with settings is refused
    // because jpeg_stream drops them.
    if (has_settings(stream) || (scale == 1 && stream.data.size() < large_jpeg))
      return std::nullopt;
    // The sizes and colours in the JPEG itself may differ from those in the dictionary, and the
    // scale was worked out from the latter.
    auto decoded = picture::decode_jpeg(unpacked->data);
    if (!decoded || decoded->samples.width != picture.width ||
        decoded->samples.height != picture.height || decoded->samples.colors != picture.colors)
      return std::nullopt;
    pixels = std::move(*decoded);
  } else if (unpacked->picture_filter.empty() && unpacked->data.size() >= size) {
    // Drops bytes after the last row, so that the samples match the picture's size exactly.
    unpacked->data.resize(size);
    pixels.samples.bytes = std::move(unpacked->data);
    pixels.has_adobe_marker = pixels.inks_are_luminance = picture.colors == 4;
  } else {
    return std::nullopt;
  }

  // Text that was scanned in black and white packs so well that fewer, but gray pixels take more.
  std::optional<NewStream> whole;
  // For 1000 by 1000 pixels in three colours, 3,000,000 bytes, this means stored in fewer than
  // 187,500. The samples are copied here because scaling replaces them below.
  constexpr size_t drawing = 16;
  if (scale < 1 && !was_jpeg && stream.data.size() < size / drawing)
    whole = pdf::save::pack(SourceBytes::own(std::string(pixels.samples.bytes)),
                            pdf::save::Rows{picture.width, picture.colors, 8}, stream.data.size());
  if (scale < 1) {
    const auto scaled = [&](uint32_t side) {
      // No side falls below 16 pixels, however small the scale.
      return std::max<uint32_t>(16, static_cast<uint32_t>(std::lround(side * scale)));
    };
    pixels.samples =
        picture::scale_down(pixels.samples, scaled(picture.width), scaled(picture.height));
  }
  auto jpeg = picture::encode_jpeg(pixels, limits_of(level).quality);
  if (!jpeg) return std::nullopt;
  NewStream result = jpeg_stream(std::move(*jpeg));
  const uint32_t width = pixels.samples.width, height = pixels.samples.height;
  if (!was_jpeg) {
    // Drawings and pictures of the screen are small without loss, too, and look better.
    NewStream exact = pdf::save::pack(SourceBytes::own(std::move(pixels.samples.bytes)),
                                      pdf::save::Rows{width, picture.colors, 8},
                                      std::min(result.data.size() * 10 / 9, stream.data.size()));
    // The exact form wins unless the JPEG is more than a tenth smaller: 95,000 bytes of JPEG lose
    // against 100,000 exact ones, 89,000 win.
    if (!saves_a_tenth(result.data.size(), exact.data.size())) result = std::move(exact);
  }
  // The unscaled form is held to the same rule. It goes out without Width and Height, because its
  // size hasn't changed.
  if (whole && !saves_a_tenth(result.data.size(), whole->data.size()))
    return whole->data.size() < stream.data.size() ? std::move(whole) : std::nullopt;
  if (!saves_a_tenth(result.data.size(), stream.data.size())) return std::nullopt;
  // Taken from the samples after scaling, as the old entries would no longer fit the data.
  result.entries.push_back({"Width", std::to_string(width)});
  result.entries.push_back({"Height", std::to_string(height)});
  return result;
}

std::optional<NewStream> repack_picture(const StoredStream& stream) {
  if (!stream.filters) return std::nullopt;
  auto unpacked = pdf::undo_filters(stream.data, *stream.filters);
  if (!unpacked || unpacked->damaged) return std::nullopt;
  // What is no JPEG is tried as a scan, and repack_scan turns down pictures that aren't in black
  // and white.
  if (!is_jpeg(*unpacked)) return repack_scan(stream, std::move(*unpacked));
  if (has_settings(stream)) return std::nullopt;
  auto jpeg = picture::repack_jpeg(unpacked->data);
  // Any gain will do for a JPEG, while a scan must save more than a tenth.
  if (!jpeg || jpeg->size() >= stream.data.size()) return std::nullopt;
  return jpeg_stream(std::move(*jpeg));
}

}  // namespace pdf_editor::compression
