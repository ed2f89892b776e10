#pragma once

#include "pdf_editor/ai/checks.h"
#include "pdf_engine/engine/document_edit.h"

namespace pdf_editor::ai {

/// Asks the user, if that is needed.
Task<Approval> approve(RunPtr run, ChangeRequest request);

/// Asks the user, then changes the document in one undo step. `done` is the answer. `check` has the
/// last word: much may have happened while the user was asked.
Task<ToolReply> change(RunPtr run, DocumentPtr document, ChangeRequest request,
                       engine::DocumentEdit edit, std::string done,
                       std::function<Checked<void>()> check = {});

/// Brings in what the user is typing on the document's pages.
Task<Approval> finish_typing(RunPtr run, DocumentPtr document);
/// Brings its tab to the front.
Task<Approval> show(RunPtr run, DocumentPtr document);

}  // namespace pdf_editor::ai
