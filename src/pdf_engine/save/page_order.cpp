/*
 * Cuts a loaded document down to the chosen pages, moves these into order and saves the result as
 * bytes.
 */
#include "pdf_engine/save/page_order.h"

#include <algorithm>
#include <numeric>

namespace pdf_editor::save {

using namespace engine;

bool is_file_order(const std::vector<uint32_t>& order, uint32_t pages) {
  if (order.size() != pages) return false;
  for (uint32_t i = 0; i < pages; ++i)
    if (order[i] != i) return false;
  return true;
}

Result<std::string, EngineError> apply_page_order(const LoadedPdf& pdf,
                                                  const std::vector<uint32_t>& order) {
  FPDF_DOCUMENT document = pdf.document.get();
  std::vector<bool> kept(pdf.page_count());
  for (uint32_t page : order) {
    // A number out of range or used twice fails before any page is touched.
    if (page >= kept.size() || kept[page])
      return Err(EngineError::failed("the page order does not match the document"));
    kept[page] = true;
  }
  std::vector<uint32_t> new_number(kept.size());
  // Counts the kept pages before each one. If page 1 of four goes, the numbers are 0, 1, 1, 2, and
  // the order 3, 0, 2 becomes 2, 0, 1.
  std::exclusive_scan(kept.begin(), kept.end(), new_number.begin(), 0u);
  // From the back, so that a deletion does not shift pages still to be looked at.
  for (uint32_t page = kept.size(); page-- > 0;)
    if (!kept[page]) pdfium.FPDFPage_Delete(document, static_cast<int>(page));

  std::vector<int> moves;
  for (uint32_t page : order) moves.push_back(static_cast<int>(new_number[page]));
  bool in_place = std::ranges::is_sorted(moves);
  if (!in_place && !pdfium.FPDF_MovePages(document, moves.data(), moves.size(), 0))
    return Err(EngineError::failed("the pages could not be put in order"));
  return pdf.save();
}

}  // namespace pdf_editor::save
