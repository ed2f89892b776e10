#include "pdf_engine/text_edit/page_work.h"

#include "pdf_engine/text_edit/write.h"

namespace pdf_editor::text_edit {

using namespace engine;

Result<PageWork, EngineError> PageWork::begin(EngineDocument& document, PageKey key) {
  FoundPage place = TRY(resolve_page(document.pages, key));
  auto file = TRY(ObjectEdits::begin(document));
  return PageWork{place, std::make_unique<EditablePage>(std::move(file), place.entry.engine_page)};
}

Result<Edited, EngineError> PageWork::write(EngineDocument& document, const PageChange& change) {
  TRY(write_change(page->file(), page->model(), change, page->letters()));
  Edited edited{*document.pages};
  TRY(std::move(page->file()).commit(document));
  return edited;
}

}  // namespace pdf_editor::text_edit
