#include <algorithm>

#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::engine::jobs {

Reply<PageText> page_text(EngineState& state, DocumentId id, const PageSelector& selector) {
  EngineDocument* document = TRY(state.document(id));
  auto found = TRY(resolve_page(document->pages, selector));
  FPDF_PAGE page = TRY(document->page(found.entry.engine_page));
  PageText text{.position = found.position, .page = found.entry.key};
  text.transform = TRY(page_transform(page));
  PdfiumTextPage characters = TRY(load_text(page));

  int count = std::max(0, pdfium.FPDFText_CountChars(characters.get()));
  text.chars.resize(count);
  for (int i = 0; i < count; ++i) {
    CharBox& character = text.chars[i];
    uint32_t code = pdfium.FPDFText_GetUnicode(characters.get(), i);
    if (is_scalar(code)) character.codepoint = code;
    if (pdfium.FPDFText_IsGenerated(characters.get(), i) == 1) continue;
    FS_RECTF loose;
    double left, right, bottom, top;
    if (pdfium.FPDFText_GetLooseCharBox(characters.get(), i, &loose))
      character.box = to_display(text.transform, loose.left, loose.bottom, loose.right, loose.top);
    else if (pdfium.FPDFText_GetCharBox(characters.get(), i, &left, &right, &bottom, &top))
      character.box =
          to_display(text.transform, static_cast<float>(left), static_cast<float>(bottom),
                     static_cast<float>(right), static_cast<float>(top));
  }
  return text;
}

Reply<std::string> plain_text(EngineState& state, DocumentId id, const PageSelector& selector) {
  EngineDocument* document = TRY(state.document(id));
  auto found = TRY(resolve_page(document->pages, selector));
  FPDF_PAGE page = TRY(document->page(found.entry.engine_page));
  return all_text(TRY(load_text(page)).get());
}

Reply<std::vector<SearchHit>> find_text(EngineState& state, const EngineRequest& request,
                                        DocumentId id, const SearchQuery& query) {
  EngineDocument* document = TRY(state.document(id));
  std::vector<SearchHit> hits;
  if (is_blank(query.text)) return hits;
  std::u16string wanted = to_utf16(query.text);
  unsigned long flags =
      (query.match_case ? FPDF_MATCHCASE : 0) | (query.whole_word ? FPDF_MATCHWHOLEWORD : 0);
  PageTable pages = document->pages;
  uint32_t end = std::min(query.end, static_cast<uint32_t>(pages->size()));
  for (uint32_t position = query.first; position < end; ++position) {
    if (request.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    const PageEntry& entry = (*pages)[position];
    auto page = document->page(entry.engine_page);
    if (!page) continue;  // a damaged page must not hide what stands on the others
    PageTransform transform = TRY(page_transform(*page));
    PdfiumTextPage text(pdfium.FPDFText_LoadPage(*page));
    if (!text) continue;
    PdfiumSearch search(pdfium.FPDFText_FindStart(
        text.get(), reinterpret_cast<FPDF_WIDESTRING>(wanted.c_str()), flags, 0));
    if (!search) continue;
    while (pdfium.FPDFText_FindNext(search.get())) {
      SearchHit hit{.page = entry.key, .position = position};
      int rects =
          pdfium.FPDFText_CountRects(text.get(), pdfium.FPDFText_GetSchResultIndex(search.get()),
                                     pdfium.FPDFText_GetSchCount(search.get()));
      for (int i = 0; i < rects; ++i) {
        double left, top, right, bottom;
        if (!pdfium.FPDFText_GetRect(text.get(), i, &left, &top, &right, &bottom)) continue;
        Rect box = to_display(transform, static_cast<float>(left), static_cast<float>(bottom),
                              static_cast<float>(right), static_cast<float>(top));
        if (box.width > 0 && box.height > 0) hit.rects.push_back(box);
      }
      if (!hit.rects.empty()) hits.push_back(std::move(hit));
    }
  }
  return hits;
}

Reply<std::vector<PageKey>> pages_without_text(EngineState& state, const EngineRequest& request,
                                               DocumentId id) {
  EngineDocument* document = TRY(state.document(id));
  constexpr int few = 20;
  std::vector<PageKey> pages;
  for (const PageEntry& entry : *document->pages) {
    if (request.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    PdfiumTextPage text = TRY(load_text(TRY(document->page(entry.engine_page))));
    int count = std::max(0, pdfium.FPDFText_CountChars(text.get())), visible = 0;
    for (int i = 0; i < count && visible <= few; ++i)
      if (!is_white_space(pdfium.FPDFText_GetUnicode(text.get(), i))) ++visible;
    if (visible <= few) pages.push_back(entry.key);
  }
  return pages;
}

Reply<std::vector<PagePair>> compare_text(EngineState& state, const EngineRequest& request,
                                          DocumentId id, const std::filesystem::path& path,
                                          std::optional<std::string> password) {
  using Lines = std::vector<std::string>;
  auto lines_of = [](FPDF_PAGE page) -> Result<Lines, EngineError> {
    return text_lines(all_text(TRY(load_text(page)).get()));
  };
  auto contents = TRY(FileContents::read(path, password.value_or("")));
  auto other = TRY(LoadedPdf::load(std::move(contents.bytes), password));
  std::vector<Lines> left, right;
  for (uint32_t i = 0; i < other.page_count(); ++i) {
    if (request.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    PdfiumPage page(pdfium.FPDF_LoadPage(other.document.get(), static_cast<int>(i)));
    if (!page) return Err(EngineError::failed("the page could not be read"));
    right.push_back(TRY(lines_of(page.get())));
  }
  EngineDocument* document = TRY(state.document(id));
  for (const PageEntry& entry : *document->pages) {
    if (request.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    left.push_back(TRY(lines_of(TRY(document->page(entry.engine_page)))));
  }
  return compare_pages(left, right);
}

}  // namespace pdf_editor::engine::jobs
