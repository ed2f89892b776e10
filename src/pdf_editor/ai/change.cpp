#include "pdf_editor/ai/change.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_editor/document/change.h"
#include "pdf_editor/tool/tool_host.h"

namespace pdf_editor::ai {

Task<Approval> approve(RunPtr run, ChangeRequest request) {
  if (!run->call.approve)
    co_return Err(ToolError{ToolFailure::Denied, "The user did not allow this."});
  co_return co_await run->call.approve(std::move(request));
}

Task<Approval> finish_typing(RunPtr run, DocumentPtr document) {
  const auto host = run->documents->tool_host(document);
  if (!host) co_return Err(ToolError{ToolFailure::NotFound, "That document was closed."});
  if (!co_await host->finish())
    co_return Err(ToolError{ToolFailure::Busy,
                            "The user is editing this document. Ask them to finish, then try "
                            "again."});
  co_return Approval();
}

Task<Approval> show(RunPtr run, DocumentPtr document) {
  if (const auto shown = run->documents->active_document(); shown && shown != document)
    CO_TRY(co_await finish_typing(run, shown));
  run->window.update([&](framework::Window& it) {
    run->documents.update([&](tool::OpenDocuments& all) { all.show_document(document, it); });
  });
  co_return Approval();
}

Task<ToolReply> change(RunPtr run, DocumentPtr document, ChangeRequest request,
                       engine::DocumentEdit edit, std::string done,
                       std::function<Checked<void>()> check) {
  request.document = document->name();
  edit.set_by_assistant();
  CO_TRY(co_await approve(run, std::move(request)));
  CO_TRY(co_await finish_typing(run, document));
  if (!co_await document::allow(document, edit.traits().needs, run->window))
    co_return Err(ToolError{ToolFailure::Restricted,
                            "The owner of this document does not allow this change, and the user "
                            "did not give the owner password."});
  if (check) CO_TRY(check());
  const auto changed =
      co_await document.update([&](document::Document& it) { return it.apply(edit); });
  if (!changed)
    co_return Err(ToolError{ToolFailure::Failed, fmt::format("The document was not changed: {}",
                                                             changed.error().message())});
  co_return ToolOutput{.text = std::move(done)};
}

}  // namespace pdf_editor::ai
