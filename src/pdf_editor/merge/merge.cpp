/*
 * Joins several files into one new document and offers this as a tool. The tool opens a sheet,
 * which stays until its files pass the check for redactions or the user leaves it. Then merged
 * joins them on a compute lane and opens the resulting bytes as a document that has no file yet.
 * The tool adds it to the open documents, and failures end in a notice.
 */
#include "pdf_editor/merge/merge.h"

#include "foundation/lanes.h"
#include "foundation/log.h"
#include "pdf_editor/document/messages.h"
#include "pdf_editor/document/unsaved_files.h"
#include "pdf_editor/merge/merge_sheet.h"
#include "pdf_editor/tool/tool_type.h"
#include "ui/running_work.h"

namespace pdf_editor::merge {

using namespace framework;
using engine::EngineError;

namespace {

void tell_failure(const EngineError& error, WindowHandle window) {
  // A cancelled merge ends without a word. Only OpenFailed carries the reason why a file could not
  // be opened, so other errors get the general text.
  if (error == EngineError::Kind::Cancelled) return;
  log_warn("pdf_editor::merge", "merging failed: {}", error.message());
  const bool is_one_file = error == EngineError::Kind::OpenFailed;
  ui::Notice::show({.text = is_one_file ? document::adding_failure(error.open_error, error.text)
                                        : tr("merge.failed"),
                    .tone = ui::Notice::Tone::Failure,
                    .window = window});
}

}  // namespace

Task<Result<tool::DocumentPtr, EngineError>> merged(std::vector<joining::FileToJoin> files,
                                                    WindowHandle window, Names names) {
  const ui::RunningWork work({.title = names.work, .window = window});
  // The job gets its own copy of the list, because the first path is needed again below for the
  // folder. That is also why the list must not be empty.
  auto pdf = co_await lanes.run(Lane::Compute, work.job(), [files](const JobControl& job) {
    return joining::merge_files(files, job);
  });
  if (!pdf) co_return Err(pdf.error());
  const auto engine = CO_TRY(engine::Engine::global());
  auto opened = CO_TRY(co_await engine.open_bytes(std::move(*pdf)));
  auto document = make_entity<document::Document>(engine, std::move(opened), names.document);
  document.update([&](document::Document& it) {
    it.mark_never_saved();
    it.suggest_folder(files.front().path.parent_path());
  });
  co_return document;
}

namespace {

std::vector<std::filesystem::path> paths_of(const std::vector<joining::FileToJoin>& files) {
  std::vector<std::filesystem::path> paths;
  for (const joining::FileToJoin& file : files) paths.push_back(file.path);
  return paths;
}

// The documents are held weakly, so a sheet that stays open for long does not keep them alive.
Task<void> merge_in(WindowHandle window, WeakEntity<tool::OpenDocuments> documents,
                    std::filesystem::path folder) {
  auto sheet = ui::open_sheet<MergeSheet>(window, std::move(folder), documents);
  std::vector<joining::FileToJoin> files;
  for (bool may_join = false; !may_join;) {
    if (!co_await sheet.answered()) co_return;
    // Read again in each round, as the user may have changed the list after a refusal.
    files = sheet->files();
    const SharedString problem = co_await document::redaction_problem(paths_of(files));
    may_join = problem.empty();
    if (!may_join) sheet.refuse(problem);
  }
  sheet.close();
  auto document = co_await merged(std::move(files), window);
  if (!document) co_return tell_failure(document.error(), window);
  const auto open = documents.upgrade();
  window.update([&](Window& it) {
    if (open) open.update([&](tool::OpenDocuments& all) { all.add_document(*document, it); });
  });
  ui::Notice::show({.text = tr_count("merge.done", (*document)->page_count()),
                    .tone = ui::Notice::Tone::Done,
                    .window = window});
}

}  // namespace

// Gives the constant external linkage, which a const at namespace scope lacks.
extern const tool::ToolType merge;
const tool::ToolType merge{
    .title = "merge.title"_text,
    .description = "merge.about"_text,
    .search_words = "words.merge"_text,
    .icon = "icons/combine.svg",
    .needs = {},
    .keeps_typing = true,
    .needs_document = false,
    .group = tool::ToolGroup::Organise,
    .run = [](const tool::ToolContext& context) {
      // The tool needs no document, so there may be none to take a folder from; the sheet then
      // starts with an empty path.
      app()
          .spawn(merge_in(WindowHandle(context.window.id()), context.documents,
                          context.document ? context.document->folder() : std::filesystem::path()))
          .detach();
    }};

}  // namespace pdf_editor::merge
