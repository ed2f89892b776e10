#include "pdf_editor/organizer/new_files.h"

#include "foundation/lanes.h"
#include "foundation/log.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/document/messages.h"
#include "pdf_editor/document/new_file.h"
#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/joining/output_names.h"
#include "pdf_engine/joining/save_pages.h"
#include "pdf_engine/signatures/read_signatures.h"
#include "ui/running_work.h"

// Files made of some of the document's pages.

namespace pdf_editor::organizer {

using namespace framework;
using engine::EngineError;
using joining::PagesFile;
using tool::DocumentPtr;
using ui::Notice;
using Path = std::filesystem::path;
using Kind = EngineError::Kind;

extern const tool::ToolType extract_pages, split_pages;

namespace {

std::string stem_of(const DocumentPtr& document) {
  return joining::without_ending(document->name().str());
}

Notice failure(const EngineError& error, const DocumentPtr& document, const Path& target) {
  log_warn("pdf_editor::organizer", "pages were not written: {}", error.message());
  SharedString text =
      tr(document::has_reason(error) ? "extract.not_written"_text : "extract.failed"_text);
  if (error == Kind::SameFile)
    text = document::taken_failure(document.read(), target, "extract.own_file"_text);
  if (error == Kind::PartlyWritten)
    text = tr_count("split.stopped", error.number,
                    {{"folder", SharedString(error.path.parent_path().filename().string())},
                     {"name", SharedString(error.path.filename().string())}});
  return {.text = document::with_reason(std::move(text), error), .tone = Notice::Tone::Failure};
}

/// What else is to be said about new files: the pages of a signed document take signatures along
/// that are not valid in them.
Task<SharedString> losses(DocumentPtr document, std::vector<Path> files) {
  if (!document->is_signed()) co_return SharedString();
  const auto password = co_await document->engine().password(document->engine_id());
  const bool has_signatures =
      co_await app().background([files, password = password ? password->value_or("") : ""] {
        return std::ranges::any_of(files, [&](const Path& file) {
          const auto bytes = pdf::SourceBytes::read_file(file);
          return bytes && !sign::read_signatures(*bytes, password).empty();
        });
      });
  co_return has_signatures ? SharedString(" " + tr("compress.signed").str()) : SharedString();
}

/// Answers how many were written; the user knows when they were not.
Task<Result<uint32_t, EngineError>> save_pages(DocumentPtr document, std::vector<PagesFile> files,
                                               engine::ExistingFiles existing,
                                               ui::RunningWork& work) {
  const Path first = files.front().target;
  const auto written = co_await lanes.run(
      Lane::Blocking, work.job(),
      [engine = document->engine(), id = document->engine_id(), files = std::move(files), existing](
          const JobControl& job) { return joining::save_pages(engine, id, files, existing, job); });
  if (!written && !written.error().was_cancelled())
    work.finish(failure(written.error(), document, first));
  co_return written;
}

Task<void> split(DocumentPtr document, Task<std::optional<std::vector<Path>>> choice,
                 WindowHandle window) {
  const auto folder = co_await std::move(choice);
  if (!folder || folder->empty()) co_return;
  const engine::PageTable pages = document->pages();
  const auto targets = joining::page_paths(folder->front(), stem_of(document), pages->size());
  std::vector<PagesFile> files;
  for (size_t i = 0; i < pages->size(); ++i) files.push_back({{(*pages)[i].key.id}, targets[i]});
  ui::RunningWork work({.title = split_pages.name(), .window = window, .must_finish = true});
  const auto written =
      co_await save_pages(document, std::move(files), engine::ExistingFiles::Refuse, work);
  if (!written) co_return;
  const SharedString lost = co_await losses(document, targets);
  work.finish(document::written_notice(
      document.read(), SharedString(tr_count("split.saved", *written).str() + lost.str()),
      targets.front()));
}

}  // namespace

Task<Result<Path, EngineError>> extract(DocumentPtr document, engine::PageIds pages,
                                        WindowHandle window, SharedString title) {
  const SharedString stem(stem_of(document));
  const size_t first = document->position_of(pages.front()).value_or(0) + 1;
  const SharedString name = pages.size() == 1
                                ? tr("extract.name_one", {{"name", stem}, {"page", first}})
                                : tr("extract.name_several", {{"name", stem}});
  const auto target = co_await document::ask_for_new_file(window, document->folder(), name.str(),
                                                          {}, std::move(title));
  if (!target) co_return Err(EngineError(Kind::Cancelled));
  ui::RunningWork work({.title = extract_pages.name(), .window = window, .must_finish = true});
  CO_TRY(co_await save_pages(document, {{std::move(pages), *target}},
                             engine::ExistingFiles::Replace, work));
  const SharedString lost = co_await losses(document, {*target});
  const SharedString saved =
      tr("extract.saved", {{"name", SharedString(target->filename().string())}});
  work.finish(
      document::written_notice(document.read(), SharedString(saved.str() + lost.str()), *target));
  co_return *target;
}

const tool::ToolType extract_pages{
    .title = "menu.extract_pages"_text,
    .icon = "icons/file-output.svg",
    .needs = engine::Right::Copy,
    .keeps_typing = true,
    .action = ::pdf::ExtractPages{},
    .run = [](const tool::ToolContext& context) {
      engine::PageIds pages = context.pages();
      if (pages.empty()) return;
      app()
          .spawn(extract(context.document, std::move(pages), WindowHandle(context.window.id())))
          .detach();
    }};

const tool::ToolType split_pages{
    .title = "menu.split_pages"_text,
    .icon = "icons/split.svg",
    .needs = engine::Right::Copy,
    .keeps_typing = true,
    .action = ::pdf::SplitPages{},
    .run = [](const tool::ToolContext& context) {
      if (context.document->page_count() < 2)
        return Notice::show(
            {.text = tr("split.one_page"), .window = WindowHandle(context.window.id())});
      auto choice = context.window.prompt_for_paths(
          {.title = tr("split.save_here").str(),
           .files = false,
           .folders = true,
           .folder = document::folder_for_new_files(context.document->folder())});
      app()
          .spawn(split(context.document, std::move(choice), WindowHandle(context.window.id())))
          .detach();
    }};

}  // namespace pdf_editor::organizer
