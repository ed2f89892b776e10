/*
 * Opens the input as a document and tries three edits on each of up to 20 paragraphs on up to 3
 * pages. Every text that a successful change touches is passed to rewrite, and the result is
 * dropped.
 */
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/text_edit/text_change.h"

using namespace pdf_editor;
using namespace pdf_editor::text_edit;

/// Changes the first texts of the first pages in several ways.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  auto reader =
      pdf::Reader::open(pdf::SourceBytes::borrow({reinterpret_cast<const char*>(data), size}));
  if (!reader) return 0;
  const auto pages = pdf::page_entries(*reader);
  if (!pages) return 0;
  content::walk::Walk walk(*reader);
  constexpr size_t most_pages = 3, most_texts = 20;
  for (size_t i = 0; i < std::min(pages->size(), most_pages); ++i) {
    const PageModel model = PageModel::read(walk, *pages, i);
    // The edits of a page share letters, so the list of font names below is made to fit its fonts
    // anew each time.
    LetterCase letters(*reader, model.page);
    for (size_t text = 0; text < std::min(model.paragraphs.size(), most_texts); ++text) {
      // With a length of 10 the first edit replaces 0 to 3 and the second removes 5 to 10; an
      // empty paragraph makes both ranges 0 to 0.
      const size_t length = ParagraphText::read(model.lines(), model.paragraphs[text]).text.size();
      for (const TextEdit& edit :
           {TextEdit{.paragraph = text, .changes = {{0, std::min<size_t>(length, 3), U"longer ő"}}},
            TextEdit{.paragraph = text, .changes = {{length / 2, length, U""}}},
            TextEdit{.paragraph = text, .style = {.bold = true, .scale = 1.5}, .width = 80}})
        if (auto change = change_text(model, letters, edit))
          for (const auto& [shown, entry] : change->shown)
            (void)rewrite(model.page, model.page.shown[shown], entry,
                          std::vector<std::string>(letters.fonts().size(), "F"));
    }
  }
  return 0;
}
