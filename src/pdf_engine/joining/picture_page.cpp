/*
 * Makes a PDF in memory from a picture file, with a page for each picture in it that is not a
 * copy. For each page the image is written first, since that decides how the content stream must
 * turn it. A JPEG goes in with its own bytes and is turned by the placement matrix; other formats
 * are decoded and compressed anew. One picture that fails ends the whole run, and nothing of the
 * unfinished file is returned.
 */
#include "pdf_engine/joining/picture_page.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "pdf_engine/engine/picture_error.h"
#include "pdf_engine/joining/new_file.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/picture/jpeg_header.h"
#include "pdf_engine/picture/picture.h"

namespace pdf_editor::joining {

using engine::open_error;
using engine::OpenError;
using pdf::SourceBytes;

namespace {

// In the units of /MediaBox.
struct Size {
  float width, height;
};

// Fits the picture into an upright or a lying sheet and makes the page just as large as the
// picture, without margins. For 4000 by 3000 square dots the scale is the smaller of 841.89 / 4000
// and 595.28 / 3000, which gives a page of about 793.7 by 595.28.
Size page_size(const picture::Facts& facts) {
  constexpr float shorter = 595.28f, longer = 841.89f;
  const auto width = static_cast<float>(facts.width);
  // Dots need not be square: 1000 rows with a dot_height of 2 count as 2000.
  const float height = static_cast<float>(facts.height) * facts.dot_height;
  const Size sheet = height >= width ? Size{shorter, longer} : Size{longer, shorter};
  const float scale = std::min(sheet.width / width, sheet.height / height);
  // Extremely narrow pictures would otherwise get a page with almost no width or height.
  return {std::max(width * scale, 1.f), std::max(height * scale, 1.f)};
}

/// Puts the picture on the whole page the way it was meant to be seen, whichever way the camera was
/// held.
std::string placement(uint8_t orientation, Size page) {
  // For the marks 1 to 8: whether left and right change places, then quarter turns clockwise.
  constexpr std::array<std::pair<bool, int>, 9> marks = {{{false, 0},
                                                          {false, 0},
                                                          {true, 0},
                                                          {false, 2},
                                                          {true, 2},
                                                          {true, 3},
                                                          {false, 1},
                                                          {true, 1},
                                                          {false, 3}}};
  // The mark is used as an index and must not be above 8; 0 is treated like 1.
  const auto [mirrored, quarter_turns] = marks[orientation];
  // Says where a point of the upright unit square lands on the page. The mirroring has to come
  // before the turns, as the table is made for that order.
  const auto place = [&, mirrored = mirrored, quarter_turns = quarter_turns](float x, float y) {
    if (mirrored) x = 1 - x;
    for (int turn = 0; turn < quarter_turns; ++turn) {
      // A quarter turn clockwise takes (x, y) to (y, 1 - x), so the lower left corner moves to the
      // upper left.
      const float old_x = x;
      x = y;
      y = 1 - old_x;
    }
    return std::array{x * page.width, y * page.height};
  };
  // A PDF image fills the unit square, so three of its corners give the whole matrix. For mark 6
  // on a page of W by H they land at (0, H), (0, 0) and (W, H), and the result is "0 -H W 0 0 H
  // cm".
  const auto origin = place(0, 0), right = place(1, 0), top = place(0, 1);
  std::string text;
  for (const float value : {right[0] - origin[0], right[1] - origin[1], top[0] - origin[0],
                            top[1] - origin[1], origin[0], origin[1]})
    text += pdf::write::fmt_number(value, 4) + " ";
  return text + "cm";
}

std::string image_entries(uint32_t width, uint32_t height, std::string_view rest) {
  return fmt::format("/Type /XObject/Subtype /Image/Width {}/Height {}/BitsPerComponent 8{}", width,
                     height, rest);
}

/// How the image is stored there, as a camera's mark of the orientation; or why it cannot be read.
Result<uint8_t, picture::Failure> write_image(const SourceBytes& file, uint32_t page,
                                              uint8_t orientation, uint32_t number, NewFile& sink) {
  if (const auto jpeg = picture::read_jpeg_header(file)) {
    // Any count other than 1 or 3 is taken as four colours.
    const char* colours = jpeg->components == 1   ? "/DeviceGray"
                          : jpeg->components == 3 ? "/DeviceRGB"
                                                  : "/DeviceCMYK";
    std::string space = colours;
    // An embedded profile replaces the plain colour space, which stays as /Alternate for readers
    // that cannot use the profile.
    if (std::string profile = picture::colour_profile_of(file); !profile.empty()) {
      const uint32_t meaning = sink.new_number();
      sink.stream(meaning,
                  fmt::format("/N {}/Alternate {}/Filter /FlateDecode", jpeg->components, colours),
                  SourceBytes::own(pdf::deflate(profile, pdf::DeflateEffort::Less)));
      space = "[/ICCBased " + reference_to(meaning) + "]";
    }
    // The file itself is the stream, so no quality is lost. The eight numbers of /Decode turn
    // round four channels.
    sink.stream(number,
                image_entries(jpeg->width, jpeg->height,
                              fmt::format("/ColorSpace {}/Filter /DCTDecode{}", space,
                                          jpeg->inverted ? "/Decode [1 0 1 0 1 0 1 0]" : "")),
                file);
    // The stored dots were not turned, so the page has to do it.
    return orientation;
  }
  const auto picture = TRY(picture::decode(file, UINT32_MAX, page));
  const size_t pixels = size_t{picture.width} * picture.height;
  std::string colours(3 * pixels, '\0'), opacity(pixels, '\0');
  for (size_t i = 0; i < pixels; ++i) {
    const uint8_t* pixel = picture.bgra.data() + 4 * i;
    // The decoder gives blue, green, red and opacity, while the PDF wants red first: colour 0
    // comes from byte 2.
    for (size_t colour = 0; colour < 3; ++colour)
      colours[3 * i + colour] = static_cast<char>(pixel[2 - colour]);
    opacity[i] = static_cast<char>(pixel[3]);
  }
  // The mask is left out when every dot is fully opaque.
  const bool is_opaque = opacity.find_first_not_of('\xff') == std::string::npos;
  std::string rest = "/ColorSpace /DeviceRGB/Filter /FlateDecode";
  if (!is_opaque) {
    const uint32_t mask = sink.new_number();
    sink.stream(
        mask,
        image_entries(picture.width, picture.height, "/ColorSpace /DeviceGray/Filter /FlateDecode"),
        SourceBytes::own(pdf::deflate(opacity, pdf::DeflateEffort::Less)));
    rest += "/SMask " + reference_to(mask);
  }
  // These values must match the rows made below: a width of 100 gives rows of 300 colour bytes, 3
  // to a dot. A reader with other values would shift every row.
  rest += fmt::format("/DecodeParms <</Predictor 15/Colors 3/Columns {}>>", picture.width);
  const std::string rows = pdf::apply_png_predictor(colours, 3 * size_t{picture.width}, 3);
  sink.stream(number, image_entries(picture.width, picture.height, rest),
              SourceBytes::own(pdf::deflate(rows, pdf::DeflateEffort::Less)));
  // Decoded dots are taken as upright, so placement() turns nothing.
  return uint8_t{1};
}

/// Writes one page and returns its number.
Result<uint32_t, picture::Failure> write_page(const SourceBytes& file, uint32_t place,
                                              const picture::Facts& facts, uint32_t parent,
                                              NewFile& sink) {
  // All three numbers are taken at once, because the page names its image and its content.
  const uint32_t page = sink.new_number(), image = sink.new_number(), content = sink.new_number();
  const uint8_t stored = TRY(write_image(file, place, facts.orientation, image, sink));
  const Size size = page_size(facts);
  sink.object(page,
              fmt::format("<</Type /Page/Parent {}/MediaBox [0 0 {} {}]/Contents {}/Resources "
                          "<</XObject <</Picture {}>>>>>>",
                          reference_to(parent), pdf::write::fmt_number(size.width, 4),
                          pdf::write::fmt_number(size.height, 4), reference_to(content),
                          reference_to(image)));
  // The q and Q keep the matrix from outlasting the picture.
  sink.stream(content, "", SourceBytes::own("q " + placement(stored, size) + " /Picture Do Q"));
  return page;
}

/// Writes a page for each picture in the file and returns their numbers.
Result<std::vector<std::string>, picture::Failure> write_pages(const SourceBytes& file,
                                                               uint32_t parent, NewFile& sink) {
  // A thousand scanned pages; a small file can promise many more.
  constexpr uint64_t most_pixels = 10'000'000'000;
  std::vector<std::string> pages;
  uint64_t pixels = 0;
  const uint32_t count = TRY(picture::read_facts(file)).pages;
  for (uint32_t place = 0; place < count; ++place) {
    const picture::Facts facts = TRY(picture::read_facts(file, place));
    // Later copies of a picture are passed over; the first place is always kept, so the file does
    // not end up without a page.
    if (place > 0 && facts.is_copy) continue;
    // The sum runs over all pages and is checked before the next one is decoded. With pages of
    // 2480 by 3508 dots, 1149 fit and the next one fails.
    pixels += uint64_t{facts.width} * facts.height;
    if (pixels > most_pixels) return Err(picture::Failure::TooLarge);
    pages.push_back(reference_to(TRY(write_page(file, place, facts, parent, sink))));
  }
  return pages;
}

}  // namespace

Result<SourceBytes, OpenError> picture_pages(const SourceBytes& file) {
  // 256 times 2^20 bytes; a file of exactly this size still passes.
  constexpr size_t largest = size_t{256} << 20;
  if (file.size() > largest) return Err(OpenError::PictureTooLarge);

  // Object streams and cross-reference streams, which NewFile writes, came with PDF 1.5.
  NewFile sink("1.5");
  // The page tree's number is needed now, since each page names it as /Parent; the tree itself is
  // written last, when its /Kids are known.
  const uint32_t catalog = sink.new_number(), root = sink.new_number();
  const auto pages = write_pages(file, root, sink);
  if (!pages) return Err(open_error(pages.error()));
  sink.object(catalog, "<</Type /Catalog/Pages " + reference_to(root) + ">>");
  sink.object(root, fmt::format("<</Type /Pages/Count {}/Kids [{}]>>", pages->size(),
                                fmt::join(*pages, " ")));
  return SourceBytes::own(std::move(sink).finish(catalog, std::nullopt).to_string());
}

}  // namespace pdf_editor::joining
