#pragma once

#include "framework/window.h"
#include "pdf_editor/document/document.h"

namespace pdf_editor::document {

using DocumentPtr = framework::Entity<Document>;

/// Makes a change that the user asked for: first asks for the owner's password if that is needed,
/// and tells the user what failed. True once the change is made.
///
///   spawn(delete_comment(mark)).detach();
///   ...
///   if (!co_await change(document_, content::DeleteMarks{{mark}}, window())) co_return;
///
/// Use it for everything that changes documents in a window.
///
/// What is still being typed on the pages comes into the document first, as the change may move or
/// remove what is edited. Only those that bring typed text in, or change it while it is open, let
/// that stay.
enum class Typing : uint8_t { Finish, Stay };
Task<bool> change(DocumentPtr document, engine::DocumentEdit edit, framework::WindowHandle window,
                  Typing typing = Typing::Finish);
/// Says why a change was not made.
void tell_failure(SharedString why, framework::WindowHandle window);
void tell_failure(const engine::EngineError& error, framework::WindowHandle window);
/// What was said last, if it is still in sight: taken away for a question that says it instead.
SharedString take_failure();

/// What a change has done. The message leaves as soon as that is undone.
void tell_done(const DocumentPtr& document, SharedString text, framework::WindowHandle window);
Task<bool> undo(DocumentPtr document);
Task<bool> redo(DocumentPtr document);

/// True if the document's owner allows it, or the user knows the owner's password. `asked_by` is
/// for what the user has not started himself.
Task<bool> allow(DocumentPtr document, engine::Right right, framework::WindowHandle window,
                 SharedString asked_by = {});

}  // namespace pdf_editor::document
