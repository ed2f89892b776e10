#include "pdf_editor/protect/protect.h"

#include "foundation/log.h"
#include "framework/app.h"
#include "pdf_editor/document/messages.h"
#include "pdf_editor/document/new_file.h"
#include "pdf_editor/previews/stored_pictures.h"
#include "pdf_editor/protect/protect_sheet.h"
#include "ui/notice.h"
#include "ui_component/dialog/dialog.h"

namespace pdf_editor::protect {

using namespace framework;
using Button = PromptOptions::Button;
using document::Document;
using tool::DocumentPtr;
using ui::Notice;
using Kind = engine::EngineError::Kind;

namespace {

Task<bool> ask_to_remove(SharedString name, WindowHandle window) {
  PromptOptions question{.level = PromptOptions::Level::Warning,
                         .message = tr("protect.remove_question", {{"name", name}}).str(),
                         .detail = tr("protect.remove_detail").str(),
                         .buttons = {{Button::Kind::Default, tr("protect.remove").str()},
                                     {Button::Kind::Cancel, tr("common.cancel").str()}}};
  co_return co_await ui_component::dialog::ask(std::move(question), window) == 0u;
}

SharedString failure(const engine::EngineError& error, const SharedString& name) {
  if (error == Kind::ReadOnly) return tr("save.read_only");
  if (error == Kind::ChangedOutside) return tr("protect.changed_outside", {{"name", name}});
  return document::with_reason(tr("protect.failed"), error);
}

Task<void> change_protection(DocumentPtr document, WindowHandle window) {
  auto sheet = ui::open_sheet<ProtectSheet>(
      window, ProtectSheet::Document{.is_protected = document->state().encrypted,
                                     .is_restricted = !document->state().access.unrestricted,
                                     .is_signed = document->is_signed(),
                                     .access_of_others = document->state().access_of_others});
  while (co_await sheet.answered()) {
    if (!sheet.update([](ProtectSheet& it) { return it.check(); })) {
      sheet.refuse({});
      continue;
    }
    engine::ProtectionChange change{.protection = sheet->protection(),
                                    .current_password = sheet->current_password()};
    const bool removes = !change.protection;
    if (removes && !co_await ask_to_remove(document->name(), window)) {
      sheet.refuse({});
      continue;
    }
    if (!document->path()) {
      change.target =
          co_await document::ask_for_new_file(window, document->folder(), document->name().str());
      if (!change.target) {
        sheet.refuse({});
        continue;
      }
      if (!co_await document->engine().check_targets({*change.target},
                                                     engine::ExistingFiles::Replace)) {
        sheet.refuse(tr("save.open_elsewhere", {{"name", change.target->filename().string()}}));
        continue;
      }
    }

    auto done =
        co_await document.update([&](Document& it) { return it.protect(std::move(change)); });
    if (done) {
      if (const auto file = document->path())
        app().background([file = *file] { previews::forget_old_picture(file); }).detach();
      Notice::show(document::with_prepared(
          document.read(), {.text = tr(removes ? "protect.removed"_text : "protect.done"_text,
                                       {{"name", document->name()}}),
                            .tone = Notice::Tone::Done,
                            .window = window}));
      break;
    }
    log_warn("pdf_editor::protect", "changing the password failed: {}", done.error().message());
    const bool is_wrong = done.error() == Kind::WrongPassword;
    if (is_wrong) sheet.update([](ProtectSheet& it) { it.refuse_current_password(); });
    sheet.refuse(is_wrong ? SharedString() : failure(done.error(), document->name()));
  }
}

}  // namespace

const tool::ToolType protect{
    .title = "tool.protect"_text,
    .description = "tool.protect_about"_text,
    .search_words = "words.protect"_text,
    .icon = "icons/lock-keyhole.svg",
    .needs = std::nullopt,  // the sheet asks for the password itself
    .keeps_typing = true,
    .group = tool::ToolGroup::Protect,
    .run = [](const tool::ToolContext& context) {
      app().spawn(change_protection(context.document, WindowHandle(context.window.id()))).detach();
    }};

}  // namespace pdf_editor::protect
