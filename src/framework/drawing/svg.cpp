/*
 * Draws SVG text into images and into the alpha masks of icons. render_svg passes the text through
 * clean_svg before QSvgRenderer sees it and then rasterises it; load_icon reads assets directly
 * and keeps one IconShape per path. Both kinds are drawn by paint_svg, which fits the picture into
 * the wanted size. IconShape::mask keeps its latest masks, so an icon wanted again at the same
 * size and angle need not be drawn again.
 */
#include <QImage>
#include <QLoggingCategory>
#include <QPainter>
#include <QSvgRenderer>
#include <cmath>
#include <cstring>
#include <unordered_map>

#include "foundation/log.h"
#include "framework/drawing/svg_cleaner.h"
#include "framework/image.h"
#include "framework/qt/shapes.h"

namespace framework {
namespace {

constexpr int64_t most_pixels = 64 << 20;

/// For what comes with the program, or is clean.
Result<std::unique_ptr<QSvgRenderer>, std::string> read_clean(std::string_view svg) {
  // Damaged files are for the caller to speak about.
  static const bool quiet = [] {
    QLoggingCategory::setFilterRules("qt.svg*=false");
    return true;
  }();
  static_cast<void>(quiet);
  auto renderer = std::make_unique<QSvgRenderer>();
  // The bytes are wrapped without a copy, so the text must live until load has parsed it.
  if (!renderer->load(QByteArray::fromRawData(svg.data(), static_cast<qsizetype>(svg.size()))))
    return Err(std::string("damaged SVG"));
  return renderer;
}

Result<std::unique_ptr<QSvgRenderer>, std::string> read_svg(std::string_view svg) {
  return read_clean(TRY(clean_svg(svg)));
}

std::shared_ptr<const IconShape> shape_of(
    Result<std::unique_ptr<QSvgRenderer>, std::string> renderer) {
  if (renderer) return std::make_shared<const IconShape>(std::move(*renderer));
  log_warn("framework::icons", "an icon cannot be read: {}", renderer.error());
  return nullptr;
}

// Keeps the proportions, as browsers do.
void paint_svg(QSvgRenderer& svg, QPainter& painter, double width, double height) {
  QRectF box = svg.viewBoxF();
  if (box.isEmpty()) box = {{}, svg.defaultSize()};
  if (box.isEmpty()) return;
  // The smaller ratio wins: a box of 100 by 50 in 40 by 40 is scaled by 0.4 to 40 by 20 and starts
  // at y = 10.
  double scale = std::min(width / box.width(), height / box.height());
  double drawn_width = box.width() * scale, drawn_height = box.height() * scale;
  svg.render(&painter, QRectF((width - drawn_width) / 2, (height - drawn_height) / 2, drawn_width,
                              drawn_height));
}

}  // namespace

static Result<ImagePtr, std::string> rasterise(QSvgRenderer& svg, int width, int height) {
  // The cast comes before the product, since 65536 by 65536 overflows an int.
  if (width <= 0 || height <= 0 || static_cast<int64_t>(width) * height > most_pixels)
    return Err(std::string("a picture cannot have this size"));
  QImage image(width, height, QImage::Format_ARGB32_Premultiplied);
  image.fill(Qt::transparent);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  paint_svg(svg, painter, width, height);
  painter.end();
  // The pixels are handed on with plain, not premultiplied, alpha.
  image.convertTo(QImage::Format_ARGB32);
  std::vector<uint8_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height) * 4);
  for (int y = 0; y < height; ++y)
    std::memcpy(pixels.data() + static_cast<ptrdiff_t>(y) * width * 4, image.constScanLine(y),
                static_cast<size_t>(width) * 4);
  return Image::create(width, height, std::move(pixels));
}

Result<ImagePtr, std::string> render_svg(std::string_view svg, int width, int height) {
  std::unique_ptr<QSvgRenderer> renderer = TRY(read_svg(svg));
  return rasterise(*renderer, width, height);
}

Result<ImagePtr, std::string> render_svg(std::string_view svg) {
  std::unique_ptr<QSvgRenderer> renderer = TRY(read_svg(svg));
  QSize size = renderer->defaultSize();
  return rasterise(*renderer, size.width(), size.height());
}

std::shared_ptr<const IconShape> load_icon(const SharedString& asset_path) {
  static std::unordered_map<SharedString, std::shared_ptr<const IconShape>> icons;
  // The empty entry is made before loading. An icon that fails stays in the map as null, so it is
  // logged once and not read again.
  auto [place, is_new] = icons.try_emplace(asset_path);
  if (!is_new) return place->second;
  std::optional<std::string_view> file = load_asset(asset_path);
  if (!file)
    log_warn("framework::icons", "there is no icon {}", asset_path);
  else
    place->second = shape_of(read_clean(*file));
  return place->second;
}

IconShape::IconShape(std::unique_ptr<QSvgRenderer> svg) : svg_(std::move(svg)) {}
IconShape::~IconShape() = default;

std::shared_ptr<const Mask> IconShape::mask(int width, int height, float rotation) const {
  for (const Sized& sized : masks_)
    if (sized.width == width && sized.height == height && sized.rotation == rotation)
      return sized.mask;
  // Room for the corners of a turned icon, the same on both sides.
  int margin = rotation == 0 ? 0 : static_cast<int>(std::hypot(width, height) / 2 + 1);
  // For 16 by 16 the half diagonal is 11.3, so the margin is 12 and the image 40 by 40.
  QImage image(width + 2 * margin, height + 2 * margin, QImage::Format_ARGB32_Premultiplied);
  image.fill(Qt::transparent);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(margin, margin);
  if (rotation != 0) {
    // Read from the last call up: the centre moves to the origin, the icon turns by degrees, and
    // the centre moves back.
    painter.translate(width / 2., height / 2.);
    painter.rotate(rotation);
    painter.translate(-width / 2., -height / 2.);
  }
  paint_svg(*svg_, painter, width, height);
  painter.end();
  // Only alpha is kept; the colour comes from the step that paints the mask.
  auto mask = std::make_shared<Mask>(image.width(), image.height());
  for (int y = 0; y < mask->height; ++y) {
    auto row = reinterpret_cast<const QRgb*>(image.constScanLine(y));
    for (int x = 0; x < mask->width; ++x) mask->row(y)[x] = static_cast<uint8_t>(qAlpha(row[x]));
  }
  // A turning icon needs a new mask for each frame.
  constexpr size_t most_masks = 32;
  // At 32 masks the older 16 go. Whoever still holds one keeps it alive through the shared_ptr.
  if (masks_.size() >= most_masks) masks_.erase(masks_.begin(), masks_.begin() + most_masks / 2);
  masks_.push_back({width, height, rotation, mask});
  return mask;
}

}  // namespace framework
