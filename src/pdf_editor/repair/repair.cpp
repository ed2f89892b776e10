/*
 * Repairs a damaged PDF that the user picks, writes the result beside it and opens it. The work
 * passes from the file prompt through the password handling to a compute lane, and a Repaired
 * comes back with the page counts. If the new file could not be written, its bytes come back too
 * and are opened as a document that was never saved. At the end one notice tells what was
 * recovered.
 */
#include "foundation/lanes.h"
#include "foundation/log.h"
#include "pdf_editor/document/unsaved_files.h"
#include "pdf_editor/document/with_password.h"
#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/joining/output_names.h"
#include "pdf_engine/joining/repair_file.h"
#include "platform/file_replacement.h"
#include "ui/running_work.h"

namespace pdf_editor::repair {

using namespace framework;
using engine::EngineError;
using ui::Notice;
using Path = std::filesystem::path;

namespace {

// With `unwritten` empty, `file` is on the disk; otherwise it is only the intended path, whose
// name becomes the document's title.
struct Repaired {
  Path file;
  std::string unwritten;  ///< the new file's bytes when it could not be written
  std::string password;   ///< it is protected as before
  // Lost pages are not among `pages`: the notice adds the two for the total.
  size_t pages = 0, lost = 0, incomplete = 0;
};
using Outcome = Result<Repaired, EngineError>;

/// Writes the new file beside the damaged one, which stays as it is.
Outcome repair_beside(const Path& damaged, const std::string& name, const std::string& password) {
  auto bytes = pdf::SourceBytes::read_file(damaged);
  if (!bytes) return Err(EngineError(EngineError::Kind::ReadFailed, bytes.error()));
  auto repaired =
      TRY(joining::repair_file(damaged.filename().string(), std::move(*bytes), password));
  Repaired result{.file = joining::free_path(damaged.parent_path(), name),
                  .unwritten = {},
                  .password = password,
                  .pages = repaired.pages,
                  .lost = repaired.lost,
                  .incomplete = repaired.incomplete};
  // A failed write does not fail the repair, because the recovered pages would be lost with it.
  // The bytes are moved only here, after the write no longer needs them.
  if (auto written = platform::replace_file(result.file, repaired.pdf); !written) {
    log_warn("pdf_editor::repair", "no file beside the damaged one: {}", written.error().message());
    result.unwritten = std::move(repaired.pdf);
  }
  return result;
}

// The parameters are values because the coroutine goes on after its caller's expression has ended.
// `work` lives until the lane has finished, and with it the display of the running work.
Task<Outcome> attempt(Path damaged, std::string name, std::string password, WindowHandle window) {
  const ui::RunningWork work({.title = tr("repair.title"), .window = window, .can_stop = false});
  co_return co_await lanes.run(Lane::Compute,
                               [=] { return repair_beside(damaged, name, password); });
}

Task<Outcome> repair(Path damaged, WindowHandle window) {
  const std::string name =
      tr("repair.name", {{"name", joining::without_ending(damaged.filename().string())}}).str();
  co_return co_await document::with_password<Repaired>(
      SharedString(damaged.filename().string()), window,
      [=](const std::string& password) { return attempt(damaged, name, password, window); });
}

/// Where the damaged file lies nothing may be written: the user saves the pages elsewhere.
Task<bool> open_unwritten(const Repaired& repaired, Entity<tool::OpenDocuments> documents,
                          WindowHandle window) {
  // Each false from here on makes the caller show the failure notice, since the pages are then
  // neither on the disk nor in a window.
  const auto engine = engine::Engine::global();
  if (!engine) co_return false;
  auto opened = co_await engine->open_bytes(repaired.unwritten, repaired.password);
  if (!opened) co_return false;
  auto document = make_entity<document::Document>(*engine, std::move(*opened),
                                                  SharedString(repaired.file.filename().string()));
  // Marked before the window takes it in, so that it does not first appear as a saved document.
  document.update([](document::Document& it) { it.mark_never_saved(); });
  window.update([&](Window& at) {
    documents.update([&](tool::OpenDocuments& it) { it.add_document(document, at); });
  });
  co_return true;
}

void tell_failure(WindowHandle window) {
  Notice::show({.text = tr("repair.failed"), .tone = Notice::Tone::Failure, .window = window});
}

Task<void> repair_chosen(Task<std::optional<std::vector<Path>>> choice, WindowHandle window,
                         WeakEntity<tool::OpenDocuments> documents) {
  const auto files = co_await std::move(choice);
  // Closing the prompt without a choice ends this without a notice.
  if (!files || files->empty()) co_return;
  // Only the first file is repaired. This check comes before anything is read for the repair or
  // written, and its text is shown as it is.
  if (auto problem = co_await document::redaction_problem({files->front()}); !problem.empty())
    co_return Notice::show({.text = problem, .tone = Notice::Tone::Failure, .window = window});
  const Outcome outcome = co_await repair(files->front(), window);
  if (!outcome) {
    // The user cancelled and needs no notice about it.
    if (outcome.error() == EngineError::Kind::Cancelled) co_return;
    log_warn("pdf_editor::repair", "repair failed: {}", outcome.error().message());
    co_return tell_failure(window);
  }
  // The names are bound by position, so they must follow the order of the members of Repaired.
  // They refer into `outcome`, which lives to the end of the coroutine.
  const auto& [file, unwritten, password, pages, lost, incomplete] = *outcome;
  // If the open documents are gone, nothing is opened, but the notice still tells the result.
  if (const auto open = documents.upgrade()) {
    if (unwritten.empty())
      co_await open.update(
          [&](tool::OpenDocuments& it) { return it.open_document(file, password); });
    else if (!co_await open_unwritten(*outcome, open, window))
      co_return tell_failure(window);
  }
  // With 8 pages recovered and 2 lost, the text gets 8 as `n` and 10 as `total`.
  std::string text = (lost == 0 ? tr_count("repair.all", pages)
                                : tr("repair.some", {{"n", pages}, {"total", pages + lost}}))
                         .str();
  if (incomplete > 0) text += " " + tr_count("repair.incomplete", incomplete).str();
  Notice notice{.text = SharedString(text),
                .tone = incomplete > 0 ? Notice::Tone::Warning : Notice::Tone::Done,
                .window = window};
  if (!unwritten.empty()) {
    // What was recovered moves up into the title, and the failed save takes its place as the text.
    notice.title = std::exchange(notice.text, tr("save.failed"));
    notice.tone = Notice::Tone::Warning;
  }
  Notice::show(std::move(notice));
}

}  // namespace

// A const at namespace scope is visible only in its own source file unless it was declared extern
// before.
extern const tool::ToolType repair_tool;
const tool::ToolType repair_tool{
    .title = "repair.title"_text,
    .description = "repair.about"_text,
    .search_words = "words.repair"_text,
    .icon = "icons/wrench.svg",
    .needs = {},
    .keeps_typing = true,
    .needs_document = false,
    .group = tool::ToolGroup::Organise,
    .place = 3,
    .run = [](const tool::ToolContext& context) {
      // `context` is a reference that the detached task may outlive, so the task gets a window
      // handle and the weak documents instead.
      auto choice = context.window.prompt_for_paths(
          {.title = tr("repair.choose").str(), .filters = {{"PDF", {"*.pdf"}}}});
      app()
          .spawn(repair_chosen(std::move(choice), WindowHandle(context.window.id()),
                               context.documents))
          .detach();
    }};

}  // namespace pdf_editor::repair
