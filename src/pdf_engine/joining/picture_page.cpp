#include "pdf_engine/joining/picture_page.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "pdf_engine/joining/new_file.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/picture/decode.h"
#include "pdf_engine/picture/jpeg_header.h"

namespace pdf_editor::joining {

using engine::OpenError;
using pdf::SourceBytes;

namespace {

struct Size {
  float width, height;
};

Size page_size(const picture::PictureInfo& info) {
  constexpr float shorter = 595.28f, longer = 841.89f;
  const auto width = static_cast<float>(info.upright_width());
  const auto height = static_cast<float>(info.upright_height());
  const Size sheet = height >= width ? Size{shorter, longer} : Size{longer, shorter};
  const float scale = std::min(sheet.width / width, sheet.height / height);
  return {std::max(width * scale, 1.f), std::max(height * scale, 1.f)};
}

/// Puts the picture on the whole page the way it was meant to be seen.
std::string placement(const picture::Orientation& orientation, Size page) {
  const auto place = [&](float x, float y) {
    if (orientation.mirrored) x = 1 - x;
    for (int turn = 0; turn < orientation.quarter_turns; ++turn) {
      const float old_x = x;
      x = y;
      y = 1 - old_x;
    }
    return std::array{x * page.width, y * page.height};
  };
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

/// False when the picture cannot be read.
bool write_image(const SourceBytes& file, uint32_t number, NewFile& sink) {
  if (const auto jpeg = picture::read_jpeg_header(file)) {
    const char* colours = jpeg->components == 1   ? "/DeviceGray"
                          : jpeg->components == 3 ? "/DeviceRGB"
                                                  : "/DeviceCMYK";
    sink.stream(number,
                image_entries(jpeg->width, jpeg->height,
                              fmt::format("/ColorSpace {}/Filter /DCTDecode{}", colours,
                                          jpeg->inverted ? "/Decode [1 0 1 0 1 0 1 0]" : "")),
                file);
    return true;
  }
  const auto picture = picture::decode(file);
  if (!picture) return false;
  const size_t pixels = size_t{picture->width} * picture->height;
  std::string colours(3 * pixels, '\0'), opacity(pixels, '\0');
  for (size_t i = 0; i < pixels; ++i) {
    const uint8_t* pixel = picture->bgra.data() + 4 * i;
    for (size_t colour = 0; colour < 3; ++colour)
      colours[3 * i + colour] = static_cast<char>(pixel[2 - colour]);
    opacity[i] = static_cast<char>(pixel[3]);
  }
  const bool is_opaque = opacity.find_first_not_of('\xff') == std::string::npos;
  std::string rest = "/ColorSpace /DeviceRGB/Filter /FlateDecode";
  if (!is_opaque) {
    const uint32_t mask = sink.new_number();
    sink.stream(mask,
                image_entries(picture->width, picture->height,
                              "/ColorSpace /DeviceGray/Filter /FlateDecode"),
                SourceBytes::own(pdf::deflate(opacity, pdf::DeflateEffort::Less)));
    rest += "/SMask " + reference_to(mask);
  }
  rest += fmt::format("/DecodeParms <</Predictor 15/Colors 3/Columns {}>>", picture->width);
  const std::string rows = pdf::apply_png_predictor(colours, 3 * size_t{picture->width}, 3);
  sink.stream(number, image_entries(picture->width, picture->height, rest),
              SourceBytes::own(pdf::deflate(rows, pdf::DeflateEffort::Less)));
  return true;
}

}  // namespace

Result<SourceBytes, OpenError> picture_page(const SourceBytes& file) {
  constexpr size_t largest = size_t{256} << 20;
  if (file.size() > largest) return Err(OpenError::PictureTooLarge);
  const auto info = picture::read_info(file);
  if (!info) return Err(picture::format_of(file) ? OpenError::Damaged : OpenError::NotPdfOrPicture);
  if (uint64_t{info->width} * info->height > picture::most_pixels)
    return Err(OpenError::PictureTooLarge);

  NewFile sink("1.5");
  const uint32_t catalog = sink.new_number(), pages = sink.new_number(), page = sink.new_number();
  const uint32_t image = sink.new_number(), content = sink.new_number();
  if (!write_image(file, image, sink)) return Err(OpenError::Damaged);
  const Size size = page_size(*info);
  sink.object(catalog, "<</Type /Catalog/Pages " + reference_to(pages) + ">>");
  sink.object(pages, fmt::format("<</Type /Pages/Count 1/Kids [{}]>>", reference_to(page)));
  sink.object(page,
              fmt::format("<</Type /Page/Parent {}/MediaBox [0 0 {} {}]/Contents {}/Resources "
                          "<</XObject <</Picture {}>>>>>>",
                          reference_to(pages), pdf::write::fmt_number(size.width, 4),
                          pdf::write::fmt_number(size.height, 4), reference_to(content),
                          reference_to(image)));
  sink.stream(content, "",
              SourceBytes::own("q " + placement(info->orientation, size) + " /Picture Do Q"));
  return SourceBytes::own(std::move(sink).finish(catalog, std::nullopt).to_string());
}

}  // namespace pdf_editor::joining
