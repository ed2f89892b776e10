/*
 * Makes copies of pictures in which the samples under the given areas are blanked, and leaves the
 * pictures themselves as they are. The entry point looks up the picture and first tries to unpack
 * its samples, blank them and pack them again; where that fails, it lets PDFium draw the picture
 * on a page of its own and builds the copy from the drawn pixels. Both ways turn areas on the page
 * into rectangles of pixels with the same helper and write their result into the shared update.
 * While the entries of a copy are gathered, its masks go through the entry point again, so the
 * code is recursive and keeps a list of the pictures it is in. Inline pictures take a shorter
 * path, without masks or drawing.
 */
#include "pdf_engine/redaction/cut_picture.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "pdf_engine/engine/handles.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/stream_extent.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/picture/jpeg.h"
#include "pdf_engine/walk/inline_picture.h"

namespace pdf_editor::redact {

using content::Place;
using pdf::Object;
using pdf::Reference;
using pdf::SourceBytes;

namespace {

constexpr int64_t longest_side = 1 << 16;
// Bounds the memory for one picture. 16384 by 16384 is exactly 1 << 28 and still passes; drawn at
// four bytes a pixel, that makes a buffer of 1 GiB.
constexpr int64_t most_pixels = 1 << 28;

struct Size {
  uint32_t width, height;
};

// A missing side, or one that is no integer, counts as 0 and so gives nothing. The sides are
// checked before they are multiplied: two sides of at most 65536 cannot overflow 64 bits, and both
// fit the 32 bits they are cast to.
std::optional<Size> size_of(const pdf::Reader& reader, const pdf::Dictionary& picture) {
  const int64_t width = reader.resolve(picture, "Width").integer().value_or(0);
  const int64_t height = reader.resolve(picture, "Height").integer().value_or(0);
  if (width < 1 || height < 1 || width > longest_side || height > longest_side ||
      width * height > most_pixels)
    return std::nullopt;
  return Size{static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
}

bool is_mask(const pdf::Reader& reader, const pdf::Dictionary& picture) {
  return reader.resolve(picture, "ImageMask").boolean().value_or(false);
}

/// Sets `count` bits from `first` on to 0.
void clear_bits(char* row, size_t first, size_t count) {
  // Bit 0 is the highest bit of the first byte, as in PDF samples. Whole bytes go at once, the
  // ends bit by bit: with first 6 and count 12, bits 6 and 7 go singly, then byte 1, then bits 16
  // and 17.
  for (size_t end = first + count; first < end;) {
    if (first % 8 == 0 && end - first >= 8) {
      row[first / 8] = 0;
      first += 8;
    } else {
      row[first / 8] = static_cast<char>(row[first / 8] & ~(0x80 >> first % 8));
      ++first;
    }
  }
}

/// How far a shape without dents reaches between two heights.
pdf::Rect span_within(const std::array<Place, 4>& corners, double low, double high) {
  // Starts inside out, so that a shape that misses the band yields left > right, which the caller
  // then drops as empty.
  pdf::Rect span{INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (size_t i = 0; i < corners.size(); ++i) {
    // Walks the four edges, each turned so that it runs towards greater y, and cuts it to the
    // band. For a shape without dents, the ends of the cut edges hold its extremes. An edge from
    // (0, 0) to (10, 10) in the band 2 to 3 adds the points (2, 2) and (3, 3).
    Place from = corners[i], to = corners[(i + 1) % corners.size()];
    if (from.y > to.y) std::swap(from, to);
    if (to.y < low || from.y > high) continue;
    auto at = [&](double y) {
      // A level edge has no slope to divide by; it stays at its first end.
      const double way = to.y > from.y ? (y - from.y) / (to.y - from.y) : 0;
      return from + (to - from) * way;
    };
    for (const Place end : {from.y < low ? at(low) : from, to.y > high ? at(high) : to})
      span = {std::min(span.left, end.x), std::min(span.bottom, end.y), std::max(span.right, end.x),
              std::max(span.top, end.y)};
  }
  return span;
}

/// The pixel in which something begins, and the one behind its end.
uint32_t pixel(double at, uint32_t size) {
  // The hundredth keeps rounding errors of the matrix from drawing in a neighbouring pixel: 2.995
  // begins in pixel 3, but 2.5 in pixel 2. Clamping comes before the cast, since infinite or
  // negative values do not fit an unsigned integer.
  return static_cast<uint32_t>(std::clamp(at + 0.01, 0.0, double{1} * size));
}
uint32_t behind(double at, uint32_t size) {
  // The counterpart for the end, which is exclusive: 5.005 ends before pixel 5, while 5.5 still
  // takes in pixel 5 and gives 6.
  return static_cast<uint32_t>(std::ceil(std::clamp(at - 0.01, 0.0, double{1} * size)));
}

}  // namespace

// Takes the corners of each area back to the unit square with the inverse matrix, scales them to
// pixels and cuts the shape into rectangles. Right and bottom are exclusive, and the results are
// clamped to the picture, so callers can index samples with them without further checks.
std::vector<PictureCutter::PixelArea> PictureCutter::pixel_areas(uint32_t width, uint32_t height,
                                                                 const content::Matrix& placed,
                                                                 const Areas& areas) {
  std::vector<PixelArea> result;
  const auto to_unit = placed.inverse();
  if (!to_unit) return result;
  for (const Area& area : areas) {
    std::array<Place, 4> corners;
    for (size_t i = 0; i < 4; ++i) {
      const Place at = (*to_unit)(area.corners()[i]);
      // Rows of samples run from the top down, the unit square from the bottom up. In a picture
      // 100 pixels high, a corner at 0.75 lands on row 25.
      corners[i] = {at.x * width, (1 - at.y) * height};
    }
    const pdf::Rect all = span_within(corners, -INFINITY, INFINITY);
    // As y now grows downwards, the rectangle's "bottom", its smallest y, is the first row.
    const uint32_t top = pixel(all.bottom, height), bottom = behind(all.top, height);
    // Where its edges are slanted, each row of pixels has an end of its own.
    constexpr double straight = 0.01;
    const bool is_upright = std::abs(corners[0].x - corners[1].x) < straight ||
                            std::abs(corners[0].y - corners[1].y) < straight;
    // An upright shape is done in one step over all its rows. Where it lies outside the picture,
    // bottom is not above top and the loop does not run, whatever the subtraction gave.
    const uint32_t rows = is_upright ? bottom - top : 1;
    for (uint32_t y = top; y < bottom; y += rows) {
      const pdf::Rect span = span_within(corners, y, y + rows);
      const uint32_t left = pixel(span.left, width), right = behind(span.right, width);
      if (left < right) result.push_back({left, y, right, y + rows});
    }
  }
  return result;
}

// The order matters: repacking the samples keeps the colour space and depth of the picture,
// drawing gives them up, so it is the second choice. A result of nothing means that neither way
// worked.
std::optional<Reference> PictureCutter::cut(Reference id, const content::Matrix& placed,
                                            const Areas& areas) {
  auto picture = objects_.reader().get_object(id);
  if (!picture || !picture->is_stream || !picture->dictionary()) return std::nullopt;
  if (std::ranges::find(open_, id) != open_.end()) return std::nullopt;  // its own mask
  // Stays on the list until both attempts are over, because either of them may come back here for
  // a mask. A mask that names a picture already on the list would otherwise recurse without end.
  open_.push_back(id);
  auto copy = cut_samples(*picture, placed, areas);
  if (!copy) copy = cut_drawn(*picture, placed, areas);
  open_.pop_back();
  return copy;
}

/// The entries that a copy keeps. Its masks would show the shape of what was there: they are cut,
/// too.
std::string PictureCutter::other_entries(const pdf::FetchedObject& picture, Reference copy,
                                         const content::Matrix& placed, const Areas& areas,
                                         bool keep_colours) {
  // The entries for length and filters describe the old bytes, and the copy gets its own. The
  // others can lead to another rendition of the picture or to data about it as it was.
  constexpr std::string_view never[] = {"Length", "Filter",     "DecodeParms", "F",   "FFilter",
                                        "DL",     "Alternates", "Metadata",    "OPI", "PieceInfo"};
  // Left out when the copy is made from drawn pixels, which come in a colour space and depth of
  // their own.
  constexpr std::string_view colours[] = {"ColorSpace", "BitsPerComponent", "Decode", "ImageMask",
                                          "SMaskInData"};
  std::string text;
  for (const pdf::DictEntry& entry : picture.dictionary()->entries) {
    if (std::ranges::find(never, entry.key) != std::end(never)) continue;
    if (!keep_colours && std::ranges::find(colours, entry.key) != std::end(colours)) continue;
    // A mask fills the same unit square as its picture, so the same matrix and areas fit it even
    // if it has another number of pixels.
    if (entry.key == "SMask" || entry.key == "Mask") {
      if (const Reference* mask = entry.value.reference()) {
        auto target = objects_.reader().get_object(*mask);
        if (target && target->is_stream) {
          // A mask that cannot be cut is left out of the copy rather than passed on whole.
          if (auto cut_mask = cut(*mask, placed, areas))
            text += fmt::format("/{} {} ", entry.key, pdf::write::write_reference(*cut_mask));
          continue;
        }
      }
      // What remains here is a mask that is not a stream, such as a range of colours to leave out.
      // It is given in the picture's own samples and means nothing once these are replaced by
      // drawn ones.
      if (!keep_colours) continue;
    }
    text += fmt::format(
        "/{} {} ", entry.key,
        pdf::text_for(objects_.reader(), picture, entry.value, entry.value_span(), copy));
  }
  return text;
}

/// In unpacked samples.
bool PictureCutter::clear(std::string& data, const pdf::Dictionary& picture,
                          const content::Matrix& placed, const Areas& areas) const {
  const pdf::Reader& reader = objects_.reader();
  auto size = size_of(reader, picture);
  const int64_t bits = is_mask(reader, picture)
                           ? 1
                           : reader.resolve(picture, "BitsPerComponent").integer().value_or(0);
  if (!size || bits < 1 || bits > 16) return false;
  // As many colours as the data has room for: their names tell less.
  size_t row = 0, pixel_bits = 0;
  // Takes the largest number of colours whose rows still fit the data. At 10 by 10 pixels with 8
  // bits, 300 bytes have room for 3 colours (30 bytes a row) but not for 4. Rows are rounded up to
  // whole bytes.
  for (size_t colors = 1; colors <= 32; ++colors) {
    const size_t bytes = (size_t{size->width} * colors * static_cast<size_t>(bits) + 7) / 8;
    if (bytes * size->height > data.size()) break;
    row = bytes, pixel_bits = colors * static_cast<size_t>(bits);
  }
  // Not even one colour fits: the data is too short for the size that the picture claims.
  if (row == 0) return false;
  for (const PixelArea& area : pixel_areas(size->width, size->height, placed, areas))
    for (uint32_t y = area.top; y < area.bottom; ++y)
      clear_bits(data.data() + y * row, area.left * pixel_bits,
                 (area.right - area.left) * pixel_bits);
  // Drops what lies behind the last row, which would otherwise travel along unseen in the copy.
  data.resize(row * size->height);
  return true;
}

// Gives nothing if the picture has a packing left that the reader did not undo, as its samples
// cannot be reached then. Objects are not touched: the result is text that takes the place of the
// old one in the content.
std::optional<std::string> PictureCutter::cut_inline(std::string_view text,
                                                     const content::Matrix& placed,
                                                     const Areas& areas) const {
  auto picture = content::walk::read_inline(objects_.reader(), text);
  if (!picture || !picture->packing.empty() ||
      !clear(picture->data, picture->dictionary, placed, areas))
    return std::nullopt;
  // As digits, among which nobody finds an early "EI".
  std::string result = " BI " + picture->kept + "/F [/AHx /Fl] ID ";
  for (char byte : pdf::deflate(picture->data))
    result += fmt::format("{:02x}", static_cast<uint8_t>(byte));
  return result + ">\nEI ";
}

std::optional<Reference> PictureCutter::cut_samples(const pdf::FetchedObject& picture,
                                                    const content::Matrix& placed,
                                                    const Areas& areas) {
  const pdf::Reader& reader = objects_.reader();
  const pdf::Dictionary& dictionary = *picture.dictionary();
  auto size = size_of(reader, dictionary);
  auto decoded = reader.decode_stream(picture);
  // Damaged data is refused here, which sends the picture on to be drawn.
  if (!size || !decoded || decoded->damaged) return std::nullopt;
  const auto pixels = pixel_areas(size->width, size->height, placed, areas);

  std::string data, filter;
  if (decoded->picture_filter == "DCTDecode" || decoded->picture_filter == "DCT") {
    // Parameters can change how the colours are to be read, and the decoder is not given them.
    if (!decoded->picture_parameters.is_null()) return std::nullopt;
    auto jpeg = picture::decode_jpeg(decoded->data.view(), most_pixels);
    // The areas were worked out from the size in the dictionary. With another size in the JPEG
    // itself, they would hit the wrong pixels or run past the buffer.
    if (!jpeg || jpeg->samples.width != size->width || jpeg->samples.height != size->height)
      return std::nullopt;
    // One byte for each colour: with 3 colours, an area from pixel 10 to 20 starts 30 bytes into
    // the row and is 30 bytes long.
    for (const PixelArea& area : pixels)
      for (uint32_t y = area.top; y < area.bottom; ++y)
        std::fill_n(jpeg->samples.bytes.begin() +
                        static_cast<ptrdiff_t>(y * jpeg->samples.row_bytes() +
                                               size_t{area.left} * jpeg->samples.colors),
                    size_t{area.right - area.left} * jpeg->samples.colors, '\0');
    auto packed = picture::encode_jpeg(*jpeg, 95);
    if (!packed) return std::nullopt;
    data = std::move(*packed);
    filter = "/DCTDecode";
  } else if (decoded->picture_filter.empty()) {
    data = decoded->data.view();
    if (!clear(data, dictionary, placed, areas)) return std::nullopt;
    data = pdf::deflate(data);
    filter = "/FlateDecode";
  } else {
    return std::nullopt;
  }
  // The object is made after the last step that can fail, so a failed attempt leaves no empty
  // number behind when drawing takes over.
  Reference copy = objects_.update().new_object();
  std::string entries = other_entries(picture, copy, placed, areas, true);
  objects_.update().add_stream(copy, entries + "/Filter " + filter,
                               SourceBytes::own(std::move(data)));
  return copy;
}

/// For packings that only the page renderer undoes: it draws the picture alone, a pixel for each.
std::optional<Reference> PictureCutter::cut_drawn(const pdf::FetchedObject& picture,
                                                  const content::Matrix& placed,
                                                  const Areas& areas) {
  const pdf::Reader& reader = objects_.reader();
  auto size = size_of(reader, *picture.dictionary());
  auto catalog = reader.catalog();
  // A scratch update, apart from the one that receives the copy. It is finished into bytes that
  // are loaded once and dropped again.
  auto update = pdf::update::IncrementalUpdate::open(reader);
  if (!size || !catalog || !update) return std::nullopt;
  const auto [width, height] = *size;
  // Scales the unit square to the size in pixels. With a page box of the same size, a sample falls
  // on one pixel of the bitmap.
  Reference content = update->add_stream(
      "", SourceBytes::own(fmt::format("{} 0 0 {} 0 0 cm /I Do", width, height)));
  Reference page = update->new_object(), pages = update->new_object();
  Reference drawn = picture.id;
  if (picture.dictionary()->get("SMask") || picture.dictionary()->get("Mask")) {
    // The copy has masks of its own; through them twice, edges would fade.
    auto data = reader.raw_stream(picture);
    if (!data) return std::nullopt;
    drawn = update->new_object();
    std::string bare;
    // The filters stay, for the stream is taken over in its packed form.
    for (const pdf::DictEntry& entry : picture.dictionary()->entries)
      if (entry.key != "SMask" && entry.key != "Mask" && entry.key != "Length")
        bare += fmt::format("/{} {} ", entry.key,
                            pdf::text_for(reader, picture, entry.value, entry.value_span(), drawn));
    update->add_stream(drawn, bare, *data);
  }
  update->add_object(
      page, fmt::format("<< /Type /Page /Parent {} /MediaBox [0 0 {} {}] /Contents {} "
                        "/Resources << /XObject << /I {} >> >> >>",
                        pdf::write::write_reference(pages), width, height,
                        pdf::write::write_reference(content), pdf::write::write_reference(drawn)));
  update->add_object(pages, fmt::format("<< /Type /Pages /Count 1 /Kids [{}] >>",
                                        pdf::write::write_reference(page)));
  // The page tree now holds just the page with the picture, so page 0 below is that page.
  update->set_value(catalog->id, {"Pages"}, pdf::write::write_reference(pages));
  auto written = std::move(*update).finish();
  if (!written) return std::nullopt;
  // What is loaded is still the whole document with an addition, so it needs the document's
  // password.
  auto alone =
      engine::LoadedPdf::load(SourceBytes::own(written->bytes.to_string()), document_.password);
  if (!alone) return std::nullopt;
  engine::PdfiumPage shown(engine::pdfium.FPDF_LoadPage(alone->document.get(), 0));
  // White paper under the picture. The bitmap draws straight into this string, which therefore has
  // to outlive it and must not be resized.
  std::string pixels(size_t{4} * width * height, '\xff');
  engine::PdfiumBitmap bitmap(engine::pdfium.FPDFBitmap_CreateEx(
      static_cast<int>(width), static_cast<int>(height), engine::FPDFBitmap_BGRx, pixels.data(),
      static_cast<int>(4 * width)));
  if (!shown || !bitmap) return std::nullopt;
  engine::pdfium.FPDF_RenderPageBitmap(bitmap.get(), shown.get(), 0, 0, static_cast<int>(width),
                                       static_cast<int>(height), 0, 0);

  const bool mask = is_mask(reader, *picture.dictionary());
  bool has_colour = false, has_shades = false;
  // The bytes stand as blue, green, red and one unused. Pixels that are purely black or white need
  // no more than one bit; a single grey or coloured one rules that out, except for masks.
  for (size_t i = 0; i < pixels.size(); i += 4) {
    has_colour |= pixels[i] != pixels[i + 1] || pixels[i] != pixels[i + 2];
    has_shades |= pixels[i] != '\0' && pixels[i] != '\xff';
  }
  // In a mask, white becomes 1 below, which paints nothing; in other pictures the area turns
  // black.
  for (const PixelArea& area : pixel_areas(width, height, placed, areas))
    for (uint32_t y = area.top; y < area.bottom; ++y)
      std::fill_n(pixels.begin() + static_cast<ptrdiff_t>(4 * (size_t{y} * width + area.left)),
                  size_t{4} * (area.right - area.left), mask ? '\xff' : '\0');

  Reference copy = objects_.update().new_object();
  std::string entries = other_entries(picture, copy, placed, areas, false), data;
  // A mask was drawn in the initial colour, black, on white. So painted spots become 0 and the
  // rest 1, which is how an image mask without /Decode is read.
  if (mask || (!has_colour && !has_shades)) {
    const size_t row = (width + 7) / 8;
    data.assign(row * height, '\0');
    // Greys from smoothed edges go to the nearer side: 128 and above is 1. The pixel with x = 3
    // sets bit 0x10 of its byte, and rows start on a whole byte.
    for (size_t y = 0; y < height; ++y)
      for (size_t x = 0; x < width; ++x)
        if (static_cast<uint8_t>(pixels[4 * (y * width + x)]) >= 128)
          data[y * row + x / 8] = static_cast<char>(data[y * row + x / 8] | (0x80 >> x % 8));
    data = pdf::deflate(data);
    entries += mask ? "/ImageMask true /BitsPerComponent 1 /Filter /FlateDecode"
                    : "/ColorSpace /DeviceGray /BitsPerComponent 1 /Filter /FlateDecode";
  } else {
    picture::JpegPicture jpeg{{width, height, has_colour ? 3u : 1u}};
    jpeg.samples.bytes.reserve(jpeg.samples.row_bytes() * height);
    for (size_t i = 0; i < pixels.size(); i += 4) {
      // Turns blue, green, red into the order red, green, blue. Without colour the three are
      // equal, and one stands for them.
      jpeg.samples.bytes += pixels[i + 2];
      if (has_colour) jpeg.samples.bytes += {pixels[i + 1], pixels[i]};
    }
    auto packed = picture::encode_jpeg(jpeg, 92);
    if (!packed) return std::nullopt;
    data = std::move(*packed);
    entries += fmt::format("/ColorSpace /Device{} /BitsPerComponent 8 /Filter /DCTDecode",
                           has_colour ? "RGB" : "Gray");
  }
  objects_.update().add_stream(copy, entries, SourceBytes::own(std::move(data)));
  return copy;
}

}  // namespace pdf_editor::redact
