#pragma once

#include "pdf_engine/engine/engine_document.h"

// From what a request names to a page that PDFium has loaded.

namespace pdf_editor::engine {

/// In the page's own space.
struct PageBox {
  float left = 0, bottom = 0, right = 0, top = 0;
  bool operator==(const PageBox&) const = default;
};

struct FoundPage {
  uint32_t position;
  PageEntry entry;
};
/// `NoSuchPage` for a place past the end, `PageChanged` for a key that is gone or old.
Result<FoundPage, EngineError> resolve_page(const PageTable& pages, const PageSelector& selector);

/// Places in the page table, in page order, each once. An unknown id is `PageChanged`, an empty
/// selection `NotApplicable`.
Result<std::vector<uint32_t>, EngineError> page_positions(const PageTable& pages,
                                                          const std::vector<uint64_t>& ids);

/// How many pages of the table stand before the place.
Result<uint32_t, EngineError> place_of(const PageTable& pages, const InsertPosition& to);

/// Between the page's own space and the page as it is shown, in points from its top left corner.
Result<PageTransform, EngineError> page_transform(FPDF_PAGE page);
Rect to_display(const PageTransform& transform, float left, float bottom, float right, float top);

}  // namespace pdf_editor::engine
