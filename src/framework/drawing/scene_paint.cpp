/*
 * Paints prepared steps into the clip of a surface. ScenePainter::paint lays down the background
 * and then hands the steps, in order, to one Band. For each step the Band narrows the clip, saves
 * the pixels under rounded mask corners, paints, and blends the saved pixels back where the mask
 * does not cover. Boxes, glyphs and icons are blended straight into the pixels, while scaled
 * images, paths and dashes go through a QPainter on the same memory. The ScenePainter is only read
 * here; what changes lives in the Band.
 */
#include <QPainter>
#include <QPen>
#include <cmath>
#include <optional>

#include "framework/drawing/scene_painter.h"
#include "framework/qt/drawn_image.h"
#include "framework/qt/shapes.h"

namespace framework {
namespace {

QColor to_color(Hsla color, float opacity) {
  Rgba c = to_rgba(color);
  return QColor::fromRgbF(c.r, c.g, c.b, std::clamp(c.a * opacity, 0.f, 1.f));
}

QColor to_color(Pixel premultiplied) {
  return QColor::fromRgba(qUnpremultiply(premultiplied));
}

}  // namespace

/// Paints the steps into one part of the window, one after the other.
class ScenePainter::Band {
 public:
  Band(const ScenePainter& painter, const Surface& surface) : p_(painter), surface_(surface) {}

  void paint(const Step& step) {
    // The cut starts from whole_clip_ each time, because surface_.clip still holds the smaller
    // area of the step before.
    surface_.clip = whole_clip_.intersect(step.area);
    if (surface_.clip.is_empty()) return;
    if (step.rounded >= 0) keep_corners(step.rounded);
    switch (step.kind) {
      case Step::Kind::Box:
        blend_box(surface_, step.box, step.color);
        break;
      case Step::Kind::Multiply:
        multiply_box(surface_, step.box, step.color);
        break;
      case Step::Kind::Gradient:
        p_.gradients_[step.gradient].blend(surface_, step.box);
        break;
      case Step::Kind::Glyphs:
        paint_glyphs(step);
        break;
      case Step::Kind::Icon:
        blend_mask(surface_, *step.icon, step.box.area.left, step.box.area.top, step.color);
        break;
      case Step::Kind::Image:
        paint_image(step);
        break;
      case Step::Kind::Path:
        paint_path(step);
        break;
      case Step::Kind::Dashes:
        paint_dashes(step);
        break;
    }
    if (!kept_.empty()) cut_corners();
  }

 private:
  /// Pixels under the corner of a rounded mask, as they were before the step.
  struct Kept {
    const RoundedMask* mask;
    PixelRect area;
    std::vector<Pixel> pixels;
  };

  // Walks from the innermost mask outwards until there is no parent. Every copy is taken before
  // the step paints, so nested masks multiply where their corners overlap: two coverages of 128
  // leave about a quarter of the new colour.
  void keep_corners(int rounded) {
    for (int i = rounded; i >= 0; i = p_.rounded_[static_cast<size_t>(i)].parent) {
      const RoundedMask& mask = p_.rounded_[static_cast<size_t>(i)];
      for (const PixelRect& corner : mask.corners) {
        PixelRect area = corner.intersect(surface_.clip);
        if (area.is_empty()) continue;
        Kept kept{&mask, area, {}};
        for (int y = area.top; y < area.bottom; ++y)
          kept.pixels.insert(kept.pixels.end(), surface_.row(y) + area.left,
                             surface_.row(y) + area.right);
        kept_.push_back(std::move(kept));
      }
    }
  }

  // What the mask does not cover gets its old colour back.
  void cut_corners() {
    for (const Kept& kept : kept_) {
      const Pixel* before = kept.pixels.data();
      for (int y = kept.area.top; y < kept.area.bottom; ++y)
        for (int x = kept.area.left; x < kept.area.right; ++x, ++before) {
          uint32_t coverage = kept.mask->box.coverage(x, y);
          Pixel& pixel = surface_.row(y)[x];
          if (coverage < 255)
            pixel = scale_pixel(pixel, coverage) + scale_pixel(*before, 255 - coverage);
        }
    }
    kept_.clear();
  }

