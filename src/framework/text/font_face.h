#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb.h>

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "framework/geometry.h"

namespace framework {

/// What a family lacks and is made up for.
struct SyntheticStyle {
  bool bold = false;
  bool slanted = false;
  bool operator==(const SyntheticStyle&) const = default;
};

/// One face of a font file: measured by HarfBuzz in font units, drawn by FreeType. It belongs to
/// the UI thread.
class FontFace {
 public:
  /// None if the file is missing or damaged. `index` counts as fontconfig does: named instances of
  /// variable fonts stand in the upper 16 bits.
  static std::shared_ptr<const FontFace> open(const std::string& path, int index,
                                              SyntheticStyle style);
  static std::shared_ptr<const FontFace> from_memory(std::shared_ptr<const std::vector<uint8_t>>,
                                                     int index, SyntheticStyle style);
  ~FontFace();
  FontFace(const FontFace&) = delete;

  uint32_t id() const { return id_; }
  hb_font_t* shaping() const { return shaping_; }
  FT_Face drawing() const { return drawing_; }
  SyntheticStyle synthetic() const { return style_; }

  double units_per_em() const { return units_per_em_; }
  // In parts of the font size; descent is positive.
  float ascent() const { return ascent_; }
  float descent() const { return descent_; }
  float underline_offset() const { return underline_offset_; }          ///< below the baseline
  float strikethrough_offset() const { return strikethrough_offset_; }  ///< above the baseline

  uint32_t glyph(char32_t character) const;      ///< 0 if there is none
  bool has_ascii() const { return has_ascii_; }  ///< every printable character of it
  /// Where the glyph leaves marks, in font units around its origin, y downwards.
  const Bounds& ink(uint32_t glyph) const;

 private:
  FontFace() = default;
  static std::shared_ptr<const FontFace> create(hb_blob_t* blob, FT_Face drawing, int index,
                                                SyntheticStyle style,
                                                std::shared_ptr<const void> owner);
  uint32_t id_ = 0;
  std::shared_ptr<const void> owner_;
  hb_font_t* shaping_ = nullptr;
  FT_Face drawing_ = nullptr;
  SyntheticStyle style_;
  double units_per_em_ = 1000;
  float ascent_ = 0, descent_ = 0, underline_offset_ = 0, strikethrough_offset_ = 0;
  bool has_ascii_ = true;
  mutable std::unordered_map<uint32_t, Bounds> ink_;
};
using FontFacePtr = std::shared_ptr<const FontFace>;

}  // namespace framework
