/*
 * Turns a scene into steps in pixels that can be painted later without touching fonts or icons.
 * ScenePainter::prepare empties the lists of the last frame and builds a Preparer, which first
 * resolves the masks into clips and chains of rounded masks. Then add() runs for each item in
 * order: it works out area, mask chain and opacity, drops what shows nothing or misses the damage,
 * and calls the prepare overload for the primitive. The overloads read that shared state, mostly
 * through add_step, so it must be set first.
 */
#include <algorithm>
#include <cmath>

#include "framework/drawing/scene_painter.h"
#include "framework/qt/drawn_image.h"
#include "framework/qt/shapes.h"

namespace framework {
namespace {

Bounds scaled(const Bounds& b, float scale) {
  auto sane = PixelRect::clamp_length;
  return Bounds::from_edges(sane(b.left() * scale), sane(b.top() * scale), sane(b.right() * scale),
                            sane(b.bottom() * scale));
}

Corners<float> scaled(const Corners<float>& r, float scale) {
  return {r.top_left * scale, r.top_right * scale, r.bottom_right * scale, r.bottom_left * scale};
}

bool is_zero(const Corners<float>& r) {
  return r.top_left <= 0 && r.top_right <= 0 && r.bottom_right <= 0 && r.bottom_left <= 0;
}

// Lines of whole pixels stay even and sharp at every scale.
float line_width(float width, float scale) {
  if (!(width > 0)) return 0;
  float pixels = std::min(width * scale, 1e4f);
  // A whole width is rounded: 1 at scale 1.25 becomes 1 pixel, and 2 becomes 3. A width of 1.5 at
  // scale 1.5 stays 2.25, and anything thinner than a pixel becomes 1.
  if (width == std::round(width) || pixels < 1) pixels = std::max(1.f, std::round(pixels));
  return pixels;
}

}  // namespace

class ScenePainter::Preparer {
 public:
  Preparer(ScenePainter& painter, std::span<const PixelRect> damage)
      : p_(painter), scale_(painter.scale_), damage_(damage) {
    for (const Scene::Mask& mask : p_.scene_->masks) {
      Bounds bounds = scaled(mask.mask.bounds, scale_);
      PixelRect clip = PixelRect::nearest(bounds);
      int rounded = -1;
      // Only masks already handled count as parents, so a parent must come before its children. A
      // negative index turns huge in the cast and, like a forward one, means no parent.
      if (auto parent = static_cast<size_t>(mask.parent); parent < chains_.size()) {
        clip = clip.intersect(clips_[parent]);
        rounded = chains_[parent];
      }
      // A square mask needs no link of its own, since the clip cuts it, but it passes its parent's
      // chain on.
      if (!is_zero(mask.mask.radii))
        rounded = add_rounded(bounds, scaled(mask.mask.radii, scale_), rounded);
      clips_.push_back(clip);
      chains_.push_back(rounded);
    }
  }

  void add(const SceneItem& item) {
    if (!(item.opacity > 0)) return;
    area_ = PixelRect::around(scaled(painted_area(item.primitive), scale_));
    chain_ = -1;
    if (item.mask < clips_.size()) {
      area_ = area_.intersect(clips_[item.mask]);
      chain_ = chains_[item.mask];
    }
    // With an empty damage list nothing is prepared.
    if (area_.is_empty() || std::none_of(damage_.begin(), damage_.end(), [&](const PixelRect& d) {
          return !d.intersect(area_).is_empty();
        }))
      return;
    opacity_ = std::min(item.opacity, 1.f);
    primitive_ = &item.primitive;
    std::visit([&](const auto& primitive) { prepare(primitive); }, item.primitive);
  }

 private:
  // Returns the index of the new mask, or the parent when there is nothing to fill, so the chain
  // stays whole.
  int add_rounded(const Bounds& bounds, const Corners<float>& wanted, int parent) {
    Corners<float> radii = fit_radii(wanted, bounds.size);
    RoundedMask mask{.box = p_.boxes_.fill(bounds, radii), .parent = parent};
    if (!mask.box.box) return parent;
    PixelRect r = mask.box.area;
    // A radius of 7.3 gives 9 pixels: rounded up to 8, plus one for boxes whose edges fall between
    // pixels. Radius 0 gives an empty corner, which no step can touch.
    auto side = [](float radius) {
      return radius > 0 ? static_cast<int>(std::ceil(radius)) + 1 : 0;
    };
    int a = side(radii.top_left), b = side(radii.top_right), c = side(radii.bottom_right),
        d = side(radii.bottom_left);
    // Corners along the same side are pushed apart, as a pixel in both would be cut twice. In a
    // box from 0 to 20 with radii of 10 each corner wants 11 pixels, so the second one starts at
    // 11 instead of 9. corners[3] comes before corners[2], which needs it.
    mask.corners[0] = {r.left, r.top, r.left + a, r.top + a};
    mask.corners[1] = {std::max(r.right - b, mask.corners[0].right), r.top, r.right, r.top + b};
    mask.corners[3] = {r.left, std::max(r.bottom - d, mask.corners[0].bottom), r.left + d,
                       r.bottom};
    mask.corners[2] = {std::max(r.right - c, mask.corners[3].right),
                       std::max(r.bottom - c, mask.corners[1].bottom), r.right, r.bottom};
    p_.rounded_.push_back(mask);
    return static_cast<int>(p_.rounded_.size()) - 1;
  }

