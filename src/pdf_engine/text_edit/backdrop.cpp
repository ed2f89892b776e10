#include "pdf_engine/text_edit/backdrop.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/page_lookup.h"

namespace pdf_editor::text_edit {

using namespace engine;

namespace {

constexpr auto invisible = static_cast<FPDF_TEXT_RENDERMODE>(3);

/// Texts of the page whose middle lies in one of the areas.
void hide_texts(FPDF_PAGE page, const PageTransform& transform, const std::vector<Rect>& areas) {
  for (int i = 0; i < pdfium.FPDFPage_CountObjects(page); ++i) {
    FPDF_PAGEOBJECT object = pdfium.FPDFPage_GetObject(page, i);
    float left = 0, bottom = 0, right = 0, top = 0;
    if (pdfium.FPDFPageObj_GetType(object) != FPDF_PAGEOBJ_TEXT ||
        !pdfium.FPDFPageObj_GetBounds(object, &left, &bottom, &right, &top))
      continue;
    Rect box = to_display(transform, left, bottom, right, top);
    float x = box.x + box.width / 2, y = box.y + box.height / 2;
    if (std::ranges::any_of(areas, [&](const Rect& area) {
          return x >= area.x && x <= area.x + area.width && y >= area.y &&
                 y <= area.y + area.height;
        }))
      pdfium.FPDFTextObj_SetTextRenderMode(object, invisible);
  }
}

}  // namespace

Ticket<PageBitmap> backdrop(const Engine& engine, DocumentId id, BackdropRequest request) {
  return engine.submit<PageBitmap>(
      Priority::Now,
      [id, request = std::move(request)](EngineState& state,
                                         const EngineRequest&) -> Result<PageBitmap, EngineError> {
        EngineDocument* document = TRY(state.document(id));
        FoundPage found = TRY(resolve_page(document->pages, request.page));
        // A page of its own: what is hidden on it stays visible on the one that everybody uses.
        PdfiumPage page(pdfium.FPDF_LoadPage(document->pdf.document.get(),
                                             static_cast<int>(found.entry.engine_page)));
        if (!page) return Err(EngineError::failed("the page could not be read"));
        hide_texts(page.get(), TRY(page_transform(page.get())), request.hidden);

        auto pixels = [&](float length) {
          return static_cast<int>(std::lround(length * request.scale));
        };
        int width = std::clamp(pixels(request.area.width), 1, 8192);
        int height = std::clamp(pixels(request.area.height), 1, 8192);
        PageBitmap picture{std::vector<uint8_t>(size_t{4} * width * height, 0xff),
                           static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
        PdfiumBitmap bitmap(pdfium.FPDFBitmap_CreateEx(width, height, FPDFBitmap_BGRx,
                                                       picture.pixels.data(), 4 * width));
        if (!bitmap) return Err(EngineError::failed("no picture could be made"));
        pdfium.FPDF_RenderPageBitmap(bitmap.get(), page.get(), -pixels(request.area.x),
                                     -pixels(request.area.y), pixels(found.entry.width),
                                     pixels(found.entry.height), 0, FPDF_ANNOT);
        return picture;
      });
}

}  // namespace pdf_editor::text_edit
