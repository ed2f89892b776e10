/*
 * Carries out an assistant's change to an open document without disturbing what the user is doing
 * in it. `change` is the path for such edits: it checks for unfinished work, asks the user,
 * obtains the right to change the document, checks once more and applies the edit. The
 * `nobody_...` functions make checks to hand to it, both built on `check_writing`. `with_typing`
 * serves tools that make files and need the text still being typed.
 */
#include "pdf_editor/ai/change.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/texts.h"
#include "pdf_editor/document/change.h"
#include "pdf_editor/redact/redact_tool.h"
#include "pdf_editor/tool/tab_names.h"
#include "pdf_editor/tool/tool_host.h"
#include "pdf_engine/engine/open_copy.h"

namespace pdf_editor::ai {

namespace {

// `doing` completes the sentence: "writing there" gives "The user is writing there right now."
ToolError busy(const char* doing) {
  return {ToolFailure::Busy,
          fmt::format("The user is {} right now. Ask them to finish, then try again.", doing)};
}

ToolError closed() {
  return {ToolFailure::NotFound, "That document was closed."};
}

/// Marks on changed pages might lie over something else, so the tool that has them lets go of them.
Checked<void> check_tool(const ToolRun& run, const DocumentPtr& document) {
  // Without a tool host the document is taken as closed, here and in the functions below. This can
  // happen between two checks, while the user is being asked.
  const auto host = run.documents->tool_host(document);
  if (!host) return Err(closed());
  // The tool's type is compared by address, and first: `tool()` is followed only when the redact
  // tool is the one in use.
  if (host->type() == &redact::redact && host->tool()->can_apply())
    return Err(busy("marking what is to be blacked out"));
  return {};
}

}  // namespace

// A run that has no way to ask counts as refused, so a change never goes through for want of
// somebody to ask.
Task<Approval> approve(RunPtr run, ChangeRequest request) {
  if (!run->call.approve)
    co_return Err(ToolError{ToolFailure::Denied, "The user did not allow this."});
  co_return co_await run->call.approve(std::move(request));
}

SharedString asked_by(const ToolRun& run, const SharedString& summary) {
  return tr("ai.asks", {{"client", run.call.client}, {"what", summary}});
}

Checked<void> check_writing(const ToolRun& run, const DocumentPtr& document,
                            const std::function<bool(const Writing&)>& is_touched) {
  const auto host = run.documents->tool_host(document);
  if (!host) return Err(closed());
  std::vector<tool::LayerPtr> layers = host->layers();
  // The tool in use is looked at along with the layers, as it may be the one that holds the
  // writing. It can be null when no tool is chosen.
  if (host->tool()) layers.push_back(host->tool());
  for (const tool::LayerPtr& layer : layers) {
    // Layers that are not a Writer, and Writers with nothing being written, both end up as nullopt
    // and are passed over.
    const auto* writer = dynamic_cast<const viewer::Writer*>(&layer.read());
    const auto writing = writer ? writer->writing() : std::nullopt;
    if (writing && is_touched(*writing)) return Err(busy("writing there"));
  }
  return {};
}

// The outer lambda copies run, document and pages, because `change` calls it long after this
// function has returned, and twice. The inner one may refer to them, as `check_writing` is done
// with it before it returns.
Check nobody_writes_on(RunPtr run, DocumentPtr document, engine::PageIds pages) {
  return [=] {
    return Task<Checked<void>>::ready(check_writing(*run, document, [&](const Writing& it) {
      return std::ranges::find(pages, it.page_id) != pages.end();
    }));
  };
}

Check nobody_edits_pages(RunPtr run, DocumentPtr document) {
  return [=] {
    return Task<Checked<void>>::ready(
        check_writing(*run, document, [](const Writing& it) { return it.is_page_text; }));
  };
}

// With nothing typed, the very same document comes back and not a copy, so callers must not treat
// the result as theirs to alter. Otherwise the typed edits go into a copy, which becomes a new
// document with the old name and suggested folder.
Task<Checked<DocumentPtr>> with_typing(RunPtr run, DocumentPtr document) {
  const auto host = run->documents->tool_host(document);
  if (!host) co_return Err(closed());
  std::vector<engine::TypedEdit> edits;
  for (auto& typed : host->typed()) edits.push_back({std::move(typed.edit.edit)});
  if (edits.empty()) co_return document;
  const engine::Engine engine = document->engine();
  auto copy = co_await engine::open_copy(engine, document->engine_id(), std::move(edits));
  if (!copy)
    co_return Err(ToolError{ToolFailure::Failed, fmt::format("The document could not be read: {}",
                                                             copy.error().message())});
  auto made =
      framework::make_entity<document::Document>(engine, std::move(*copy), document->name());
  made.update([&](document::Document& it) { it.suggest_folder(document->folder()); });
  co_return made;
}

// The first round of checks spares the user a question about a change that would be refused
// anyway. `request.document` is filled in here, so whatever a caller put there is replaced.
Task<ToolReply> change(RunPtr run, DocumentPtr document, ChangeRequest request,
                       engine::DocumentEdit edit, std::string done, Check check) {
  CO_TRY(check_tool(*run, document));
  if (check) CO_TRY(co_await check());
  request.document = tool::tab_name(run->documents.read(), document);
  // Must be made before `request` is moved into `approve`; it is needed again for the password
  // question.
  const SharedString why = asked_by(*run, request.summary);
  edit.set_by_assistant();
  CO_TRY(co_await approve(run, std::move(request)));
  // Approval by the user is not enough: the document itself may forbid this kind of edit. That is
  // asked second, so nobody is bothered for a password for something they do not want.
  if (!co_await document::allow(document, edit.traits().needs, run->window, why))
    co_return Err(ToolError{ToolFailure::Restricted,
                            "The owner of this document does not allow this change, and the user "
                            "did not give the owner password."});
  // Both questions suspend this coroutine, and the user may have closed the document, marked text
  // or begun to write since. The last checks therefore stand directly before the edit.
  CO_TRY(check_tool(*run, document));
  if (check) CO_TRY(co_await check());
  // The lambda may refer to `edit`, which lives in the coroutine until the update has finished.
  const auto changed =
      co_await document.update([&](document::Document& it) { return it.apply(edit); });
  if (!changed)
    co_return Err(ToolError{ToolFailure::Failed, fmt::format("The document was not changed: {}",
                                                             changed.error().message())});
  co_return ToolOutput{.text = std::move(done)};
}

}  // namespace pdf_editor::ai
