/*
 * Rasterises glyphs with FreeType and keeps the pictures. A caller gets a sheet for a face, size
 * and ink, then asks for glyphs by id and phase; a new picture is drawn from the glyph's outline
 * or, if the face is not scalable, from its nearest fixed size. A glyph that cannot be drawn
 * leaves an empty picture, which is kept as well, so it is not tried again. References from
 * sheet() and glyph() end when trim() clears the sheets.
 */
#include "framework/drawing/glyph_masks.h"

#include <QImage>
#include <cmath>
#include <cstring>

#include FT_OUTLINE_H
#include FT_BITMAP_H

namespace framework {
namespace {

constexpr size_t most_bytes = 32 << 20;
constexpr float largest_size = 2000;
constexpr double most_pixels = 16e6;  ///< of one glyph

// The first pixel of a one-bit row is the top bit of its byte: x = 10 reads bit 5 of byte 1. Other
// pixel modes than these two leave the mask at zero.
void take_mask(const FT_Bitmap& bitmap, GlyphPicture& picture) {
  picture.mask = Mask(static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows));
  for (int y = 0; y < picture.mask.height; ++y) {
    const uint8_t* row = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
    if (bitmap.pixel_mode == FT_PIXEL_MODE_GRAY)
      std::memcpy(picture.mask.row(y), row, bitmap.width);
    else if (bitmap.pixel_mode == FT_PIXEL_MODE_MONO)
      for (int x = 0; x < picture.mask.width; ++x)
        picture.mask.row(y)[x] = row[x / 8] >> (7 - x % 8) & 1 ? 255 : 0;
  }
  picture.width = picture.mask.width;
  picture.height = picture.mask.height;
}

// Coloured glyphs come in one size and are scaled to the wanted one.
void take_colors(FT_GlyphSlot slot, float scale, float phase, GlyphPicture& picture) {
  const FT_Bitmap& bitmap = slot->bitmap;
  // Only wraps the glyph slot's buffer, which the next FT_Load_Glyph reuses; the pixels are copied
  // out below.
  QImage strike(bitmap.buffer, static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows),
                bitmap.pitch, QImage::Format_ARGB32_Premultiplied);
  int width = std::max(1, static_cast<int>(std::lround(static_cast<float>(bitmap.width) * scale)));
  int height = std::max(1, static_cast<int>(std::lround(static_cast<float>(bitmap.rows) * scale)));
  QImage scaled = strike.scaled(width, height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                      .convertToFormat(QImage::Format_ARGB32_Premultiplied);
  if (scaled.isNull()) return;
  picture.left =
      static_cast<int>(std::lround(static_cast<float>(slot->bitmap_left) * scale + phase));
  picture.top = -static_cast<int>(std::lround(static_cast<float>(slot->bitmap_top) * scale));
  picture.width = scaled.width();
  picture.height = scaled.height();
  for (int y = 0; y < scaled.height(); ++y) {
    auto row = reinterpret_cast<const Pixel*>(scaled.constScanLine(y));
    picture.colors.insert(picture.colors.end(), row, row + scaled.width());
  }
}

// Takes the fixed size nearest to the wanted one and scales it. The face gives sizes in 1/64
// pixels: for 32 pixels from a strike of 128, the scale is 32 * 64 / 8192 = 0.25.
void take_strike(FT_Face face, float size, uint32_t id, float phase, GlyphPicture& picture) {
  if (face->num_fixed_sizes == 0) return;
  int best = 0;
  for (int i = 1; i < face->num_fixed_sizes; ++i)
    if (std::abs(static_cast<float>(face->available_sizes[i].y_ppem) / 64 - size) <
        std::abs(static_cast<float>(face->available_sizes[best].y_ppem) / 64 - size))
      best = i;
  if (FT_Select_Size(face, best) ||
      FT_Load_Glyph(face, id, FT_LOAD_COLOR | FT_LOAD_RENDER | FT_LOAD_NO_HINTING))
    return;
  if (face->glyph->bitmap.pixel_mode == FT_PIXEL_MODE_BGRA)
    take_colors(face->glyph, size * 64 / static_cast<float>(face->available_sizes[best].y_ppem),
                phase, picture);
}

/// Nothing for glyphs that have none, and for those that damaged fonts have in any size.
GlyphMasks::OutlinePtr read_outline(const FontFace& font, float size, uint32_t id) {
  FT_Face face = font.drawing();
  // At 72 dpi a point is a pixel, so the size is in 1/64 pixels.
  if (FT_Set_Char_Size(face, 0, std::lround(size * 64), 72, 72)) return nullptr;
  if (FT_Load_Glyph(face, id, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP)) return nullptr;
  FT_GlyphSlot slot = face->glyph;
  if (slot->format != FT_GLYPH_FORMAT_OUTLINE) return nullptr;
  if (font.synthetic().bold) {
    // At 24 pixels this is 64 units: one pixel wider, and no taller.
    auto strength = std::lround(size * 64 / 24);
    FT_Outline_EmboldenXY(&slot->outline, strength, 0);
  }
  if (font.synthetic().slanted) {
    // In 16.16 fixed point 0x3333 is about 0.2: a point 10 pixels above the baseline moves 2 to
    // the right.
    FT_Matrix slant{0x10000, 0x3333, 0, 0x10000};
    FT_Outline_Transform(&slot->outline, &slant);
  }
  FT_BBox box;
  FT_Outline_Get_CBox(&slot->outline, &box);
  if (static_cast<double>(box.xMax - box.xMin) * static_cast<double>(box.yMax - box.yMin) >
      most_pixels * 64 * 64)
    return nullptr;
  FT_Glyph outline = nullptr;
  // Copies the outline out of the slot, which the next load reuses.
  return GlyphMasks::OutlinePtr(FT_Get_Glyph(slot, &outline) ? nullptr : outline);
}

void rasterise(GlyphMasks::Sheet& sheet, uint32_t id, float phase, GlyphPicture& picture) {
  if (!FT_IS_SCALABLE(sheet.face->drawing()))
    return take_strike(sheet.face->drawing(), sheet.size, id, phase, picture);
  auto [place, is_new] = sheet.outlines.try_emplace(id);
  if (is_new) place->second = read_outline(*sheet.face, sheet.size, id);
  if (!place->second) return;
  FT_Glyph drawn = place->second.get();
  FT_Vector shift{std::lround(phase * 64), 0};
  // Keeps the outline for the other phases: `drawn` then points to a new bitmap glyph, which
  // `owner` frees.
  constexpr FT_Bool replaces = 0;
  if (FT_Glyph_To_Bitmap(&drawn, FT_RENDER_MODE_NORMAL, &shift, replaces)) return;
  const GlyphMasks::OutlinePtr owner(drawn);
  const auto* bitmap = reinterpret_cast<const FT_BitmapGlyphRec*>(drawn);
  take_mask(bitmap->bitmap, picture);
  picture.left = bitmap->left;
  picture.top = -bitmap->top;
}

// Lifts the middle and leaves both ends: 0 and 255 stay, 128 becomes 141.
void thicken(Mask& mask) {
  constexpr float strength = 0.2f;
  for (uint8_t& coverage : mask.coverage) {
    float c = static_cast<float>(coverage) / 255;
    coverage = static_cast<uint8_t>(std::lround((c + strength * c * (1 - c)) * 255));
  }
}

}  // namespace

