#pragma once

#include <memory>
#include <unordered_map>

#include "framework/drawing/pixels.h"
#include "framework/text/shape.h"

#include FT_GLYPH_H

namespace framework {

/// One rasterised glyph: a mask, or coloured pixels for emoji.
struct GlyphPicture {
  int left = 0, top = 0;  ///< from the pixel that holds the glyph's origin
  Mask mask;
  int width = 0, height = 0;
  std::vector<Pixel> colors;  ///< empty for masks
};

/// Rasterised glyphs by face, size and quarter of a pixel.
class GlyphMasks {
 public:
  static constexpr int phases = 4;

  /// Light text looks thinner on dark ground than dark text on light ground does.
  enum class Ink { Dark, Light };
  struct FreeOutline {
    void operator()(FT_Glyph outline) const { FT_Done_Glyph(outline); }
  };
  using OutlinePtr = std::unique_ptr<FT_GlyphRec, FreeOutline>;
  struct Sheet {
    FontFacePtr face;
    float size = 0;
    Ink ink = Ink::Dark;
    std::unordered_map<uint32_t, std::unique_ptr<GlyphPicture>> glyphs;
    std::unordered_map<uint32_t, OutlinePtr> outlines;  ///< read once for all quarters of a pixel
  };
  /// `size` in device pixels.
  Sheet& sheet(const FontFacePtr& face, float size, Ink ink);
  const GlyphPicture& glyph(Sheet& sheet, uint32_t id, int phase);
  /// Between frames: forgets all when much has come together.
  void trim();

 private:
  std::unordered_map<uint64_t, Sheet> sheets_;
  size_t bytes_ = 0;
};

}  // namespace framework
