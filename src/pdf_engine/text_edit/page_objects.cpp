#include "pdf_engine/text_edit/page_objects.h"

#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/text_edit/drawn_objects.h"

namespace pdf_editor::text_edit {

using namespace engine;

Ticket<PageObjects> page_objects(const Engine& engine, DocumentId id, PageKey key) {
  return engine.submit<PageObjects>(
      Priority::Later,
      [id, key](EngineState& state, const EngineRequest&) -> Result<PageObjects, EngineError> {
        EngineDocument* document = TRY(state.document(id));
        FoundPage found = TRY(resolve_page(document->pages, key));
        FPDF_PAGE page = TRY(document->page(found.entry.engine_page));
        const PageTransform transform = TRY(page_transform(page));
        constexpr size_t most = 20000;
        PageObjects objects;
        for_each_object(page, [&](FPDF_PAGEOBJECT object, const content::Matrix& place) {
          const int type = pdfium.FPDFPageObj_GetType(object);
          constexpr int segments_of_box = 5;
          objects.has_shapes |=
              type == FPDF_PAGEOBJ_PATH && pdfium.FPDFPath_CountSegments(object) > segments_of_box;
          auto& list = type == FPDF_PAGEOBJ_TEXT ? objects.texts : objects.pictures;
          if ((type != FPDF_PAGEOBJ_TEXT && type != FPDF_PAGEOBJ_IMAGE) || list.size() == most)
            return;
          if (auto box = shown_box(object, place, transform)) list.push_back(*box);
        });
        return objects;
      });
}

}  // namespace pdf_editor::text_edit
