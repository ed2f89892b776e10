#include "pdf_engine/engine/saving/document_copy.h"

#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/saving/compose.h"

namespace pdf_editor::save {

using namespace engine;

Result<DocumentCopy, EngineError> DocumentCopy::take(const Engine& engine, DocumentId id,
                                                     std::optional<Right> needs) {
  const auto find = [=](EngineState& state, const EngineRequest&) {
    return jobs::savable(state, id, needs);
  };
  SavableDocument document = TRY(engine.submit<SavableDocument>(Priority::Now, find).wait());
  document.keeps_signatures = false;
  const auto written = TRY(compose_file(document));
  // A large file that is as it was is not copied.
  const auto pieces = written.bytes.pieces();
  const pdf::SourceBytes& as_it_was = document.content.bytes;
  pdf::SourceBytes file = pieces.size() == 1 && pieces.front().data() == as_it_was.view().data() &&
                                  pieces.front().size() == as_it_was.size()
                              ? as_it_was
                              : pdf::SourceBytes::own(written.bytes.to_string());
  return DocumentCopy{std::move(document), std::move(file)};
}

}  // namespace pdf_editor::save
