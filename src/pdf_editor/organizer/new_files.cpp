#include "foundation/log.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/joining/output_names.h"
#include "pdf_engine/joining/save_pages.h"
#include "ui/notice.h"

// Files made of some of the document's pages.

namespace pdf_editor::organizer {

using namespace framework;
using engine::EngineError;
using joining::PagesFile;
using tool::DocumentPtr;
using ui::Notice;
using Path = std::filesystem::path;
using Kind = EngineError::Kind;

namespace {

std::string stem_of(const DocumentPtr& document) {
  return joining::without_ending(document->name().str());
}

void tell_done(SharedString text, Path file) {
  Notice::show(
      {.text = std::move(text),
       .action = Notice::Action{tr("common.show"), [file] { app().platform().reveal_file(file); }},
       .tone = Notice::Tone::Done});
}

void tell_failure(const EngineError& error) {
  log_warn("pdf_editor::organizer", "pages were not written: {}", error.message());
  SharedString text = tr("extract.failed");
  if (error == Kind::SameFile) text = tr("extract.own_file");
  if (error == Kind::PartlyWritten)
    text = tr_count("split.stopped", error.number,
                    {{"folder", SharedString(error.path.parent_path().filename().string())},
                     {"name", SharedString(error.path.filename().string())}});
  Notice::show({.text = std::move(text), .tone = Notice::Tone::Failure});
}

auto save_pages(const DocumentPtr& document, std::vector<PagesFile> files,
                engine::ExistingFiles existing) {
  return app().background([engine = document->engine(), id = document->engine_id(),
                           files = std::move(files),
                           existing] { return joining::save_pages(engine, id, files, existing); });
}

Task<void> extract(DocumentPtr document, engine::PageIds pages, Task<std::optional<Path>> choice) {
  auto target = co_await std::move(choice);
  if (!target) co_return;
  auto existing = engine::ExistingFiles::Replace;  // the dialog has asked
  if (!target->has_extension()) {
    *target = joining::free_path(target->parent_path(), target->filename().string());
    existing = engine::ExistingFiles::Refuse;
  }
  const auto written = co_await save_pages(document, {{std::move(pages), *target}}, existing);
  if (!written) co_return tell_failure(written.error());
  tell_done(tr("extract.saved", {{"name", SharedString(target->filename().string())}}), *target);
}

Task<void> split(DocumentPtr document, Task<std::optional<std::vector<Path>>> choice) {
  const auto folder = co_await std::move(choice);
  if (!folder || folder->empty()) co_return;
  const engine::PageTable pages = document->pages();
  const auto targets = joining::page_paths(folder->front(), stem_of(document), pages->size());
  std::vector<PagesFile> files;
  for (size_t i = 0; i < pages->size(); ++i) files.push_back({{(*pages)[i].key.id}, targets[i]});
  const auto written =
      co_await save_pages(document, std::move(files), engine::ExistingFiles::Refuse);
  if (!written) co_return tell_failure(written.error());
  tell_done(tr_count("split.saved", *written), targets.front());
}

}  // namespace

extern const tool::ToolType extract_pages, split_pages;

const tool::ToolType extract_pages{
    .title = "menu.extract_pages"_text,
    .icon = "icons/file-output.svg",
    .needs = engine::Right::Copy,
    .action = ::pdf::ExtractPages{},
    .run = [](const tool::ToolContext& context) {
      engine::PageIds pages = context.pages();
      if (pages.empty()) return;
      const SharedString stem(stem_of(context.document));
      const size_t first = context.document->position_of(pages.front()).value_or(0) + 1;
      const SharedString name = pages.size() == 1
                                    ? tr("extract.name_one", {{"name", stem}, {"page", first}})
                                    : tr("extract.name_several", {{"name", stem}});
      auto choice = context.window.prompt_for_new_path({.folder = context.document->folder(),
                                                        .name = name.str(),
                                                        .filters = {{"PDF", {"*.pdf", "*.PDF"}}}});
      app().spawn(extract(context.document, std::move(pages), std::move(choice))).detach();
    }};

const tool::ToolType split_pages{
    .title = "menu.split_pages"_text,
    .icon = "icons/split.svg",
    .needs = engine::Right::Copy,
    .action = ::pdf::SplitPages{},
    .run = [](const tool::ToolContext& context) {
      if (context.document->page_count() < 2) return Notice::show({.text = tr("split.one_page")});
      auto choice = context.window.prompt_for_paths({.title = tr("split.save_here").str(),
                                                     .files = false,
                                                     .folders = true,
                                                     .folder = context.document->folder()});
      app().spawn(split(context.document, std::move(choice))).detach();
    }};

}  // namespace pdf_editor::organizer
