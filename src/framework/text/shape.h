#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "framework/text/font_face.h"
#include "framework/text_system.h"

namespace framework {

class FontCatalog;

/// Glyphs of one face at one size, in the order in which they stand on the line.
class GlyphRun {
 public:
  struct Glyph {
    uint32_t id = 0;
    uint32_t index = 0;  ///< the first byte of its cluster
    float x = 0, y = 0;  ///< from the run's start on the baseline, y downwards
    bool operator==(const Glyph& other) const {
      return id == other.id && x == other.x && y == other.y;
    }
  };
  FontFacePtr face;
  float size = 0;
  std::vector<Glyph> glyphs;
  Bounds ink;  ///< where it leaves marks, from the run's start on the baseline

  void measure_ink();
  /// The same marks; which text they come from does not count.
  bool looks_like(const GlyphRun& other) const {
    return face == other.face && size == other.size && glyphs == other.glyphs;
  }
};
using GlyphRunPtr = std::shared_ptr<const GlyphRun>;

/// A font as callers name it, with the face that serves it.
struct ResolvedFont {
  Font font;
  FontFacePtr face;  ///< none only where there are no fonts at all
  std::vector<hb_feature_t> features;

  float ascent(float size) const { return face ? face->ascent() * size * font.scale : 0; }
  float descent(float size) const { return face ? face->descent() * size * font.scale : 0; }
};

struct FontSpan {
  size_t length = 0;  ///< in bytes
  const ResolvedFont* font = nullptr;
};

/// What a text looks like apart from its colours.
struct Shape {
  struct Piece {
    GlyphRunPtr run;
    float x = 0;
  };
  struct Range {
    size_t start = 0, end = 0;
  };
  std::vector<ShapedGlyph> glyphs;  ///< one for each character that users see, in text order
  std::vector<Range> right_to_left;
  std::vector<Piece> pieces;
  float width = 0, ascent = 0, descent = 0;
  float underline_offset = 0, strikethrough_offset = 0;

  bool is_right_to_left(size_t index) const;
};

/// `fonts` cover the text. `tab_width` is positive. `leftwards`: how the paragraph runs that it is
/// a row of; none: its own first letter tells.
Shape shape_text(std::string_view text, float size, std::span<const FontSpan> fonts,
                 float tab_width, FontCatalog& catalog, std::optional<bool> leftwards = {});

/// Where a tab that begins at `x` ends.
double next_tab_stop(double x, double tab_width);

}  // namespace framework
