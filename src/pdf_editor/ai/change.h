#pragma once

#include "pdf_editor/ai/checks.h"
#include "pdf_editor/viewer/writer.h"
#include "pdf_engine/engine/document_edit.h"

namespace pdf_editor::ai {

/// Asks the user, if that is needed.
Task<Approval> approve(RunPtr run, ChangeRequest request);
/// "Claude asks: Save page 2 as a new PDF file.", for what opens afterwards.
SharedString asked_by(const ToolRun& run, const SharedString& summary);

using Check = std::function<Task<Checked<void>>()>;
/// Asks the user, then changes the document in one undo step. `done` is the answer. What the user
/// has open on the pages stays open. `check` is asked before the question, and again behind it:
/// much may have happened meanwhile.
Task<ToolReply> change(RunPtr run, DocumentPtr document, ChangeRequest request,
                       engine::DocumentEdit edit, std::string done, Check check = {});

using Writing = viewer::Writer::Writing;
/// Refuses, as busy, while the user writes something that the change would take from him.
Checked<void> check_writing(const ToolRun& run, const DocumentPtr& document,
                            const std::function<bool(const Writing&)>& is_touched);
/// The same for everything on these pages, as a check for `change`.
Check nobody_writes_on(RunPtr run, DocumentPtr document, engine::PageIds pages);
/// The same for the printed text of any page, which is not found again once a page is drawn anew.
Check nobody_edits_pages(RunPtr run, DocumentPtr document);

/// The document with what the user is typing: a copy, if there is such a thing. For files that are
/// made of it.
Task<Checked<DocumentPtr>> with_typing(RunPtr run, DocumentPtr document);

}  // namespace pdf_editor::ai
