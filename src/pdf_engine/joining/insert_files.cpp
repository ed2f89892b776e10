#include "pdf_engine/joining/insert_files.h"

#include "pdf_engine/content/pages.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/joining/append_files.h"

namespace pdf_editor::joining {

using namespace engine;

EditResult InsertFiles::apply(EngineState& state, EngineDocument& document) const {
  const uint32_t place = TRY(place_of(document.pages, to));
  auto objects = TRY(ObjectEdits::begin(document));
  std::vector<uint32_t> engine_pages;
  for (const pdf::Reference page :
       TRY(append_files(objects->update(), objects->page_root(), *files)))
    engine_pages.push_back(objects->add_page(page));
  TRY(std::move(*objects).commit(document));

  std::vector<PageEntry> inserted;
  for (const uint32_t page : engine_pages) inserted.push_back(state.new_page(document, page));
  Edited edited{*document.pages};
  edited.pages.insert(edited.pages.begin() + place, inserted.begin(), inserted.end());
  return content::with_right_numbers(state, document, std::move(edited));
}

}  // namespace pdf_editor::joining
