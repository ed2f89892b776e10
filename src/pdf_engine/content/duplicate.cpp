#include <algorithm>

#include "pdf_engine/content/pages.h"
#include "pdf_engine/engine/page_lookup.h"

namespace pdf_editor::content {

using namespace engine;

EditResult apply(EngineState& state, EngineDocument& document, const DuplicatePages& edit) {
  auto positions = TRY(page_positions(document.pages, edit.pages));
  uint32_t first_copy = document.pdf.page_count();
  std::vector<int> originals;
  for (uint32_t position : positions)
    originals.push_back(static_cast<int>((*document.pages)[position].engine_page));
  FPDF_DOCUMENT pdf = document.pdf.document.get();
  if (!pdfium.FPDF_ImportPagesByIndex(pdf, pdf, originals.data(), originals.size(),
                                      static_cast<int>(first_copy)) ||
      document.pdf.page_count() != first_copy + originals.size())
    return Err(EngineError::failed("the pages could not be copied"));

  Edited edited;
  auto next = positions.begin();
  for (uint32_t i = 0; i < document.pages->size(); ++i) {
    edited.pages.push_back((*document.pages)[i]);
    if (next == positions.end() || *next != i) continue;
    uint32_t copy = first_copy + static_cast<uint32_t>(next - positions.begin());
    document.origin_of[copy] = (*document.pages)[i].engine_page;
    edited.pages.push_back(state.new_page(document, copy));
    ++next;
  }
  return edited;
}

}  // namespace pdf_editor::content
