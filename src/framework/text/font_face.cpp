/*
 * Loads a font once as a FreeType face and once as a HarfBuzz font, and hands out one shared,
 * const object that owns both. The two ways in make the FreeType face first; create then builds
 * the rest, takes the line metrics as fractions of the em and notes whether printable ASCII is
 * covered. Glyph bounds are read on first request and kept in the object.
 */
#include "framework/text/font_face.h"

#include <hb-ot.h>

#include FT_TRUETYPE_TABLES_H

namespace framework {
namespace {

FT_Library library() {
  static FT_Library instance = [] {
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    return made;
  }();
  return instance;
}

uint32_t next_id() {
  static uint32_t last = 0;
  return ++last;
}

}  // namespace

FontFacePtr FontFace::open(const std::string& path, int index, SyntheticStyle style) {
  FT_Face drawing = nullptr;
  if (FT_New_Face(library(), path.c_str(), index, &drawing)) return nullptr;
  return create(hb_blob_create_from_file_or_fail(path.c_str()), drawing, index, style, nullptr);
}

FontFacePtr FontFace::from_memory(std::shared_ptr<const std::vector<uint8_t>> file, int index,
                                  SyntheticStyle style) {
  FT_Face drawing = nullptr;
  if (FT_New_Memory_Face(library(), file->data(), static_cast<FT_Long>(file->size()), index,
                         &drawing))
    return nullptr;
  hb_blob_t* blob = hb_blob_create(reinterpret_cast<const char*>(file->data()),
                                   static_cast<unsigned>(file->size()), HB_MEMORY_MODE_READONLY,
                                   nullptr, nullptr);
  return create(blob, drawing, index, style, std::move(file));
}

// Owns blob and drawing from here on. The drawing is stored before the first early return, so the
// destructor frees it on failure too. The owner keeps the bytes of a font in memory alive, as
// neither library copies them.
FontFacePtr FontFace::create(hb_blob_t* blob, FT_Face drawing, int index, SyntheticStyle style,
                             std::shared_ptr<const void> owner) {
  std::shared_ptr<FontFace> face(new FontFace());
  face->drawing_ = drawing;
  face->owner_ = std::move(owner);
  face->style_ = style;
  face->id_ = next_id();
  if (!blob) return nullptr;
  // The low 16 bits pick the face, the high ones a named instance counted from 1, where HarfBuzz
  // counts from 0: index 0x20001 is face 1 with HarfBuzz instance 1.
  hb_face_t* shape = hb_face_create(blob, static_cast<unsigned>(index & 0xffff));
  hb_blob_destroy(blob);
  face->shaping_ = hb_font_create(shape);
  bool usable = hb_face_get_glyph_count(shape) > 0 && drawing->num_glyphs > 0;
  unsigned units = hb_face_get_upem(shape);
  hb_face_destroy(shape);
  if (!usable || units == 0) return nullptr;
  face->units_per_em_ = units;
  // With this scale HarfBuzz answers in font units, which the divisions by the em below and in
  // shaping rely on.
  hb_font_set_scale(face->shaping_, static_cast<int>(units), static_cast<int>(units));
  if (index >> 16)
    hb_font_set_var_named_instance(face->shaping_, static_cast<unsigned>(index >> 16) - 1);
  if (style.slanted) hb_font_set_synthetic_slant(face->shaping_, 0.2f);

  auto em = static_cast<float>(units);
  hb_font_extents_t extents{};
  hb_font_get_h_extents(face->shaping_, &extents);
  face->ascent_ = static_cast<float>(extents.ascender) / em;
  face->descent_ = static_cast<float>(-extents.descender) / em;
  if (!(face->ascent_ > 0 && face->ascent_ < 4)) face->ascent_ = 0.8f;
  if (!(face->descent_ >= 0 && face->descent_ < 4)) face->descent_ = 0.2f;
  auto metric = [&](hb_ot_metrics_tag_t tag, float otherwise) {
    hb_position_t value = 0;
    if (!hb_ot_metrics_get_position(face->shaping_, tag, &value) || value == 0) return otherwise;
    return static_cast<float>(value) / em;
  };
  // HarfBuzz counts upwards, this field downwards; a metric that is missing or 0 becomes 0.12 em
  // below the baseline.
  face->underline_offset_ = -metric(HB_OT_METRICS_TAG_UNDERLINE_OFFSET, -0.12f);
  face->strikethrough_offset_ = metric(HB_OT_METRICS_TAG_STRIKEOUT_OFFSET, 0.3f);
  for (char32_t c = ' '; c < 127; ++c) face->has_ascii_ &= face->glyph(c) != 0;
  return face;
}

FontFace::~FontFace() {
  if (shaping_) hb_font_destroy(shaping_);
  if (drawing_) FT_Done_Face(drawing_);
}

uint32_t FontFace::glyph(char32_t character) const {
  hb_codepoint_t found = 0;
  return hb_font_get_nominal_glyph(shaping_, character, &found) ? found : 0;
}

const Bounds& FontFace::ink(uint32_t glyph) const {
  // An unordered_map does not move its elements as it grows, so references handed out earlier stay
  // valid.
  auto [place, is_new] = ink_.try_emplace(glyph);
  if (is_new) {
    hb_glyph_extents_t extents{};
    if (hb_font_get_glyph_extents(shaping_, glyph, &extents)) {
      auto value = [](hb_position_t v) { return static_cast<float>(v); };
      // Flips y: a bearing of 700 and a height of -900 become a top of -700 and a height of 900.
      place->second = {{value(extents.x_bearing), -value(extents.y_bearing)},
                       {value(extents.width), -value(extents.height)}};
    }
    if (style_.bold && !place->second.is_empty())
      place->second = place->second.expand(static_cast<float>(units_per_em_) / 24);
  }
  return place->second;
}

}  // namespace framework
