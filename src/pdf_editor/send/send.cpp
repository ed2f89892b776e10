/*
 * Sends the open document by e-mail. A saved file that nobody else has changed goes to the e-mail
 * program directly; if its contents on the disk have changed, a fresh copy goes instead. For an
 * unsaved document the user chooses between saving it first and sending a copy. All ways end in
 * hand_over(), which offers help by hand when no message could be started.
 */
#include "pdf_editor/send/send.h"

#include <algorithm>

#include "foundation/log.h"
#include "framework/app.h"
#include "pdf_editor/tool/tool_host.h"
#include "platform/mail.h"
#include "platform/temporary_folders.h"
#include "shell/identity.h"
#include "ui/notice.h"
#include "ui_component/dialog/dialog.h"

namespace pdf_editor::send {

using namespace framework;
using platform::MailOutcome;
using tool::DocumentPtr;
using ui::Notice;
using ui_component::dialog::ask;
using Button = PromptOptions::Button;
using Level = PromptOptions::Level;
namespace fs = std::filesystem;

namespace {

// Starting the e-mail program may block, so it runs on its own lane with a copy of the path.
Task<void> hand_over(fs::path file, WindowHandle window) {
  const MailOutcome outcome = co_await foundation::lanes.run(
      Lane::Blocking, [file] { return platform::attach_to_new_mail(file); });
  if (outcome == MailOutcome::Handled) co_return;

  const auto message =
      outcome == MailOutcome::NoMailProgram ? "send.no_program"_text : "send.failed"_text;
  const auto answer =
      co_await ask({.level = Level::Warning,
                    .message = tr(message).str(),
                    .detail = tr("send.by_hand").str(),
                    .buttons = {{Button::Kind::Default, tr("send.show_in_folder").str()},
                                {Button::Kind::Normal, tr("send.copy_location").str()},
                                {Button::Kind::Cancel, tr("common.cancel").str()}}},
                   window);
  // Answers are the places of the buttons, counted from 0. Cancel and a closed dialog match
  // neither line.
  if (answer == 0u) app().platform().reveal_file(file);
  if (answer == 1u) {
    app().platform().write_clipboard({.text = file.string()});
    Notice::show({.text = tr("send.location_copied"), .window = window});
  }
}

/// The document as it is now, in a file that the e-mail program may take its time to read.
Task<std::optional<fs::path>> write_copy(DocumentPtr document) {
  auto folder = co_await foundation::lanes.run(Lane::Blocking, [] {
    return platform::make_temporary_folder(shell::app().app_id, platform::FolderUse::Mail);
  });
  if (!folder) {
    log_warn("pdf_editor::send", "no folder for a copy: {}", folder.error().message());
    co_return std::nullopt;
  }
  std::string name = document->name().str();
  // Only a document without a file gets the ending; the name of an existing file stays as it is.
  // An unsaved "Offer 3/4" becomes "Offer 3-4.pdf", where the slash would otherwise lead into a
  // subfolder.
  if (!document->path() && !name.ends_with(".pdf")) name += ".pdf";
  // A title may have one.
  std::ranges::replace(name, '/', '-');
  const fs::path copy = *folder / name;
  auto written =
      co_await document.update([&](document::Document& it) { return it.write_copy(copy); });
  if (!written) {
    log_warn("pdf_editor::send", "the copy to mail could not be written: {}",
             written.error().message());
    // The reason goes to the log only; send_copy() tells the user that there is no copy.
    co_return std::nullopt;
  }
  co_return copy;
}

Task<void> send_copy(DocumentPtr document, WindowHandle window) {
  const auto& state = document->state();
  // A copy is written anew, so the user is asked first if the signatures would not survive that.
  // Anything but the first button ends the sending.
  if (state.signed_file && !state.signatures_stay_valid) {
    const auto answer =
        co_await ask({.level = Level::Warning,
                      .message = tr("send.breaks_signatures").str(),
                      .detail = tr("send.breaks_signatures_detail").str(),
                      .buttons = {{Button::Kind::Default, tr("send.anyway").str()},
                                  {Button::Kind::Cancel, tr("common.cancel").str()}}},
                     window);
    if (answer != 0u) co_return;
  }
  if (auto copy = co_await write_copy(document))
    co_await hand_over(*copy, window);
  else
    Notice::show({.text = tr("send.no_copy"), .tone = Notice::Tone::Failure, .window = window});
}

Task<void> send(DocumentPtr document, Entity<tool::ToolHost> host,
                WeakEntity<tool::OpenDocuments> documents, WindowHandle window) {
  // Nobody shall send words that are marked for redaction, but still there.
  if (host && host->asks_before_closing() &&
      !co_await host.update([](tool::ToolHost& it) { return it.close(); }))
    co_return;
  // What was typed into fields and text boxes belongs to the document.
  if (host && !co_await host->settle()) co_return;
  std::error_code error;
  const auto& path = document->path();
  // The file itself is sent only if it holds all changes and still exists. With `error` passed in,
  // a file that cannot be looked up counts as missing instead of throwing.
  if (!document->is_unsaved() && path && fs::is_regular_file(*path, error)) {
    // Another program may have written there: what is sent is what the window shows.
    const bool is_changed =
        co_await app().background([engine = document->engine(), id = document->engine_id()] {
          return engine.is_changed_outside(id);
        });
    co_return co_await (is_changed ? send_copy(document, window) : hand_over(*path, window));
  }

  // Reached for unsaved changes, for a document without a path and for one whose file is gone.
  const auto answer =
      co_await ask({.level = Level::Info,
                    .message = tr("document.unsaved", {{"name", document->name()}}).str(),
                    .detail = tr("send.unsaved_detail").str(),
                    .buttons = {{Button::Kind::Default, tr("send.save_and_send").str()},
                                {Button::Kind::Normal, tr("send.send_copy").str()},
                                {Button::Kind::Cancel, tr("common.cancel").str()}}},
                   window);
  if (answer == 1u) co_return co_await send_copy(document, window);
  // Taken only after the answer, as the documents may have gone while the question was open.
  auto all = documents.upgrade();
  if (answer != 0u || !all) co_return;
  const bool is_saved =
      co_await all.update([&](tool::OpenDocuments& it) { return it.save_document(document); });
  // The path is read again because saving can give the document its first one. A save that did not
  // succeed sends nothing.
  if (is_saved && document->path()) co_await hand_over(*document->path(), window);
}

}  // namespace

const tool::ToolType send_by_email{
    .title = "menu.send"_text,
    .description = "tool.send_about"_text,
    .search_words = "words.send"_text,
    .icon = "icons/mail.svg",
    .needs = std::nullopt,
    .keeps_typing = true,
    .action = ::pdf::SendByEmail{},
    .run = [](const tool::ToolContext& context) {
      // The task is detached and may outlive `context`, so it receives its own handles.
      app()
          .spawn(send(context.document, context.host, context.documents,
                      WindowHandle(context.window.id())))
          .detach();
    }};

}  // namespace pdf_editor::send
