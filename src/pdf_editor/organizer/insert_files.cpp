#include "pdf_editor/organizer/insert_files.h"

#include <algorithm>
#include <unordered_set>

#include "foundation/log.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/document/unsaved_files.h"
#include "pdf_editor/document/with_password.h"
#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/joining/insert_files.h"
#include "pdf_engine/joining/merge_files.h"
#include "ui/running_work.h"

namespace pdf_editor::organizer {

using namespace framework;
using engine::InsertPosition;
using joining::InputFile;
using Path = std::filesystem::path;

extern const tool::ToolType insert_from_file;

namespace {

using Inputs = std::shared_ptr<const std::vector<InputFile>>;

void tell_failure(SharedString text, WindowHandle window) {
  ui::Notice::show({.text = std::move(text), .tone = ui::Notice::Tone::Failure, .window = window});
}

/// Null when one cannot be read; the user knows.
Task<Inputs> read_files(std::vector<Path> files, WindowHandle window) {
  auto inputs = std::make_shared<std::vector<InputFile>>();
  for (const Path& file : files) {
    const SharedString name(file.filename().string());
    auto input = co_await document::with_password<InputFile>(
        name, window, [file](const std::string& password) {
          return app().background([=] { return joining::read_file({file, password}); });
        });
    if (!input) {
      if (input.error() == engine::EngineError::Kind::Cancelled) co_return nullptr;
      log_warn("pdf_editor::organizer", "inserting failed: {}", input.error().message());
      tell_failure(tr("insert.failed", {{"name", name}}), window);
      co_return nullptr;
    }
    inputs->push_back(std::move(*input));
  }
  co_return inputs;
}

/// Empty when all pages of the files could be read.
SharedString lost_pages(const Inputs& files) {
  size_t read = 0, total = 0;
  for (const InputFile& file : *files) {
    read += file.readable_pages().size();
    total += file.page_count();
  }
  return read == total ? SharedString() : tr("repair.some", {{"n", read}, {"total", total}});
}

}  // namespace

Task<bool> insert_files(document::DocumentPtr document, InsertPosition to, std::vector<Path> files,
                        WindowHandle window) {
  if (!co_await document::allow(document, engine::Right::Assemble, window)) co_return false;
  if (auto problem = co_await document::redaction_problem(files); !problem.empty()) {
    tell_failure(problem, window);
    co_return false;
  }
  const SharedString missing = co_await document::missing_changes(files);
  const Inputs inputs = co_await read_files(std::move(files), window);
  if (!inputs) co_return false;
  {
    const ui::RunningWork work(
        {.title = insert_from_file.name(), .window = window, .can_stop = false});
    if (!co_await document::change(document, joining::InsertFiles{to, inputs}, window))
      co_return false;
  }
  const SharedString lost = lost_pages(inputs);
  if (const SharedString text = lost.empty() ? missing : lost; !text.empty())
    ui::Notice::show({.text = text, .window = window});
  co_return true;
}

Task<bool> insert_and_show(Entity<viewer::PdfViewer> viewer, InsertPosition to,
                           std::vector<Path> files, WindowHandle window) {
  const engine::PageTable before = viewer->document()->pages();
  if (!co_await insert_files(viewer->document(), to, std::move(files), std::move(window)))
    co_return false;
  std::unordered_set<uint64_t> known;
  for (const engine::PageEntry& page : *before) known.insert(page.key.id);
  const auto& pages = *viewer->document()->pages();
  const auto found =
      std::ranges::find_if(pages, [&](auto& page) { return !known.contains(page.key.id); });
  if (found != pages.end())
    viewer.update([&](viewer::PdfViewer& it) {
      it.scroll_to_page(static_cast<size_t>(found - pages.begin()));
    });
  co_return true;
}

namespace {

Task<void> insert_chosen(Task<std::optional<std::vector<Path>>> choice,
                         Entity<viewer::PdfViewer> viewer, InsertPosition to, WindowHandle window) {
  if (auto files = co_await std::move(choice))
    co_await insert_and_show(viewer, to, std::move(*files), std::move(window));
}

}  // namespace

const tool::ToolType insert_from_file{
    .title = "menu.insert_from_file"_text,
    .icon = "icons/file-plus.svg",
    .needs = engine::Right::Assemble,
    .action = ::pdf::InsertFromFile{},
    .run = [](const tool::ToolContext& context) {
      const engine::PageIds pages = context.pages();
      InsertPosition to;
      if (!pages.empty()) to = {InsertPosition::Place::After, pages.back()};
      auto choice = context.window.prompt_for_paths({.title = tr("insert.button").str(),
                                                     .several = true,
                                                     .folder = context.document->folder()});
      app()
          .spawn(insert_chosen(std::move(choice), context.viewer, to,
                               WindowHandle(context.window.id())))
          .detach();
    }};

}  // namespace pdf_editor::organizer
