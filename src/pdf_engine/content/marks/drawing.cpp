#include "pdf_engine/content/marks/drawing.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/picture/jpeg_header.h"

namespace pdf_editor::content::marks {
namespace {

using pdf::SourceBytes;
using pdf::update::IncrementalUpdate;
using pdf::write::fmt_number;
using pdf::write::numbers;
using pdf::write::write_reference;

std::string point(Point p) {
  return numbers({p.x, p.y});
}

/// How far the control points of a quarter of a circle lie from its ends.
constexpr float arc = 0.5522848f;

}  // namespace

std::optional<pdf::Reference> add_image(const Image& image, IncrementalUpdate& update) {
  constexpr std::string_view head = "/Type /XObject /Subtype /Image";
  if (!image.jpeg.empty()) {
    auto jpeg = picture::read_jpeg_header(image.jpeg);
    if (!jpeg) return std::nullopt;
    constexpr const char* spaces[] = {"DeviceGray", "", "DeviceRGB", "DeviceCMYK"};
    return update.add_stream(
        fmt::format("{} /Width {} /Height {} /ColorSpace /{} /BitsPerComponent 8 /Filter "
                    "/DCTDecode{}",
                    head, jpeg->width, jpeg->height, spaces[jpeg->components - 1],
                    jpeg->inverted ? " /Decode [1 0 1 0 1 0 1 0]" : ""),
        SourceBytes::own(image.jpeg));
  }
  size_t pixels = size_t{image.width} * image.height;
  if (pixels == 0 || image.rgba.size() != 4 * pixels) return std::nullopt;
  std::string rgb, alpha;
  rgb.reserve(3 * pixels);
  for (size_t i = 0; i < image.rgba.size(); i += 4) {
    rgb.append(reinterpret_cast<const char*>(&image.rgba[i]), 3);
    alpha += static_cast<char>(image.rgba[i + 3]);
  }
  auto add = [&](std::string_view space, const std::string& data, const std::string& mask) {
    return update.add_stream(fmt::format("{} /Width {} /Height {} /ColorSpace /{} "
                                         "/BitsPerComponent 8 /Filter /FlateDecode{}",
                                         head, image.width, image.height, space, mask),
                             SourceBytes::own(pdf::deflate(data)));
  };
  std::string mask;
  if (std::ranges::any_of(alpha, [](char value) { return value != '\xff'; }))
    mask = " /SMask " + write_reference(add("DeviceGray", alpha, ""));
  return add("DeviceRGB", rgb, mask);
}

std::string colour_numbers(Colour colour) {
  auto part = [](uint8_t value) { return fmt_number(static_cast<float>(value) / 255); };
  return fmt::format("{} {} {}", part(colour.red), part(colour.green), part(colour.blue));
}

Path& Path::operator+=(const Path& other) {
  bounds = content.empty() ? other.bounds : united(bounds, other.bounds);
  content += other.content;
  return *this;
}

Path Path::polyline(const Stroke& points) {
  Path path{.content = {}, .bounds = bounds_of(points)};
  for (size_t i = 0; i < points.size(); ++i) path.content += point(points[i]) + (i ? "l " : "m ");
  return path;
}

Path Path::polygon(const Stroke& points) {
  Path path = polyline(points);
  path.content += "h ";
  return path;
}

Path Path::rectangle(const Rect& box) {
  return {numbers({box.x, box.y, box.width, box.height}) + "re ", box};
}

Path Path::rounded(const Rect& box, float radius) {
  float r = std::min({radius, box.width / 2, box.height / 2}), m = r * (1 - arc);
  float left = box.x, top = box.y, right = box.x + box.width, bottom = box.y + box.height;
  std::string text = numbers({left + r, top}) + "m " + numbers({right - r, top}) + "l " +
                     numbers({right - m, top, right, top + m, right, top + r}) + "c " +
                     numbers({right, bottom - r}) + "l " +
                     numbers({right, bottom - m, right - m, bottom, right - r, bottom}) + "c " +
                     numbers({left + r, bottom}) + "l " +
                     numbers({left + m, bottom, left, bottom - m, left, bottom - r}) + "c " +
                     numbers({left, top + r}) + "l " +
                     numbers({left, top + m, left + m, top, left + r, top}) + "c h ";
  return {text, box};
}

Path Path::ellipse(const Rect& box) {
  // A rectangle whose corners meet, with a radius of its own in each direction.
  float rx = box.width / 2, ry = box.height / 2, x = box.x + rx, y = box.y + ry;
  float cx = rx * arc, cy = ry * arc;
  std::string text = numbers({x + rx, y}) + "m " +
                     numbers({x + rx, y + cy, x + cx, y + ry, x, y + ry}) + "c " +
                     numbers({x - cx, y + ry, x - rx, y + cy, x - rx, y}) + "c " +
                     numbers({x - rx, y - cy, x - cx, y - ry, x, y - ry}) + "c " +
                     numbers({x + cx, y - ry, x + rx, y - cy, x + rx, y}) + "c h ";
  return {text, box};
}

void Drawing::fill(const Path& path, Colour colour) {
  content_ += colour_numbers(colour) + " rg " + path.content + "f\n";
  include(path.bounds);
}

void Drawing::highlight(const Path& path, Colour colour, float opacity) {
  highlight_ = opacity;
  content_ += "q /Highlight gs " + colour_numbers(colour) + " rg " + path.content + "f Q\n";
  include(path.bounds);
}

void Drawing::stroke(const Path& path, Colour colour, float width) {
  content_ += fmt::format("{} RG {} w 1 J 1 j {}S\n", colour_numbers(colour), fmt_number(width),
                          path.content);
  include(grown(path.bounds, width / 2));
}

void Drawing::text(pdf::fonts::AppearanceFont& font, std::string_view text, Point baseline,
                   float size, Colour colour) {
  if (text.empty()) return;
  font_ = &font;
  content_ += fmt::format("BT /F1 {} Tf {} rg 1 0 0 -1 {}Tm {}ET\n", fmt_number(size),
                          colour_numbers(colour), point(baseline), font.show(text, size));
  include({baseline.x, baseline.y - size, font.line_width(text, size), 1.25f * size});
}

bool Drawing::image(const Image& image, const Rect& box, IncrementalUpdate& update) {
  auto object = add_image(image, update);
  if (!object) return false;
  images_ += fmt::format(" /Image {}", write_reference(*object));
  content_ += fmt::format("q {}cm /Image Do Q\n",
                          numbers({box.width, 0, 0, -box.height, box.x, box.y + box.height}));
  include(box);
  return true;
}

std::optional<pdf::Reference> Drawing::write(const ShownPage& page, const Rect& box,
                                             IncrementalUpdate& update) const {
  std::string resources, start = page.matrix_operator();
  if (highlight_) {
    resources +=
        fmt::format(" /ExtGState << /Highlight << /Type /ExtGState /BM /Multiply /ca {} >> >>",
                    fmt_number(*highlight_));
  } else if (opacity_ < 1) {
    const std::string opacity = fmt_number(opacity_);
    resources += fmt::format(" /ExtGState << /Faded << /Type /ExtGState /CA {} /ca {} >> >>",
                             opacity, opacity);
    start += " /Faded gs";
  }
  if (font_) {
    auto font = font_->write(update);
    if (!font) return std::nullopt;
    resources += fmt::format(" /Font << /F1 {} >>", *font);
  }
  if (!images_.empty()) resources += fmt::format(" /XObject <<{} >>", images_);
  auto edges = page.to_page(box);
  std::string entries = "/Type /XObject /Subtype /Form /BBox [";
  for (double edge : edges) entries += fmt_number(edge, 4) + " ";
  entries.back() = ']';
  return update.add_stream(
      fmt::format("{} /Resources <<{} >> /Filter /FlateDecode", entries, resources),
      SourceBytes::own(pdf::deflate(fmt::format("q {}\n{}Q\n", start, content_))));
}

}  // namespace pdf_editor::content::marks
