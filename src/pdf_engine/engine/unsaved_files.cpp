/*
 * Answers, for files on disk, whether open documents hold changes or redactions that those files
 * lack. Both functions submit a request with Priority::Now and read the documents through
 * EngineState inside it, not on the caller's side. has_unsaved_redaction decides for one document,
 * from its undo list and its revisions.
 */
#include "pdf_engine/engine/unsaved_files.h"

#include <algorithm>

#include "pdf_engine/engine/engine_state.h"

namespace pdf_editor::engine {
namespace {

bool has_unsaved_redaction(const EngineDocument& document) {
  // A save ends the undo of the redactions that it has written. Steps that the full list has
  // dropped since then may have been some.
  return std::ranges::any_of(
             document.undo,
             [](const HistoryStep& it) { return it.traits.kind == EditKind::Redact; }) ||
         (document.was_redacted &&
          document.oldest_undo_revision > document.saved_revision.value_or(0));
}

}  // namespace

Ticket<Unsaved> unsaved_in(const Engine& engine, std::vector<std::filesystem::path> files) {
  return engine.submit<Unsaved>(
      Priority::Now,
      [files = std::move(files)](EngineState& state,
                                 const EngineRequest&) -> Result<Unsaved, EngineError> {
        Unsaved unsaved;
        // A file without a stamp is skipped. Several documents may belong to one file: changes in
        // any of them count, while not_redacted keeps the first path found.
        for (const std::filesystem::path& path : files) {
          const auto file = FileStamp::of(path);
          if (!file) continue;
          for (const EngineDocument* document : state.documents_of(*file)) {
            unsaved.has_changes |= document->is_modified();
            if (!unsaved.not_redacted && has_unsaved_redaction(*document))
              unsaved.not_redacted = path;
          }
        }
        return unsaved;
      });
}

Ticket<bool> is_redaction_unsaved(const Engine& engine, DocumentId id) {
  return engine.submit<bool>(
      Priority::Now, [id](EngineState& state, const EngineRequest&) -> Result<bool, EngineError> {
        return has_unsaved_redaction(*TRY(state.document(id)));
      });
}

}  // namespace pdf_editor::engine
