#include "pdf_engine/engine/page_edits.h"

#include <algorithm>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/engine/object_edits.h"

namespace pdf_editor::engine {
namespace {

template <class... F>
struct Match : F... {
  using F::operator()...;
};

Result<void, EngineError> apply_one(EngineDocument& document, const PageEdit& edit) {
  if (auto* set = std::get_if<SetOutline>(&edit)) {
    document.outline = set->after;
    return {};
  }
  if (auto* set = std::get_if<SetObjectValues>(&edit)) return set_object_values(document, *set);
  uint32_t engine_page = *page_of(edit);
  FPDF_PAGE page = TRY(document.page(engine_page));
  bool done = true;
  if (auto* set = std::get_if<SetRotation>(&edit)) {
    pdfium.FPDFPage_SetRotation(page, set->after);
    document.note_turned(engine_page);
  } else if (auto* set = std::get_if<SetCropBox>(&edit)) {
    PageBox box = set->after.normalised();
    pdfium.FPDFPage_SetCropBox(page, box.left, box.bottom, box.right, box.top);
    document.note_turned(engine_page);
  } else if (auto* set = std::get_if<SetAnnotationFlags>(&edit)) {
    PdfiumAnnotation annotation(pdfium.FPDFPage_GetAnnot(page, static_cast<int>(set->annotation)));
    done = annotation && pdfium.FPDFAnnot_SetFlags(annotation.get(), static_cast<int>(set->after));
  }
  // PDFium works out a page's size and content once, when it loads the page.
  document.forget_page(engine_page);
  if (!done) return Err(EngineError::failed("the mark could not be shown or hidden"));
  return {};
}

}  // namespace

PageBox PageBox::normalised() const {
  return {std::min(left, right), std::min(bottom, top), std::max(left, right),
          std::max(bottom, top)};
}

PageEdit inverse(const PageEdit& edit) {
  PageEdit back = edit;
  std::visit([](auto& set) { std::swap(set.before, set.after); }, back);
  return back;
}

std::vector<PageEdit> inverse(const std::vector<PageEdit>& edits) {
  std::vector<PageEdit> back;
  back.reserve(edits.size());
  for (auto edit = edits.rbegin(); edit != edits.rend(); ++edit) back.push_back(inverse(*edit));
  return back;
}

std::optional<uint32_t> page_of(const PageEdit& edit) {
  return std::visit(
      [](const auto& set) -> std::optional<uint32_t> {
        if constexpr (requires { set.engine_page; }) return set.engine_page;
        return std::nullopt;
      },
      edit);
}

Result<void, EngineError> apply_page_edits(EngineDocument& document,
                                           const std::vector<PageEdit>& edits) {
  for (size_t i = 0; i < edits.size(); ++i) {
    auto done = apply_one(document, edits[i]);
    if (done) continue;
    while (i-- > 0) (void)apply_one(document, inverse(edits[i]));
    return done;
  }
  return {};
}

}  // namespace pdf_editor::engine
