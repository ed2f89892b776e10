#include "foundation/log.h"
#include "framework/app.h"
#include "pdf_editor/device_import/import_sheet.h"
#include "pdf_editor/merge/merge.h"
#include "pdf_editor/organizer/insert_files.h"
#include "pdf_editor/tool/tool_type.h"
#include "platform/folders.h"
#include "platform/temporary_folders.h"
#include "shell/identity.h"
#include "ui/running_work.h"

namespace pdf {
KELVO_ACTION(pdf, ImportFromDevice);
}

namespace pdf_editor::device_import {

using namespace framework;
using platform::DeviceError;
using ui::Notice;
namespace fs = std::filesystem;

namespace {

Result<fs::path, platform::FileError> make_folder() {
  return platform::make_temporary_folder(shell::app().app_id, platform::FolderUse::Scan);
}

void tell_failure(const DeviceError& error, WindowHandle window) {
  if (error.kind == DeviceError::Kind::Cancelled) return;
  log_warn("pdf_editor::device_import", "importing from a device failed: {}", error.message);
  Notice::show(
      {.text = tr(error.kind == DeviceError::Kind::NotInstalled ? "import.not_installed"_text
                                                                : "import.failed"_text),
       .tone = Notice::Tone::Failure,
       .window = window});
}

/// Copies what was ticked on cameras.
Result<std::vector<fs::path>, DeviceError> copy_ticked(
    const std::vector<ImportSheet::Ticked>& ticked, const fs::path& folder, const JobControl& job) {
  std::vector<fs::path> files;
  for (size_t i = 0; i < ticked.size(); ++i) {
    job.report(static_cast<float>(i) / static_cast<float>(ticked.size()));
    // Two folders of a camera may have the same names.
    const fs::path own = folder / fmt::format("{}", i);
    std::error_code error;
    fs::create_directory(own, error);
    files.push_back(own / fs::path(ticked[i].picture).filename());
    TRY(platform::copy_picture(ticked[i].camera, ticked[i].picture, files.back(), job));
  }
  return files;
}

/// Scanned pages are one thing: they come into the document in view, behind the page in view, or
/// become a document of their own. So they do when that document can't take them: the paper may be
/// gone already.
Task<void> take_pages(std::vector<fs::path> pages, WindowHandle window,
                      WeakEntity<tool::OpenDocuments> documents) {
  const auto open = documents.upgrade();
  if (!open) co_return;
  const auto done = [&] {
    Notice::show({.text = tr("import.done"), .tone = Notice::Tone::Done, .window = window});
  };
  if (const auto viewer = open->active_viewer()) {
    engine::InsertPosition to;
    const engine::PageTable shown = viewer->document()->pages();
    if (const size_t page = viewer->current_page(); page < shown->size())
      to = {engine::InsertPosition::Place::After, (*shown)[page].key.id};
    if (co_await organizer::insert_and_show(viewer, to, pages, window)) co_return done();
  }
  std::vector<joining::FileToJoin> files;
  for (const fs::path& page : pages) files.push_back({page});
  const merge::Names names{tr("import.title"), SharedString(pages.front().stem().string())};
  const auto document = co_await merge::merged(std::move(files), window, names);
  if (!document) {
    log_warn("pdf_editor::device_import", "importing a scan failed: {}",
             document.error().message());
    co_return Notice::show(
        {.text = tr("import.lost"), .tone = Notice::Tone::Failure, .window = window});
  }
  document->update([](document::Document& it) { it.suggest_folder(platform::documents_folder()); });
  window.update([&](Window& it) {
    open.update([&](tool::OpenDocuments& all) { all.add_document(*document, it); });
  });
  done();
}

Task<void> import_into(WindowHandle window, WeakEntity<tool::OpenDocuments> documents) {
  std::optional<ui::RunningWork> looking(
      std::in_place, ui::RunningWork::Options{.title = tr("import.looking"), .window = window});
  auto devices = co_await lanes.run(Lane::Blocking, looking->job(), find_devices);
  const bool is_stopped = looking->job().is_cancelled();
  looking.reset();
  if (is_stopped) co_return;
  if (!devices) co_return tell_failure(devices.error(), window);
  if (devices->empty()) co_return Notice::show({.text = tr("import.no_device"), .window = window});
  const auto folder = co_await lanes.run(Lane::Blocking, make_folder);
  if (!folder)
    co_return tell_failure({DeviceError::Kind::Failed, folder.error().message()}, window);

  auto sheet = ui::open_sheet<ImportSheet>(window, std::move(*devices), *folder);
  std::vector<fs::path> pages, pictures;
  while (true) {
    if (!co_await sheet.answered()) {
      co_await app().background([folder = *folder] {
        std::error_code error;
        fs::remove_all(folder, error);
      });
      co_return;
    }
    pages = sheet->pages();
    if (!sheet->ticked().empty()) sheet.job().report(0, sheet->progress_text(0));
    auto copied =
        co_await lanes.run(Lane::Blocking, sheet.job(),
                           [ticked = sheet->ticked(), folder = *folder](const JobControl& job) {
                             return copy_ticked(ticked, folder, job);
                           });
    if (copied) {
      pictures = std::move(*copied);
      break;
    }
    sheet.refuse(tr("import.failed"));
  }
  sheet.close();
  if (!pages.empty()) co_await take_pages(std::move(pages), window, documents);
  for (const fs::path& file : pictures) {
    const auto open = documents.upgrade();
    if (!open) co_return;
    auto opened =
        co_await open.update([&](tool::OpenDocuments& it) { return it.open_document(file); });
    // Where the picture lies now, nothing stays.
    if (opened)
      opened->update(
          [](document::Document& it) { it.suggest_folder(platform::documents_folder()); });
  }
}

}  // namespace

extern const tool::ToolType import_from_device;
const tool::ToolType import_from_device{
    .title = "menu.import"_text,
    .icon = "icons/scan.svg",
    .needs = {},
    .needs_document = false,
    .in_panel = false,
    .action = ::pdf::ImportFromDevice{},
    .run = [](const tool::ToolContext& context) {
      app().spawn(import_into(WindowHandle(context.window.id()), context.documents)).detach();
    }};

}  // namespace pdf_editor::device_import
