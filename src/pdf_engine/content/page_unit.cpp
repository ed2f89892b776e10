#include "pdf_engine/content/page_unit.h"

#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/page_lookup.h"

namespace pdf_editor::content {

using namespace engine;

Ticket<float> page_unit(const Engine& engine, DocumentId id, PageKey page) {
  return engine.submit<float>(
      Priority::Now, [=](EngineState& state, const EngineRequest&) -> Result<float, EngineError> {
        const EngineDocument* document = TRY(state.document(id));
        const uint32_t place = TRY(resolve_page(document->pages, page)).entry.engine_page;
        const auto objects = TRY(document->objects());
        const auto entries =
            objects->reader.resolve_dictionary(pdf::Object(objects->pages.pages[place].page));
        const auto unit =
            entries ? objects->reader.resolve(*entries, "UserUnit").number() : std::nullopt;
        return static_cast<float>(unit && *unit > 0 ? *unit : 1);
      });
}

}  // namespace pdf_editor::content
