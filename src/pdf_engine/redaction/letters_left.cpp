#include "pdf_engine/redaction/letters_left.h"

#include <algorithm>

#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/redaction/area_map.h"

namespace pdf_editor::redact {

using content::Place;
using engine::pdfium;

namespace {

/// The middle of a letter, on which `is_covered` in cut_page.cpp counts, without its edges.
std::optional<std::array<Place, 4>> middle_of(engine::FPDF_TEXTPAGE text, int index) {
  double left, right, bottom, top;
  Place origin;
  engine::FS_MATRIX matrix;
  const uint32_t code = pdfium.FPDFText_GetUnicode(text, index);
  if (code <= ' ' || engine::is_white_space(code) || pdfium.FPDFText_IsGenerated(text, index) > 0 ||
      !pdfium.FPDFText_GetCharBox(text, index, &left, &right, &bottom, &top) ||
      !pdfium.FPDFText_GetCharOrigin(text, index, &origin.x, &origin.y) ||
      !pdfium.FPDFText_GetMatrix(text, index, &matrix))
    return std::nullopt;
  Place along{matrix.a, matrix.b};
  if (!(along.length() > 0) || !(left < right) || !(bottom < top)) return std::nullopt;
  // Some converters move the pen with letters that draw nothing.
  const auto [thickness, extent] = std::minmax({right - left, top - bottom});
  if (thickness < extent / 100) return std::nullopt;
  along = along * (1 / along.length());
  const Place centre{(left + right) / 2, (bottom + top) / 2};
  Place up{-along.y, along.x};
  // Mirrored fonts of pictures may have their letters below the line.
  if (matrix.a * matrix.d < matrix.b * matrix.c && dot(centre - origin, up) < 0) up = up * -1;
  const double wide = std::abs(along.x) * (right - left) + std::abs(along.y) * (top - bottom);
  const double size =
      std::max(pdfium.FPDFText_GetFontSize(text, index) * Place{matrix.c, matrix.d}.length(),
               std::abs(up.x) * (right - left) + std::abs(up.y) * (top - bottom));
  const Place middle = origin + along * dot(centre - origin, along);
  std::array<Place, 4> places;
  for (size_t i = 0; i < 4; ++i)
    places[i] =
        middle + along * (i % 2 ? wide / 4 : -wide / 4) + up * (size * (i < 2 ? 0.08 : 0.42));
  return places;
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
    const auto middle = middle_of(text.get(), i);
    if (middle && std::ranges::any_of(map.near(around(*middle)), [&](const Area& area) {
          return std::ranges::all_of(*middle, [&](Place at) { return area.holds(at); });
        }))
      return true;
  }
  return false;
}

}  // namespace pdf_editor::redact