  // A picture without colours is a mask to be filled with the step's colour. One with colours
  // keeps them, and only the step's opacity applies, which already contains the alpha of the text
  // colour.
  void paint_glyphs(const Step& step) {
    for (size_t i = 0; i < step.glyph_count; ++i) {
      const GlyphPlace& glyph = p_.glyphs_[step.first_glyph + i];
      if (glyph.picture->colors.empty())
        blend_mask(surface_, glyph.picture->mask, glyph.x, glyph.y, step.color);
      else
        paint_pixels(
            glyph.picture->colors.data(), glyph.picture->width,
            {glyph.x, glyph.y, glyph.x + glyph.picture->width, glyph.y + glyph.picture->height},
            step.opacity);
    }
  }

  // `pixels` belongs to the top left of `place`, and `stride` counts pixels, not bytes. With
  // place.left 10 and area.left 14, each row is read from its fifth pixel.
  void paint_pixels(const Pixel* pixels, ptrdiff_t stride, const PixelRect& place, float opacity) {
    PixelRect area = surface_.clip.intersect(place);
    auto factor = static_cast<uint32_t>(std::lround(std::clamp(opacity, 0.f, 1.f) * 255));
    for (int y = area.top; y < area.bottom && !area.is_empty(); ++y)
      blend_pixels(surface_.row(y) + area.left,
                   pixels + (y - place.top) * stride + (area.left - place.left), area.width(),
                   factor);
  }

  void paint_image(const Step& step) {
    const auto& image = std::get<PaintedImage>(*step.primitive);
    const QImage& picture = *step.picture;
    const PixelRect& place = step.box.area;
    bool is_opaque = picture.format() == QImage::Format_RGB32;
    auto source = [&](int y) {
      return reinterpret_cast<const Pixel*>(picture.constScanLine(y - place.top)) +
             (surface_.clip.left - place.left);
    };
    if (picture.width() != place.width() || picture.height() != place.height()) {
      QPainter& painter = qt();
      painter.setOpacity(step.opacity);
      painter.setRenderHint(QPainter::SmoothPixmapTransform);
      if (image.multiply) painter.setCompositionMode(QPainter::CompositionMode_Multiply);
      painter.drawImage(QRect(place.left, place.top, place.width(), place.height()), picture);
      // The painter lives on for later steps, so the mode and the opacity go back to their
      // defaults; paint_path and paint_dashes rely on that.
      painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
      painter.setOpacity(1);
    } else if (image.multiply) {
      auto opacity = static_cast<uint32_t>(std::lround(step.opacity * 255));
      for (int y = surface_.clip.top; y < surface_.clip.bottom; ++y) {
        const Pixel* from = source(y);
        Pixel* to = surface_.row(y) + surface_.clip.left;
        for (int x = 0; x < surface_.clip.width(); ++x)
          to[x] = multiply_pixel(to[x],
                                 scale_pixel(is_opaque ? from[x] | 0xff000000 : from[x], opacity));
      }
    } else if (is_opaque && step.opacity >= 1) {
      for (int y = surface_.clip.top; y < surface_.clip.bottom; ++y) {
        const Pixel* from = source(y);
        Pixel* to = surface_.row(y) + surface_.clip.left;
        for (int x = 0; x < surface_.clip.width(); ++x) to[x] = from[x] | 0xff000000;
      }
    } else {
      paint_pixels(reinterpret_cast<const Pixel*>(picture.constBits()), picture.bytesPerLine() / 4,
                   place, step.opacity);
    }
  }