  // Uses the state that add() left. `rounded` is set when the area meets a corner of any mask in
  // the chain, and then names the innermost mask, so that painting walks the whole chain. The
  // reference holds only until the next add_step.
  Step& add_step(Step::Kind kind) {
    Step& step = p_.steps_.emplace_back();
    step.kind = kind;
    step.area = area_;
    step.opacity = opacity_;
    step.primitive = primitive_;
    // Most of what a rounded mask holds stays clear of its corners.
    for (int i = chain_; i >= 0 && step.rounded < 0; i = p_.rounded_[static_cast<size_t>(i)].parent)
      for (const PixelRect& corner : p_.rounded_[static_cast<size_t>(i)].corners)
        if (!corner.intersect(area_).is_empty()) step.rounded = chain_;
    return step;
  }

  void add_box(const PlacedBox& box, const Fill& fill, const Bounds& whole) {
    if (!box.box || fill.is_transparent()) return;
    Step& step = add_step(fill.is_gradient ? Step::Kind::Gradient : Step::Kind::Box);
    step.box = box;
    if (fill.is_gradient) {
      step.gradient = p_.gradients_.size();
      p_.gradients_.emplace_back(fill, whole, opacity_);
    } else {
      step.color = to_pixel(fill.color, opacity_);
    }
  }

  void prepare(const Quad& quad) {
    Bounds bounds = scaled(quad.bounds, scale_);
    Corners<float> radii = fit_radii(scaled(quad.radii, scale_), bounds.size);
    const Edges<float>& w = quad.border_widths;
    Edges<float> widths{line_width(w.top, scale_), line_width(w.right, scale_),
                        line_width(w.bottom, scale_), line_width(w.left, scale_)};
    bool has_border = !quad.border_color.is_transparent() && widths != Edges<float>();
    // Only a solid, opaque border on all four sides can hide the edge of the fill. Otherwise the
    // fill reaches the full bounds.
    bool is_ring = has_border && !quad.border_dashed && quad.border_color.a * opacity_ >= 1 &&
                   widths.top > 0 && widths.right > 0 && widths.bottom > 0 && widths.left > 0;
    if (is_ring && !is_zero(radii)) {
      // The fill ends under the border, or it would shine through at the round corners' edges.
      Edges<float> half{widths.top / 2, widths.right / 2, widths.bottom / 2, widths.left / 2};
      // With a border of 2 and a radius of 8 the fill shrinks by 1 on each side and its radius to
      // 7, which ends it under the middle of the border.
      Bounds inner = bounds.inset(half);
      auto less = [](float radius, float a, float b) {
        return std::max(0.f, radius - (a + b) / 2);
      };
      Corners<float> inside{less(radii.top_left, half.top, half.left),
                            less(radii.top_right, half.top, half.right),
                            less(radii.bottom_right, half.bottom, half.right),
                            less(radii.bottom_left, half.bottom, half.left)};
      if (!inner.is_empty()) add_box(p_.boxes_.fill(inner, inside), quad.fill, bounds);
    } else {
      add_box(p_.boxes_.fill(bounds, radii), quad.fill, bounds);
    }
    if (!has_border) return;
    if (quad.border_dashed)
      add_step(Step::Kind::Dashes).color = to_pixel(quad.border_color, opacity_);
    else
      add_box(p_.boxes_.border(bounds, radii, widths), quad.border_color, bounds);
  }

  void prepare(const Shadow& shadow) {
    auto sane = [&](float length) {
      return length > -1e4f ? std::min(length * scale_, 1e4f) : -1e4f;
    };
    PlacedBox box = p_.boxes_.shadow(scaled(shadow.bounds, scale_), scaled(shadow.radii, scale_),
                                     {sane(shadow.offset.x), sane(shadow.offset.y)},
                                     sane(shadow.blur), sane(shadow.spread));
    add_box(box, shadow.color, {});
  }

  void prepare(const MultiplyQuad& quad) {
    PlacedBox box =
        p_.boxes_.fill(scaled(quad.bounds, scale_), Corners<float>::all(quad.radius * scale_));
    if (!box.box) return;
    Step& step = add_step(Step::Kind::Multiply);
    step.box = box;
    step.color = to_pixel(quad.color, opacity_);
  }

