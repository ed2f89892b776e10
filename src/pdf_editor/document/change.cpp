#include "pdf_editor/document/change.h"

#include "foundation/log.h"
#include "foundation/texts.h"
#include "framework/global.h"
#include "pdf_editor/document/messages.h"
#include "pdf_editor/document/password_sheet.h"
#include "ui/notice.h"

namespace pdf_editor::document {

using framework::WindowHandle;
using Kind = engine::EngineError::Kind;
using ui::Notice;

namespace {

struct ToldFailure {
  SharedString text;
};

Task<bool> report(Task<Document::Reply> change, WindowHandle window = {}) {
  auto reply = co_await std::move(change);
  if (!reply) tell_failure(reply.error(), window);
  co_return reply.has_value();
}

SharedString why_locked(engine::Right right) {
  if (right == engine::Right::Copy) return tr("password.unlock_copying");
  if (right == engine::Right::Print) return tr("password.unlock_printing");
  return tr("password.unlock_detail");
}

}  // namespace

void tell_failure(const engine::EngineError& error, WindowHandle window) {
  log_warn("pdf_editor::document", "a change failed: {}", error.message());
  tell_failure(change_failure(error), window);
}

void tell_failure(SharedString why, WindowHandle window) {
  if (why.empty()) return;
  framework::set_global(ToldFailure{why});
  Notice::show({.text = std::move(why), .tone = Notice::Tone::Failure, .window = window});
}

SharedString take_failure() {
  const auto* told = framework::find_global<ToldFailure>();
  const Notice* shown = Notice::current();
  if (!told || !shown || shown->text != told->text) return {};
  SharedString why = told->text;
  Notice::dismiss();
  return why;
}

Task<bool> allow(DocumentPtr document, engine::Right right, WindowHandle window,
                 SharedString asked_by) {
  if (document->allows(right)) co_return true;
  PasswordSheet::Question question{.title = tr("password.unlock", {{"name", document->name()}}),
                                   .detail = with_asker(asked_by, why_locked(right)),
                                   .button = tr("password.unlock_button")};
  auto sheet = ui::open_sheet<PasswordSheet>(window, std::move(question));
  while (co_await sheet.answered()) {
    std::string password = sheet->password();
    auto unlocked = co_await document.update([&](Document& it) { return it.unlock(password); });
    if (!unlocked && unlocked.error() == Kind::WrongPassword) {
      sheet.refuse(tr("password.wrong"));
      continue;
    }
    if (!unlocked)
      tell_failure(unlocked.error(), window);
    else if (document->allows(engine::Right::Change))
      Notice::show({.text = tr("password.unlocked", {{"name", document->name()}}),
                    .tone = Notice::Tone::Done,
                    .window = window});
    break;
  }
  co_return document->allows(right);
}

Task<bool> change(DocumentPtr document, engine::DocumentEdit edit, WindowHandle window,
                  Typing typing) {
  if (!co_await allow(document, edit.traits().needs, window)) co_return false;
  if (typing == Typing::Finish && !co_await document->finish_typing()) co_return false;
  co_return co_await report(document.update([&](Document& it) { return it.apply(edit); }), window);
}

namespace {

struct ToldDone {
  SharedString text;
  engine::DocumentId document = 0;
};

}  // namespace

void tell_done(const DocumentPtr& document, SharedString text, WindowHandle window) {
  framework::set_global(ToldDone{text, document->engine_id()});
  Notice::show({.text = std::move(text), .tone = Notice::Tone::Done, .window = window});
}

Task<bool> undo(DocumentPtr document) {
  // That is the newest step.
  if (!co_await document->finish_typing() || !document->state().undo) co_return false;
  if (!co_await report(document.update([](Document& it) { return it.undo(); }))) co_return false;
  const auto* told = framework::find_global<ToldDone>();
  const Notice* shown = Notice::current();
  if (told && shown && told->document == document->engine_id() && shown->text == told->text)
    Notice::dismiss();
  co_return true;
}

Task<bool> redo(DocumentPtr document) {
  if (!co_await document->finish_typing() || !document->state().redo) co_return false;
  co_return co_await report(document.update([](Document& it) { return it.redo(); }));
}

}  // namespace pdf_editor::document
