#pragma once

#include <span>
#include <vector>

#include "framework/drawing/box_masks.h"
#include "framework/drawing/glyph_masks.h"
#include "framework/drawing/gradient.h"
#include "framework/renderer.h"

class QImage;

namespace framework {

struct DrawnImage;

/// Turns a scene into steps with everything at hand (masks, glyphs, converted images), so that any
/// thread can paint its part of the window from them.
class ScenePainter {
 public:
  /// On the thread that owns fonts and icons. Only what touches `damage` is prepared.
  void prepare(const Scene& scene, float scale, std::span<const PixelRect> damage);
  /// On any thread; `surface.clip` is the part to paint.
  void paint(const Surface& surface) const;
  /// Lets go of the pictures that were painted.
  void finish() { steps_.clear(); }

 private:
  struct GlyphPlace {
    const GlyphPicture* picture;
    int x, y;
  };
  /// A rounded mask whose corners a step touches.
  struct RoundedMask {
    PlacedBox box;
    PixelRect corners[4];
    int parent = -1;
  };
  struct Step {
    enum class Kind : uint8_t { Box, Multiply, Gradient, Glyphs, Icon, Image, Path, Dashes } kind;
    PixelRect area;  ///< cut by the masks
    int rounded = -1;
    Pixel color = 0;
    float opacity = 1;
    PlacedBox box;
    size_t gradient = 0;
    size_t first_glyph = 0, glyph_count = 0;
    std::shared_ptr<const Mask> icon;
    std::shared_ptr<DrawnImage> drawn;
    const QImage* picture = nullptr;
    const Primitive* primitive = nullptr;
  };
  class Preparer;
  class Band;

  float scale_ = 1;
  const Scene* scene_ = nullptr;
  std::vector<Step> steps_;
  std::vector<GlyphPlace> glyphs_;
  std::vector<RoundedMask> rounded_;
  std::vector<Gradient> gradients_;
  BoxMasks boxes_;
  GlyphMasks glyph_masks_;
};

}  // namespace framework