  void prepare(const PaintedImage& image) {
    if (!image.image) return;
    Bounds bounds = scaled(image.bounds, scale_);
    PixelRect place = PixelRect::nearest(bounds);  // neighbouring tiles meet without a seam
    // The area may reach past the rounded place. Painting reads source pixels relative to the
    // place, so without this cut it could read beyond the picture.
    area_ = area_.intersect(place);
    if (area_.is_empty()) return;
    // The image's own corners become one more link of the chain; add() resets chain_ for the next
    // item.
    if (!is_zero(image.radii)) chain_ = add_rounded(bounds, scaled(image.radii, scale_), chain_);
    Step& step = add_step(Step::Kind::Image);
    step.drawn = drawn_image(*image.image);
    step.picture = &step.drawn->level(place.width(), place.height());
    step.box.area = place;
  }

  void prepare(const PaintedIcon& icon) {
    PixelRect place = PixelRect::nearest(scaled(icon.bounds, scale_));
    if (!icon.shape || place.is_empty() || place.width() > 4096 || place.height() > 4096) return;
    auto mask = icon.shape->mask(place.width(), place.height(),
                                 std::isfinite(icon.rotation) ? icon.rotation : 0);
    // A turned icon may reach out of its box.
    int x = (mask->width - place.width()) / 2, y = (mask->height - place.height()) / 2;
    Step& step = add_step(Step::Kind::Icon);
    step.icon = std::move(mask);
    // The mask has the same margin on both sides. An icon of 16 by 16 with a mask of 40 by 40
    // gives x = 12, so the mask starts 12 pixels left of the place.
    step.box.area = {place.left - x, place.top - y, place.right + x, place.bottom + y};
    step.color = to_pixel(icon.color, opacity_);
  }

  void prepare(const PaintedPath& path) {
    bool is_placed = std::isfinite(path.origin.x) && std::isfinite(path.origin.y);
    if (!path.shape || !is_placed || path.fill.is_transparent()) return;
    Step& step = add_step(Step::Kind::Path);
    if (path.fill.is_gradient) {
      step.gradient = p_.gradients_.size();
      p_.gradients_.emplace_back(path.fill, scaled(path.shape->bounds.moved(path.origin), scale_),
                                 opacity_);
    }
  }

  void prepare(const PaintedGlyphs& painted) {
    Step& step = add_step(Step::Kind::Glyphs);
    step.color = to_pixel(painted.color, opacity_);
    step.opacity = opacity_ * painted.color.a;
    step.first_glyph = p_.glyphs_.size();
    const GlyphRun& run = *painted.run;
    auto ink = painted.color.l > 0.5f ? GlyphMasks::Ink::Light : GlyphMasks::Ink::Dark;
    GlyphMasks::Sheet& sheet = p_.glyph_masks_.sheet(run.face, run.size * scale_, ink);
    for (const GlyphRun::Glyph& glyph : run.glyphs) {
      float x = (painted.baseline.x + glyph.x) * scale_,
            y = (painted.baseline.y + glyph.y) * scale_;
      // Positions snap to quarter pixels: x = 10.3 gives 41, so phase 1 at pixel 10. The bit
      // operations also hold left of zero: -0.5 gives -2, so phase 2 at pixel -1.
      int quarters = PixelRect::clamp(std::round(x * GlyphMasks::phases));
      const GlyphPicture& picture = p_.glyph_masks_.glyph(sheet, glyph.id, quarters & 3);
      if (picture.width > 0)
        p_.glyphs_.push_back({&picture, (quarters >> 2) + picture.left,
                              PixelRect::clamp(std::round(y)) + picture.top});
    }
    // Glyphs without a width were left out, so the count comes from the list and may be zero.
    step.glyph_count = p_.glyphs_.size() - step.first_glyph;
  }

  ScenePainter& p_;
  float scale_;
  std::span<const PixelRect> damage_;
  std::vector<PixelRect> clips_;
  std::vector<int> chains_;  ///< for each mask, the innermost rounded one around it

  // Of the item at hand
  PixelRect area_;
  int chain_ = -1;
  float opacity_ = 1;
  const Primitive* primitive_ = nullptr;
};

void ScenePainter::prepare(const Scene& scene, float scale, std::span<const PixelRect> damage) {
  scene_ = &scene;
  scale_ = scale;
  steps_.clear();
  glyphs_.clear();
  rounded_.clear();
  gradients_.clear();
  // glyphs_ holds pointers to pictures in the glyph cache, so it is emptied before the caches are
  // trimmed.
  boxes_.trim();
  glyph_masks_.trim();
  Preparer preparer(*this, damage);
  for (const SceneItem& item : scene.items) preparer.add(item);
}

}  // namespace framework
