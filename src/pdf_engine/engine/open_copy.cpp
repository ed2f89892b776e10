#include "pdf_engine/engine/open_copy.h"

#include "pdf_engine/engine/engine_state.h"

namespace pdf_editor::engine {

/// A second document of the same bytes: what is drawn and known of the open one stays.
Result<std::unique_ptr<EngineDocument>, EngineError> copy_with(
    EngineState& state, const EngineDocument& document, const std::vector<TypedEdit>& edits) {
  auto copy =
      std::make_unique<EngineDocument>(TRY(LoadedPdf::load(document.bytes, document.password)));
  copy->password = document.password;
  copy->file = document.file;
  TRY(copy->restore(document));
  const auto apply = [&](const DocumentEdit& edit) -> Result<bool, EngineError> {
    if (!document.require(edit.traits().needs)) return false;
    const DocumentContent before = *copy;
    auto edited = edit.apply(state, *copy);
    if (edited)
      copy->pages = std::make_shared<const std::vector<PageEntry>>(std::move(edited->pages));
    else
      TRY(copy->restore(before));
    return edited.has_value();
  };
  for (const auto& [edit, otherwise] : edits)
    if (!TRY(apply(edit)) && otherwise) TRY(apply(*otherwise));
  return copy;
}

Ticket<DocumentSnapshot> open_copy(const Engine& engine, DocumentId id,
                                   std::vector<TypedEdit> typed) {
  using Reply = Result<DocumentSnapshot, EngineError>;
  return engine.submit<DocumentSnapshot>(
      Priority::Now, [=](EngineState& state, const EngineRequest&) -> Reply {
        const EngineDocument& document = *TRY(state.document(id));
        auto copy = TRY(copy_with(state, document, typed));
        copy->security_revision = document.security_revision;
        copy->permissions = document.permissions;
        copy->protection = document.protection;
        const DocumentContent content = *copy;
        const DocumentId added = TRY(state.add(std::move(copy)));
        static_cast<DocumentContent&>(*TRY(state.document(added))) = content;
        DocumentSnapshot snapshot = state.snapshot(added);
        snapshot.unheard = std::make_shared<Unheard>([=] { engine.close_document(added); });
        return snapshot;
      });
}

}  // namespace pdf_editor::engine
