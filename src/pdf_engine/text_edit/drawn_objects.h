#pragma once

#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/walk/matrix.h"

namespace pdf_editor::text_edit {

/// Texts, paths and pictures as PDFium knows them, also those inside forms.
/// `use(object, matrix)`: the matrix takes the object's places to the page.
template <class Use>
void for_each_object(engine::FPDF_PAGEOBJECT object, const content::Matrix& place, int depth,
                     Use& use) {
  using namespace engine;
  constexpr int deepest = 8;
  if (pdfium.FPDFPageObj_GetType(object) != FPDF_PAGEOBJ_FORM) return use(object, place);
  if (depth == deepest) return;
  FS_MATRIX m{1, 0, 0, 1, 0, 0};
  pdfium.FPDFPageObj_GetMatrix(object, &m);
  const content::Matrix inner = content::Matrix{m.a, m.b, m.c, m.d, m.e, m.f}.then(place);
  for (int i = 0; i < pdfium.FPDFFormObj_CountObjects(object); ++i)
    for_each_object(pdfium.FPDFFormObj_GetObject(object, static_cast<unsigned long>(i)), inner,
                    depth + 1, use);
}
template <class Use>
void for_each_object(engine::FPDF_PAGE page, Use use) {
  for (int i = 0; i < engine::pdfium.FPDFPage_CountObjects(page); ++i)
    for_each_object(engine::pdfium.FPDFPage_GetObject(page, i), content::Matrix(), 0, use);
}

/// Where an object stands on the page as it is shown.
inline std::optional<engine::Rect> shown_box(engine::FPDF_PAGEOBJECT object,
                                             const content::Matrix& place,
                                             const engine::PageTransform& transform) {
  float left = 0, bottom = 0, right = 0, top = 0;
  if (!engine::pdfium.FPDFPageObj_GetBounds(object, &left, &bottom, &right, &top))
    return std::nullopt;
  const pdf::Rect box = content::bounds(place, {left, bottom, right, top});
  return engine::to_display(transform, static_cast<float>(box.left), static_cast<float>(box.bottom),
                            static_cast<float>(box.right), static_cast<float>(box.top));
}

}  // namespace pdf_editor::text_edit