  void paint_path(const Step& step) {
    const auto& path = std::get<PaintedPath>(*step.primitive);
    QPainter& painter = qt();
    QTransform transform;
    // QTransform applies the last call first: a point moves by the origin and is then scaled. With
    // scale 2 and origin 10, x = 3 lands at 26.
    transform.scale(p_.scale_, p_.scale_);
    transform.translate(path.origin.x, path.origin.y);
    QBrush brush(to_color(path.fill.color, step.opacity));
    if (path.fill.is_gradient) {
      const Gradient& gradient = p_.gradients_[step.gradient];
      // The gradient was prepared from bounds already in pixels. That is why the path is mapped
      // and the painter keeps no transform, which would scale the gradient a second time.
      QLinearGradient line(gradient.start.x, gradient.start.y, gradient.end.x, gradient.end.y);
      line.setColorAt(0, to_color(path.fill.stops[0].color, step.opacity));
      line.setColorAt(1, to_color(path.fill.stops[1].color, step.opacity));
      brush = line;
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(transform.map(path.shape->path), brush);
  }

  void paint_dashes(const Step& step) {
    const auto& quad = std::get<Quad>(*step.primitive);
    float scale = p_.scale_;
    const Edges<float>& w = quad.border_widths;
    QRectF box(quad.bounds.left() * scale, quad.bounds.top() * scale,
               quad.bounds.size.width * scale, quad.bounds.size.height * scale);
    QPainter& painter = qt();
    painter.setRenderHint(QPainter::Antialiasing);
    // Qt measures dashes in pen widths. A width of 1 at scale 2 gives a pen of 2 pixels and dashes
    // of 3 widths, so 6 pixels. A width of 4 at scale 1 would give 0.75 and is raised to 2 widths,
    // so 8 pixels.
    auto pen = [&](float width) {
      float pixels = std::max(1.f, std::round(width * scale));
      QPen pen(to_color(step.color), pixels, Qt::CustomDashLine, Qt::FlatCap);
      double dash = std::max(2., 3. * scale / pixels);
      pen.setDashPattern({dash, dash});
      return pen;
    };
    // Equal widths allow one closed path with round corners. Otherwise each side is a straight
    // line of its own and the radii are not used.
    if (w == Edges<float>::all(w.top)) {
      QPen line = pen(w.top);
      // A stroke lies half on each side of its path, so the path moves inwards by half the pen and
      // the radii shrink alike: a pen of 2 and a radius of 8 at scale 1 give radius 7.
      double half = line.widthF() / 2;
      QRectF middle = box.adjusted(half, half, -half, -half);
      auto less = [&](float radius) {
        return std::max(0.f, radius * scale - static_cast<float>(half));
      };
      const Corners<float>& r = quad.radii;
      Bounds bounds{{static_cast<float>(middle.x()), static_cast<float>(middle.y())},
                    {static_cast<float>(middle.width()), static_cast<float>(middle.height())}};
      QPainterPath path =
          rounded_path(bounds, fit_radii({less(r.top_left), less(r.top_right), less(r.bottom_right),
                                          less(r.bottom_left)},
                                         bounds.size));
      painter.strokePath(path, line);
      return;
    }
    auto side = [&](float width, QPointF from, QPointF to, QPointF inwards) {
      if (!(width > 0)) return;
      painter.setPen(pen(width));
      QPointF shift = inwards * (painter.pen().widthF() / 2);
      painter.drawLine(from + shift, to + shift);
    };
    side(w.top, box.topLeft(), box.topRight(), {0, 1});
    side(w.right, box.topRight(), box.bottomRight(), {-1, 0});
    side(w.bottom, box.bottomLeft(), box.bottomRight(), {0, -1});
    side(w.left, box.topLeft(), box.bottomLeft(), {1, 0});
  }

  /// Qt's painter for the rarer things, made when the first of them comes.
  QPainter& qt() {
    if (!painter_) {
      // The image wraps the surface's memory without a copy, so QPainter and the pixel loops work
      // on the same pixels.
      image_ = QImage(surface_.bytes, surface_.width, surface_.height, surface_.stride,
                      QImage::Format_ARGB32_Premultiplied);
      painter_.emplace(&image_);
    }
    const PixelRect& clip = surface_.clip;
    painter_->setClipRect(QRect(clip.left, clip.top, clip.width(), clip.height()));
    return *painter_;
  }

  const ScenePainter& p_;
  Surface surface_;
  // Taken from surface_, so it must be declared after it: members are initialised in the order of
  // declaration.
  const PixelRect whole_clip_ = surface_.clip;
  std::vector<Kept> kept_;
  QImage image_;
  // Declared after image_ so that it is destroyed first; a QPainter must end before its device
  // goes.
  std::optional<QPainter> painter_;
};

// Needs a prepare() before it. The steps point into the scene given there, so that scene must
// still exist.
void ScenePainter::paint(const Surface& surface) const {
  if (scene_->background.is_gradient) {
    Bounds window{{}, {static_cast<float>(surface.width), static_cast<float>(surface.height)}};
    Gradient gradient(scene_->background, window, 1);
    BoxMasks boxes;
    // Blending mixes with what is there, so the old frame is wiped first; otherwise it would show
    // through a translucent gradient.
    for (int y = surface.clip.top; y < surface.clip.bottom; ++y)
      fill_row(surface.row(y) + surface.clip.left, surface.clip.width(), 0);
    gradient.blend(surface, boxes.fill(window, {}));
  } else {
    Pixel color = to_pixel(scene_->background.color, 1);
    for (int y = surface.clip.top; y < surface.clip.bottom; ++y)
      fill_row(surface.row(y) + surface.clip.left, surface.clip.width(), color);
  }
  Band band(*this, surface);
  for (const Step& step : steps_) band.paint(step);
}

}  // namespace framework
