#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/hidden_layers.h"

// The last resort for files whose pages only PDFium finds: it copies them into a new document.

namespace pdf_editor::engine {
namespace {

using Kind = EngineError::Kind;

/// What the document has beside its pages.
std::vector<LostPart> parts_beside_pages(FPDF_DOCUMENT pdf, const pdf::Dictionary* catalog) {
  std::vector<LostPart> parts;
  const auto note = [&](LostPart part, bool is_there) {
    if (is_there) parts.push_back(part);
  };
  const auto has = [&](const char* key) { return catalog && catalog->get(key); };
  constexpr unsigned long empty = 2;  // the final zero
  note(LostPart::FormFields, pdfium.FPDF_GetFormType(pdf) != 0);
  note(LostPart::Bookmarks, pdfium.FPDFBookmark_GetFirstChild(pdf, nullptr) != nullptr);
  note(LostPart::TitleAndAuthor, pdfium.FPDF_GetMetaText(pdf, "Title", nullptr, 0) > empty ||
                                     pdfium.FPDF_GetMetaText(pdf, "Author", nullptr, 0) > empty);
  note(LostPart::PageLabels, has("PageLabels"));
  note(LostPart::AttachedFiles, pdfium.FPDFDoc_GetAttachmentCount(pdf) > 0);
  note(LostPart::AccessibilityTags, has("StructTreeRoot"));
  note(LostPart::OpeningPage, has("OpenAction"));
  note(LostPart::OtherData, has("OCProperties") || has("Metadata") || has("OutputIntents"));
  return parts;
}

}  // namespace

Result<void, EngineError> EngineDocument::rebuild() {
  const LoadedPdf old = TRY(LoadedPdf::load(bytes, password));
  if (is_protected()) return Err(EngineError(Kind::SaveAsLosesPassword));
  auto reader = pdf::Reader::open(bytes);
  auto catalog = reader ? reader->catalog() : Err(reader.error());
  const pdf::Dictionary* entries = catalog ? catalog->dictionary() : nullptr;
  if (entries && !pdf::HiddenLayers(*reader).empty())
    return Err(EngineError(Kind::SaveAsShowsHiddenLayers));

  const LoadedPdf copy{{}, PdfiumDocument(pdfium.FPDF_CreateNewDocument())};
  if (!copy.document) return Err(EngineError::failed("no new document could be made"));
  for (uint32_t page = 0; page < old.page_count(); ++page) {
    const int number = static_cast<int>(page);
    pdfium.FPDF_ImportPagesByIndex(copy.document.get(), old.document.get(), &number, 1, number);
    // One that is not there is counted all the same: those behind it keep their places.
    if (copy.page_count() > page) continue;
    const PageSize size = page_size(old.document.get(), page);
    PdfiumPage(pdfium.FPDFPage_New(copy.document.get(), number, size.width, size.height));
  }
  TRY(take_over(pdf::SourceBytes::own(TRY(copy.save())), old.page_count()));
  lost_parts = parts_beside_pages(old.document.get(), entries);
  file_size = 0;
  return {};
}

}  // namespace pdf_editor::engine