GlyphMasks::Sheet& GlyphMasks::sheet(const FontFacePtr& face, float size, Ink ink) {
  size = std::clamp(size, 0.f, largest_size);
  auto steps = static_cast<uint64_t>(std::lround(size * 64));
  // The key holds the face from bit 32 up, then the size in 1/64 pixels, then the ink in the
  // lowest bit. The largest size gives 128000 steps, far from reaching the face's bits.
  Sheet& sheet =
      sheets_[static_cast<uint64_t>(face->id()) << 32 | steps << 1 | static_cast<uint64_t>(ink)];
  sheet.face = face;
  sheet.ink = ink;
  sheet.size = static_cast<float>(steps) / 64;
  return sheet;
}

// `phase` must be below `phases`, or the key is that of another glyph: id 10 with phase 3 has 43,
// id 11 starts at 44.
const GlyphPicture& GlyphMasks::glyph(Sheet& sheet, uint32_t id, int phase) {
  std::unique_ptr<GlyphPicture>& slot = sheet.glyphs[id * phases + static_cast<uint32_t>(phase)];
  if (!slot) {
    slot = std::make_unique<GlyphPicture>();
    if (sheet.size > 0) rasterise(sheet, id, static_cast<float>(phase) / phases, *slot);
    if (sheet.ink == Ink::Light) thicken(slot->mask);
    bytes_ += slot->mask.coverage.size() + slot->colors.size() * 4 + 500;
  }
  return *slot;
}

void GlyphMasks::trim() {
  if (bytes_ < most_bytes) return;
  sheets_.clear();
  bytes_ = 0;
}

}  // namespace framework
