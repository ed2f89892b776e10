#include "framework/scene.h"

#include <algorithm>
#include <cmath>

#include "framework/qt/shapes.h"
#include "framework/text/shape.h"

namespace framework {
namespace {

struct PaintedArea {
  Bounds operator()(const Quad& quad) const { return quad.bounds; }
  Bounds operator()(const MultiplyQuad& quad) const { return quad.bounds; }
  Bounds operator()(const PaintedImage& image) const { return image.bounds; }
  Bounds operator()(const Shadow& shadow) const {
    // Three standard deviations; the blur is two of them.
    return shadow.bounds.moved(shadow.offset)
        .expand(shadow.spread + std::max(0.f, shadow.blur) * 1.5f);
  }
  Bounds operator()(const PaintedIcon& icon) const {
    if (icon.rotation == 0) return icon.bounds;
    float reach = std::hypot(icon.bounds.size.width, icon.bounds.size.height) / 2;
    return Bounds{icon.bounds.center(), {}}.expand(reach);
  }
  Bounds operator()(const PaintedPath& path) const {
    return path.shape ? path.shape->bounds.moved(path.origin) : Bounds();
  }
  Bounds operator()(const PaintedGlyphs& glyphs) const {
    return glyphs.run ? glyphs.run->ink.moved(glyphs.baseline).expand(1) : Bounds();
  }
};

}  // namespace

Bounds painted_area(const Primitive& primitive) {
  return std::visit(PaintedArea(), primitive);
}

}  // namespace framework
