/*
 * Draws filled boxes, borders and shadows from small cached coverage masks. A lookup works out how
 * far the picture changes inwards from each edge, keeps those margins plus one column and row for
 * the even middle, and bakes that with Qt if no equal key exists. The drawing functions then
 * stretch the middle back to full size, clipped to the surface. Placed boxes point into the cache,
 * so they must be drawn before it is trimmed.
 */
#include "framework/drawing/box_masks.h"

#include <QImage>
#include <QPainter>
#include <cstring>

#include "foundation/hash.h"
#include "framework/qt/shapes.h"

namespace framework {
namespace {

constexpr float steps = 16;  // of a pixel, that masks tell apart
constexpr size_t most_bytes = 24 << 20;

// Rounds to the nearest step: 2.53 becomes 40 and comes back as 2.5, so nearly equal boxes share a
// mask.
int to_steps(float length) {
  return static_cast<int>(std::lround(length * steps));
}
float from_steps(int length) {
  return static_cast<float>(length) / steps;
}

Mask bake_path(const QPainterPath& path, int width, int height) {
  QImage image(width, height, QImage::Format_Alpha8);
  // A new QImage has undefined pixels, and the path is blended over them.
  image.fill(0);
  {
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(path, Qt::black);
  }
  Mask mask(width, height);
  // Copied by rows because QImage pads its lines to 4 bytes: 5 pixels take 8 there.
  for (int y = 0; y < height; ++y)
    std::memcpy(mask.row(y), image.constScanLine(y), static_cast<size_t>(width));
  return mask;
}

// One of three box blurs, which together come close to a Gaussian one. `step` walks along the line.
void blur_line(const float* from, float* to, int count, int step, int before, int after) {
  // Keeps a running sum, so the cost doesn't grow with the box. The first loop gathers all but the
  // newest value for position 0. With 1 before and 1 after, {0, 3, 0} becomes {1, 1, 1}. Outside
  // the line values count as 0. `from` and `to` must not overlap, as old values are read again to
  // be subtracted.
  float sum = 0, share = 1.f / static_cast<float>(before + after + 1);
  auto value = [&](int i) { return i >= 0 && i < count ? from[i * step] : 0.f; };
  for (int i = -before; i < after; ++i) sum += value(i);
  for (int i = 0; i < count; ++i) {
    sum += value(i + after);
    to[i * step] = sum * share;
    sum -= value(i - before);
  }
}

// A true Gaussian blur, for small ones: three boxes are too coarse there.
void blur_exactly(Mask& mask, float sigma) {
  // Three sigmas each way hold nearly all the weight: sigma 1 gives 7 weights. Sigma must be above
  // 0, as it divides below.
  int reach = std::max(1, static_cast<int>(std::ceil(sigma * 3)));
  std::vector<float> weights;
  float sum = 0;
  for (int i = -reach; i <= reach; ++i) {
    auto at = static_cast<float>(i);
    sum += weights.emplace_back(std::exp(-at * at / (2 * sigma * sigma)));
  }
  std::vector<float> a(mask.coverage.begin(), mask.coverage.end()), b(a.size());
  auto pass = [&](const std::vector<float>& from, std::vector<float>& to, int dx, int dy) {
    for (int y = 0; y < mask.height; ++y)
      for (int x = 0; x < mask.width; ++x) {
        float total = 0;
        for (int i = -reach; i <= reach; ++i) {
          int at_x = x + i * dx, at_y = y + i * dy;
          if (at_x >= 0 && at_x < mask.width && at_y >= 0 && at_y < mask.height)
            total += weights[static_cast<size_t>(i + reach)] *
                     from[static_cast<size_t>(at_y * mask.width + at_x)];
        }
        to[static_cast<size_t>(y * mask.width + x)] = total / sum;
      }
  };
  // A Gaussian can be done by rows and then by columns; the second pass leaves the result in `a`.
  pass(a, b, 1, 0);
  pass(b, a, 0, 1);
  for (size_t i = 0; i < a.size(); ++i) mask.coverage[i] = static_cast<uint8_t>(a[i] + 0.5f);
}

void blur_mask(Mask& mask, float sigma) {
  if (sigma < 3) return blur_exactly(mask, sigma);
  // Box sizes from the SVG standard's approximation.
  int size = std::max(1, static_cast<int>(std::floor(sigma * 1.8799712f + 0.5f)));
  int half = size / 2;
  // An even box can't be centred, so two lean opposite ways and the third is one wider. Sigma 4
  // gives size 8, split as 4 and 3, 3 and 4, 4 and 4 around the pixel; sigma 10 gives 19, three
  // times 9 and 9.
  std::array<std::array<int, 2>, 3> boxes =
      size % 2
          ? std::array<std::array<int, 2>, 3>{{{half, half}, {half, half}, {half, half}}}
          : std::array<std::array<int, 2>, 3>{{{half, half - 1}, {half - 1, half}, {half, half}}};
  std::vector<float> a(mask.coverage.begin(), mask.coverage.end()), b(a.size());
  for (auto [before, after] : boxes) {
    for (int y = 0; y < mask.height; ++y)
      blur_line(a.data() + y * mask.width, b.data() + y * mask.width, mask.width, 1, before, after);
    for (int x = 0; x < mask.width; ++x)
      blur_line(b.data() + x, a.data() + x, mask.height, mask.width, before, after);
  }
  for (size_t i = 0; i < a.size(); ++i)
    mask.coverage[i] = static_cast<uint8_t>(std::clamp(a[i] + 0.5f, 0.f, 255.f));
}

Corners<float> changed(const Corners<float>& r, float by) {
  // A square corner stays square however much the box grows. Radius 4 becomes 10 for 6, and 0 for
  // -6.
  auto change = [&](float radius) { return radius > 0 ? std::max(0.f, radius + by) : 0.f; };
  return {change(r.top_left), change(r.top_right), change(r.bottom_right), change(r.bottom_left)};
}

}  // namespace

Corners<float> fit_radii(const Corners<float>& r, Size size) {
  // NaN fails the comparison and becomes 0, as negative radii do; the upper limit keeps infinity
  // out of the sums.
  auto sane = [](float radius) { return radius > 0 ? std::min(radius, 1e6f) : 0.f; };
  Corners<float> result{sane(r.top_left), sane(r.top_right), sane(r.bottom_right),
                        sane(r.bottom_left)};
  // One factor for all corners keeps their proportions. In a box of 100 by 20 with radii of 15,
  // the short sides would need 30, so each radius shrinks by 2/3 to 10.
  float factor = 1;
  auto fit = [&](float length, float a, float b) {
    if (a + b > length) factor = std::min(factor, std::max(length, 0.f) / (a + b));
  };
  fit(size.width, result.top_left, result.top_right);
  fit(size.width, result.bottom_left, result.bottom_right);
  fit(size.height, result.top_left, result.bottom_left);
  fit(size.height, result.top_right, result.bottom_right);
  for (float* radius :
       {&result.top_left, &result.top_right, &result.bottom_right, &result.bottom_left})
    *radius *= factor;
  return result;
}

size_t BoxMasks::KeyHash::operator()(const Key& key) const {
  // Hashes raw bytes, so equal keys must be equal byte for byte; padding inside Key would break
  // that.
  return foundation::quick_hash({reinterpret_cast<const char*>(&key), sizeof key});
}

PlacedBox BoxMasks::fill(const Bounds& bounds, const Corners<float>& radii) {
  return find(Kind::Fill, bounds, radii, {});
}

PlacedBox BoxMasks::border(const Bounds& bounds, const Corners<float>& radii,
                           const Edges<float>& widths) {
  return find(Kind::Border, bounds, radii, {widths.left, widths.top, widths.right, widths.bottom});
}

PlacedBox BoxMasks::shadow(const Bounds& bounds, const Corners<float>& radii, Point offset,
                           float blur, float spread) {
  return find(Kind::Shadow, bounds, radii, {offset.x, offset.y, std::max(0.f, blur), spread});
}

// `widths` depends on the kind: zeros for a fill; left, top, right and bottom for a border; offset
// x and y, blur and spread for a shadow.
PlacedBox BoxMasks::find(Kind kind, const Bounds& bounds, const Corners<float>& wanted_radii,
                         const std::array<float, 4>& widths) {
  Corners<float> radii = fit_radii(wanted_radii, bounds.size);
  Bounds outer = bounds;
  // How far the picture changes, from each edge of `outer` inwards.
  std::array<float, 4> margins = {std::max(radii.top_left, radii.bottom_left),
                                  std::max(radii.top_left, radii.top_right),
                                  std::max(radii.top_right, radii.bottom_right),
                                  std::max(radii.bottom_left, radii.bottom_right)};
  if (kind == Kind::Border)
    for (size_t i = 0; i < 4; ++i) margins[i] = std::max(margins[i], widths[i]);
  if (kind == Kind::Shadow) {
    // bake() uses half the blur as sigma, so 1.5 times the blur is three sigmas.
    float reach = std::min(widths[2], 400.f) * 1.5f, spread = widths[3];
    Bounds shade = bounds.moved({widths[0], widths[1]}).expand(spread + reach);
    outer = shade.unite(bounds);
    // The blur changes the picture for `reach` on both sides of the shade's edge. With radius 6,
    // blur 12, no spread and an offset 4 down, reach is 18: the shadow starts 14 above the box and
    // settles 22 below its top, so the top margin is 14 + 22 + 6 = 42.
    float inner = 2 * reach + std::max(0.f, spread);
    margins = {std::max(bounds.left(), shade.left() + inner) - outer.left() + margins[0],
               std::max(bounds.top(), shade.top() + inner) - outer.top() + margins[1],
               outer.right() - std::min(bounds.right(), shade.right() - inner) + margins[2],
               outer.bottom() - std::min(bounds.bottom(), shade.bottom() - inner) + margins[3]};
  }

  PlacedBox placed;
  placed.area = PixelRect::around(outer);
  if (placed.area.is_empty()) return {};
  // The extra pixel allows for box edges that lie between whole pixels.
  auto before = [](float margin) { return static_cast<int>(std::ceil(margin)) + 1; };
  int left = before(margins[0]), top = before(margins[1]), right = before(margins[2]),
      bottom = before(margins[3]);
  // One column stands for the whole middle. A fill 100 wide with radius 6 on whole pixels has
  // margins of 7 and a mask 15 wide, whose middle column covers 86.
  int width = std::min(placed.area.width(), left + right + 1);
  int height = std::min(placed.area.height(), top + bottom + 1);
  // Too narrow for a middle: the left margin takes the whole width and nothing is stretched.
  if (width < left + right + 1) left = width, right = 0;
  if (height < top + bottom + 1) top = height, bottom = 0;
  // Multiplied in 64 bits so that it can't overflow. A result without a box draws nothing.
  if (static_cast<int64_t>(width) * height > 64 << 20) return {};

  auto origin_x = static_cast<float>(placed.area.left),
       origin_y = static_cast<float>(placed.area.top);
  auto cut_x = static_cast<float>(placed.area.width() - width),
       cut_y = static_cast<float>(placed.area.height() - height);
  // Edges are relative to the area, less the columns and rows cut from the middle. Fills 100 and
  // 200 wide with radius 6 on whole pixels both end at 15, and so share a mask.
  Key key{
      kind,
      {to_steps(bounds.left() - origin_x), to_steps(bounds.top() - origin_y),
       to_steps(bounds.right() - origin_x - cut_x), to_steps(bounds.bottom() - origin_y - cut_y)},
      {to_steps(radii.top_left), to_steps(radii.top_right), to_steps(radii.bottom_right),
       to_steps(radii.bottom_left)},
      {to_steps(widths[0]), to_steps(widths[1]), to_steps(widths[2]), to_steps(widths[3])},
      {left, top, width, height}};
  std::unique_ptr<BoxMask>& slot = masks_[key];
  if (!slot) {
    slot = std::make_unique<BoxMask>(BoxMask{bake(key, width, height), left, top, right, bottom});
    bytes_ += slot->mask.coverage.size() + 200;
  }
  // Points into the cache and is valid until trim() clears it.
  placed.box = slot.get();
  return placed;
}

Mask BoxMasks::bake(const Key& key, int width, int height) {
  // Reads lengths only from the key, so the picture can't depend on anything that the key leaves
  // out.
  Bounds bounds = Bounds::from_edges(from_steps(key.edges[0]), from_steps(key.edges[1]),
                                     from_steps(key.edges[2]), from_steps(key.edges[3]));
  Corners<float> radii{from_steps(key.radii[0]), from_steps(key.radii[1]), from_steps(key.radii[2]),
                       from_steps(key.radii[3])};
  std::array<float, 4> widths{from_steps(key.widths[0]), from_steps(key.widths[1]),
                              from_steps(key.widths[2]), from_steps(key.widths[3])};
  QPainterPath box = rounded_path(bounds, radii);
  if (key.kind == Kind::Fill) return bake_path(box, width, height);

  if (key.kind == Kind::Border) {
    Bounds inner = bounds.inset({widths[1], widths[2], widths[3], widths[0]});
    if (!inner.is_empty()) {
      // The inner corners are ellipses where two widths differ; their smaller radius looks right.
      auto less = [](float radius, float a, float b) {
        return std::max(0.f, radius - std::max(a, b));
      };
      Corners<float> inside{less(radii.top_left, widths[0], widths[1]),
                            less(radii.top_right, widths[2], widths[1]),
                            less(radii.bottom_right, widths[2], widths[3]),
                            less(radii.bottom_left, widths[0], widths[3])};
      box.addPath(rounded_path(inner, fit_radii(inside, inner.size)));
      // The inner shape is covered twice and so becomes the hole. A border that leaves no inside
      // fills the whole box.
      box.setFillRule(Qt::OddEvenFill);
    }
    return bake_path(box, width, height);
  }

  Bounds shade = bounds.moved({widths[0], widths[1]}).expand(widths[3]);
  Mask mask(width, height);
  if (!shade.is_empty())
    mask = bake_path(rounded_path(shade, fit_radii(changed(radii, widths[3]), shade.size)), width,
                     height);
  if (widths[2] > 0) blur_mask(mask, widths[2] / 2);
  // Nothing beneath the box itself: it may be translucent.
  Mask own = bake_path(box, width, height);
  // Where the box covers 51 of 255, a shadow of 200 becomes 200 * 204 / 255 = 160; beneath full
  // coverage it becomes 0.
  for (size_t i = 0; i < mask.coverage.size(); ++i)
    mask.coverage[i] = static_cast<uint8_t>(mask.coverage[i] * (255 - own.coverage[i]) / 255);
  return mask;
}

void BoxMasks::trim() {
  // Reaching either limit empties the whole cache, so no PlacedBox from earlier may be used after
  // this call.
  if (bytes_ < most_bytes && masks_.size() < 20000) return;
  masks_.clear();
  bytes_ = 0;
}

namespace {

/// Calls `f(pixels, coverage, count)` or `g(pixels, count, coverage)` for the parts of each row:
/// masked ones, and stretched ones of one coverage.
template <class F, class G>
void for_each_part(const Surface& surface, const PlacedBox& placed, F masked, G even) {
  if (!placed.box) return;
  PixelRect area = surface.clip.intersect(placed.area);
  if (area.is_empty()) return;
  const BoxMask& box = *placed.box;
  // Both ends of the stretched part are clamped to the clipped area, so no count is negative.
  // Without a middle, `begin` equals the right end, and the read of coverage[box.left], which
  // would lie past the row, is skipped.
  int begin = std::min(area.right, std::max(area.left, placed.area.left + box.left));
  int end = std::max(begin, std::min(area.right, placed.area.right - box.right));
  for (int y = area.top; y < area.bottom; ++y) {
    const uint8_t* coverage = box.mask.row(placed.row(y));
    Pixel* pixels = surface.row(y);
    if (begin > area.left)
      masked(pixels + area.left, coverage + (area.left - placed.area.left), begin - area.left);
    if (end > begin) even(pixels + begin, end - begin, coverage[box.left]);
    if (area.right > end) masked(pixels + end, coverage + placed.column(end), area.right - end);
  }
}

}  // namespace

void blend_box(const Surface& surface, const PlacedBox& box, Pixel color) {
  for_each_part(
      surface, box,
      [&](Pixel* pixels, const uint8_t* coverage, int count) {
        blend_masked_row(pixels, coverage, count, color);
      },
      [&](Pixel* pixels, int count, uint8_t coverage) {
        // Inside a border or shadow the middle often has no coverage, so the whole run can be
        // skipped.
        if (coverage) blend_row(pixels, count, scale_pixel(color, coverage));
      });
}

void multiply_box(const Surface& surface, const PlacedBox& box, Pixel color) {
  for_each_part(
      surface, box,
      [&](Pixel* pixels, const uint8_t* coverage, int count) {
        for (int i = 0; i < count; ++i)
          pixels[i] = multiply_pixel(pixels[i], scale_pixel(color, coverage[i]));
      },
      [&](Pixel* pixels, int count, uint8_t coverage) {
        // One coverage holds for the whole run, so the colour is scaled just once.
        Pixel even = scale_pixel(color, coverage);
        for (int i = 0; i < count; ++i) pixels[i] = multiply_pixel(pixels[i], even);
      });
}

}  // namespace framework
