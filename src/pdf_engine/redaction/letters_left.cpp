/*
 * Looks at the letters of a page as pdfium reads them, with the box and direction in which each is
 * drawn. `ink_of` turns a character into an `Ink`, or into nothing when it shows nothing.
 * `has_letters_under` asks whether the middle of one of them lies in an area, and `hanging_signs`
 * matches those that stand below their line with the glyphs of a `PageText`. Both load the text of
 * the page themselves.
 */
#include "pdf_engine/redaction/letters_left.h"

#include <algorithm>

#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/redaction/area_map.h"

namespace pdf_editor::redact {

using content::Place;
using engine::pdfium;

namespace {

/// What a letter draws, on the page.
struct Ink {
  // `along` and `up` have length 1 and are at right angles, so products with them are distances on
  // the page.
  Place origin, along, up;
  pdf::Rect box;
  double size;  ///< of the letter

  Place centre() const { return {(box.left + box.right) / 2, (box.bottom + box.top) / 2}; }
  // How far the upright box reaches in a direction of length 1. A box of 10 by 6 gives 10 for (1,
  // 0) and 6 + 4.8 = 10.8 for (0.6, 0.8).
  double extent(Place way) const {
    return std::abs(way.x) * box.width() + std::abs(way.y) * box.height();
  }
  /// Large brackets, roots and arrows stand below their line.
  bool hangs() const { return dot(centre() - origin, up) < -0.2 * size; }

  /// Around the middle, on which `is_covered` in cut_page.cpp counts, without its edges.
  std::array<Place, 4> middle() const {
    // Four points, a quarter of the width to either side. A letter of size 10 at (100, 200) whose
    // box goes from 100 to 108 has them at x 102 and 106 and at y 200.8 and 204.2. Hanging signs
    // are measured from the centre of their box, as their line lies outside the middle.
    const Place middle = origin + along * dot(centre() - origin, along);
    const double wide = extent(along) / 4, high = extent(up) / 4;
    std::array<Place, 4> places;
    for (size_t i = 0; i < 4; ++i)
      places[i] =
          along * (i % 2 ? wide : -wide) + (hangs() ? centre() + up * (i < 2 ? high : -high)
                                                    : middle + up * (size * (i < 2 ? 0.08 : 0.42)));
    return places;
  }
};

std::optional<Ink> ink_of(engine::FPDF_TEXTPAGE text, int index) {
  double left, right, bottom, top;
  Place origin;
  engine::FS_MATRIX matrix;
  const uint32_t code = pdfium.FPDFText_GetUnicode(text, index);
  if (code <= ' ' || engine::is_white_space(code) || pdfium.FPDFText_IsGenerated(text, index) > 0 ||
      !pdfium.FPDFText_GetCharBox(text, index, &left, &right, &bottom, &top) ||
      !pdfium.FPDFText_GetCharOrigin(text, index, &origin.x, &origin.y) ||
      !pdfium.FPDFText_GetMatrix(text, index, &matrix))
    return std::nullopt;
  const Place along{matrix.a, matrix.b};
  // Written with negations so that values that are not numbers are turned away too.
  if (!(along.length() > 0) || !(left < right) || !(bottom < top)) return std::nullopt;
  // Some converters move the pen with letters that draw nothing.
  const auto [thickness, extent] = std::minmax({right - left, top - bottom});
  if (thickness < extent / 100) return std::nullopt;
  Ink ink{origin, along * (1 / along.length()), {}, {left, bottom, right, top}, 0};
  ink.up = {-ink.along.y, ink.along.x};
  // Mirrored fonts of pictures may have their letters below the line.
  if (matrix.a * matrix.d < matrix.b * matrix.c && dot(ink.centre() - origin, ink.up) < 0)
    ink.up = ink.up * -1;
  // The size of the font is scaled by the matrix: size 1 with a height of 12 in the matrix makes
  // 12. Signs that are taller than that count with their real height.
  ink.size = std::max(pdfium.FPDFText_GetFontSize(text, index) * Place{matrix.c, matrix.d}.length(),
                      ink.extent(ink.up));
  return ink;
}

pdf::Rect around(const std::array<Place, 4>& places) {
  pdf::Rect box{places[0].x, places[0].y, places[0].x, places[0].y};
  for (const Place& at : places)
    box = {std::min(box.left, at.x), std::min(box.bottom, at.y), std::max(box.right, at.x),
           std::max(box.top, at.y)};
  return box;
}

}  // namespace

bool has_letters_under(engine::FPDF_PAGE page, const Areas& areas) {
  const engine::PdfiumTextPage text(pdfium.FPDFText_LoadPage(page));
  if (!text) return false;
  const AreaMap map(areas);
  const int count = pdfium.FPDFText_CountChars(text.get());
  for (int i = 0; i < count; ++i) {
    const auto ink = ink_of(text.get(), i);
    if (!ink) continue;
    // All four points must lie in the same area. `near` merely narrows down which areas are tried.
    const auto middle = ink->middle();
    if (std::ranges::any_of(map.near(around(middle)), [&](const Area& area) {
          return std::ranges::all_of(middle, [&](Place at) { return area.holds(at); });
        }))
      return true;
  }
  return false;
}

// The keys are indexes into `text.glyphs`, the values the boxes of the signs.
std::map<size_t, pdf::Rect> hanging_signs(engine::FPDF_PAGE page, const text_edit::PageText& text) {
  std::multimap<double, Ink> signs;  // by x
  const engine::PdfiumTextPage letters(pdfium.FPDFText_LoadPage(page));
  const int count = letters ? pdfium.FPDFText_CountChars(letters.get()) : 0;
  for (int i = 0; i < count; ++i)
    if (const auto ink = ink_of(letters.get(), i); ink && ink->hangs())
      signs.emplace(ink->origin.x, *ink);
  std::map<size_t, pdf::Rect> found;
  constexpr double hair = 0.05;
  for (size_t i = 0; i < text.glyphs.size() && !signs.empty(); ++i) {
    const Place at = text.glyphs[i].origin;
    // Both readings of the page are matched by origin, with a little room for rounding: a glyph at
    // x 72 is compared with signs from 71.95 to just under 72.05, then by y. If several fit, the
    // first one stays.
    for (auto it = signs.lower_bound(at.x - hair); it != signs.end() && it->first < at.x + hair;
         ++it)
      if (std::abs(it->second.origin.y - at.y) < hair) found.emplace(i, it->second.box);
  }
  return found;
}

}  // namespace pdf_editor::redact
