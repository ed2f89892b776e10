#include <algorithm>
#include <cmath>

#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/page_lookup.h"

namespace pdf_editor::engine::jobs {
namespace {

constexpr uint32_t longest_target = 65536, longest_side = 16384;
constexpr uint64_t most_pixels = 1 << 26;

Result<PixelRect, EngineError> window_of(const RenderRequest& request) {
  uint32_t width = request.target_width, height = request.target_height;
  PixelRect window = request.crop.value_or(PixelRect{0, 0, width, height});
  auto within = [](uint32_t value, uint32_t most) { return value >= 1 && value <= most; };
  bool allowed = within(width, longest_target) && within(height, longest_target) &&
                 within(window.width, longest_side) && within(window.height, longest_side) &&
                 uint64_t{window.x} + window.width <= width &&
                 uint64_t{window.y} + window.height <= height &&
                 uint64_t{window.width} * window.height <= most_pixels;
  if (!allowed) return Err(EngineError(EngineError::Kind::BitmapSizeNotAllowed));
  return window;
}

}  // namespace

Reply<PageBitmap> render_page(EngineState& state, DocumentId id, const RenderRequest& request) {
  PixelRect window = TRY(window_of(request));
  EngineDocument* document = TRY(state.document(id));
  auto found = TRY(resolve_page(document->pages, request.page));
  FPDF_PAGE page = TRY(document->page(found.entry.engine_page));

  // White and opaque from the start. PDFium leaves the fourth byte of this format alone, and draws
  // into it faster than into one with transparency.
  PageBitmap picture{std::vector<uint8_t>(size_t{4} * window.width * window.height, 0xff),
                     window.width, window.height};
  PdfiumBitmap bitmap(pdfium.FPDFBitmap_CreateEx(
      static_cast<int>(window.width), static_cast<int>(window.height), FPDFBitmap_BGRx,
      picture.pixels.data(), static_cast<int>(4 * window.width)));
  if (!bitmap) return Err(EngineError::failed("no picture could be made"));
  const int x = -static_cast<int>(window.x), y = -static_cast<int>(window.y);
  const int width = static_cast<int>(request.target_width);
  const int height = static_cast<int>(request.target_height);
  const int flags = FPDF_ANNOT | (request.print_mode ? FPDF_PRINTING : 0);
  pdfium.FPDF_RenderPageBitmap(bitmap.get(), page, x, y, width, height, 0, flags);
  if (FPDF_FORMHANDLE form = document->form())
    pdfium.FPDF_FFLDraw(form, bitmap.get(), page, x, y, width, height, 0, flags);
  return picture;
}

Reply<PageBitmap> render_first_page(EngineState& state, FileContents contents, uint32_t width) {
  auto opened = TRY(open_as_new(state, std::move(contents), {}));
  const PageEntry& page = opened.pages->front();
  float height = std::clamp(static_cast<float>(width) * page.height / page.width, 8.f,
                            4 * static_cast<float>(width));
  auto picture = render_page(state, opened.document,
                             {.page = 0u,
                              .target_width = width,
                              .target_height = static_cast<uint32_t>(std::lround(height))});
  state.remove(opened.document);
  return picture;
}

}  // namespace pdf_editor::engine::jobs
