#include <algorithm>
#include <map>

#include "foundation/lanes.h"
#include "foundation/log.h"
#include "foundation/lower_case.h"
#include "foundation/texts.h"
#include "pdf_editor/document/messages.h"
#include "pdf_editor/document/password_sheet.h"
#include "pdf_editor/tool/asked_by.h"
#include "pdf_editor/workspace/workspace.h"
#include "pdf_engine/joining/file_as_pdf.h"
#include "platform/ask_drive.h"
#include "ui/running_work.h"

namespace pdf_editor::workspace {

using namespace framework;
using document::Document;
using document::PasswordSheet;
using document::with_asker;
using engine::EngineError;
using Kind = EngineError::Kind;
namespace fs = std::filesystem;

namespace {

/// The file itself, whatever links lead to it: saving must not put a file in the place of a link.
fs::path resolved(const fs::path& file) {
  std::error_code error;
  fs::path target = fs::weakly_canonical(file, error);
  return error ? file : target;
}

/// Files on a drive that has gone come last: the others need not wait for it.
std::vector<fs::path> reachable_first(std::vector<fs::path> files) {
  std::map<fs::path, bool> answers;
  std::ranges::stable_partition(files, [&](const fs::path& file) {
    const auto [answer, is_new] = answers.try_emplace(file.parent_path());
    if (is_new)
      answer->second = platform::ask_drive([file] {
                         std::error_code error;
                         return fs::status(file, error).type();
                       }).has_value();
    return answer->second;
  });
  return files;
}

/// One message for all files, as the next would take the place of the one before. `text` is empty
/// when the user gave up.
void add_news(ui::Notice& news, const SharedString& text, ui::Notice::Tone tone,
              ui::Notice::Kind kind = ui::Notice::Kind::Ordinary) {
  using Tone = ui::Notice::Tone;
  if (text.empty()) return;
  const bool is_first = news.text.empty();
  news.text = is_first ? text : SharedString(news.text.str() + "\n" + text.str());
  if (is_first || tone == Tone::Failure || news.tone == Tone::Hint) news.tone = tone;
  const bool is_long = news.text.view().find('\n') != std::string_view::npos;
  if (is_long || kind == ui::Notice::Kind::Lasting) news.kind = ui::Notice::Kind::Lasting;
}

void tell(ui::Notice news, framework::WindowHandle window) {
  if (news.text.empty()) return;
  news.window = window;
  ui::Notice::show(std::move(news));
}

void add_damage(ui::Notice& news, const engine::DocumentSnapshot& document,
                const SharedString& name) {
  const size_t total = document.pages->size(), lost = document.lost_pages.value_or(0);
  if (lost > 0)
    add_news(news, tr("open.lost_pages", {{"name", name}, {"n", total - lost}, {"total", total}}),
             ui::Notice::Tone::Warning, ui::Notice::Kind::Lasting);
  else if (document.was_repaired)
    add_news(news, tr("open.repaired", {{"name", name}}), ui::Notice::Tone::Hint);
}

}  // namespace

void Workspace::choose_files(Window& window) {
  OpenDialogOptions options{.title = tr("open.title").str(),
                            .several = !pending_tool_,  // it works on one document
                            .filters = {{tr("open.all_kinds").str(),
                                         {"*.pdf", "*.docx", "*.docm", "*.rtf", "*.html", "*.htm",
                                          "*.txt", "*.md", "*.csv", "*.png", "*.jpg", "*.jpeg",
                                          "*.gif", "*.bmp", "*.tif", "*.tiff", "*.webp"}},
                                        {"PDF", {"*.pdf"}}}};
  if (const Tab* tab = active_tab(); tab && tab->document->path())
    options.folder = tab->document->path()->parent_path();
  spawn(open_chosen(window.prompt_for_paths(std::move(options)))).detach();
}

Task<void> Workspace::open_chosen(Task<std::optional<std::vector<Path>>> choice) {
  auto files = co_await std::move(choice);
  if (files) {
    stay();
    co_await open_in_turn(std::move(*files));
  }
  // Nothing was opened: it must not start with the next document.
  pending_tool_ = nullptr;
}

void Workspace::open_files(std::vector<Path> files) {
  stay();
  if (!files.empty()) spawn(open_in_turn(std::move(files))).detach();
}

Task<void> Workspace::open_in_turn(std::vector<Path> files) {
  ui::Notice news;
  if (files.size() > 1)
    files = co_await app().background(
        [files = std::move(files)]() mutable { return reachable_first(std::move(files)); });
  for (Path& file : files) (void)co_await open(std::move(file), HowToOpen(), news);
  tell(std::move(news), window());
}

Task<void> Workspace::try_engine() {
  co_await sleep_for(500ms);  // the window is to be seen first
  const auto engine = engine::Engine::global();
  const auto answer = engine ? co_await engine->check_targets({}, engine::ExistingFiles::Replace)
                             : Result<void, EngineError>(Err(engine.error()));
  if (answer) co_return;
  log_warn("pdf_editor::workspace", "{}", answer.error().message());
  ui::Notice news;
  add_news(news, document::open_failure(answer.error(), {}), ui::Notice::Tone::Failure);
  tell(std::move(news), window());
}

Task<Workspace::Opened> Workspace::open_file(Path file, HowToOpen how) {
  how.asked_by = tool::AskedBy::now();
  return spawn(open_and_tell(std::move(file), std::move(how)));
}

Task<Workspace::Opened> Workspace::open_and_tell(Path file, HowToOpen how) {
  ui::Notice news;
  auto opened = co_await open(std::move(file), std::move(how), news);
  tell(std::move(news), window());
  co_return opened;
}

Task<Workspace::Opened> Workspace::open(Path file, HowToOpen how, ui::Notice& news) {
  std::optional<Opening> opening(std::in_place, opening_);
  notify();
  auto opened = co_await open_or_show(std::move(file), std::move(how), news);
  if (!opened) add_news(news, opened.error(), ui::Notice::Tone::Failure);
  opening.reset();
  notify();
  co_return opened;
}

Task<Workspace::Opened> Workspace::open_or_show(Path file, HowToOpen how, ui::Notice& news) {
  const SharedString& asked_by = how.asked_by;
  std::optional<ui::RunningWork> work(
      std::in_place,
      ui::RunningWork::Options{.title = tr("open.running"), .window = window(), .can_stop = false});
  file = co_await app().background([file] { return resolved(file); });
  SharedString name(file.filename().string());
  // Who opens a file again that another program has written since wants to see what it says now.
  DocumentPtr outdated;
  if (const Tab* tab = find_tab(file)) {
    const auto document = tab->document;
    if (co_await app().background([engine = document->engine(), id = document->engine_id()] {
          return engine.is_changed_outside(id);
        }))
      outdated = document;
  }
  auto show_again = [&]() -> DocumentPtr {
    const tool::AskedBy asked(asked_by);
    const Tab* tab = find_tab(file);
    if (!tab || (tab->document == outdated && tab->may_close())) return {};
    auto document = tab->document;
    window().update([&](Window& window) { show_opened(document.id(), window); });
    return document;
  };
  if (auto document = show_again()) co_return document;

  if (convert::input_kind(file)) {
    work.reset();  // it tells its own
    co_return co_await open_converted(file, asked_by);
  }

  auto engine = engine::Engine::global();
  auto open = [=](std::optional<std::string> password) {
    return engine->open_document(file, std::move(password));
  };
  Result<engine::DocumentSnapshot, EngineError> opened = Err(EngineError(Kind::Cancelled));
  opened = engine ? co_await open({}) : Err(engine.error());
  if (!opened && opened.error() == Kind::PasswordProtected && how.password)
    if (auto by_password = co_await open(how.password)) opened = std::move(by_password);
  work.reset();
  if (!opened && opened.error() == Kind::PasswordProtected && how.files == Protected::Ask)
    opened = co_await open_with_password(name, open, asked_by);
  if (!opened) {
    log_info("pdf_editor::workspace", "could not open {}: {}", file.string(),
             opened.error().message());
    // A table or a presentation was never meant to be a PDF.
    const std::string ending = foundation::lower_case(file.extension().string());
    if (opened.error() == Kind::NotPdf && !ending.empty() && ending != ".pdf")
      co_return Err(tr("convert.unsupported", {{"name", name}}));
    co_return Err(document::open_failure(opened.error(), name));
  }
  log_info("pdf_editor::workspace", "opened {} ({} pages)", file.string(), opened->pages->size());
  auto document = make_entity<Document>(*engine, std::move(*opened), name);
  // The same file may have been asked for twice, and opened meanwhile.
  if (auto earlier = show_again()) co_return earlier;
  {
    const tool::AskedBy asked(asked_by);
    window().update([&](Window& window) {
      add_document(document, window);
      if (outdated) replace_tab(outdated.id(), document, window);
    });
  }
  recent_.update([&](RecentFiles& recent) { recent.add(file); });
  add_damage(news, document->state(), name);
  co_return document;
}

Task<Workspace::Opened> Workspace::open_converted(Path file, SharedString asked_by) {
  const SharedString name(file.filename().string());
  SharedString message = tr("convert.unsupported", {{"name", name}});
  auto engine = engine::Engine::global();
  if (!engine) co_return Err(document::open_failure(engine.error(), name));
  std::optional<engine::DocumentSnapshot> opened;
  {
    ui::RunningWork work(
        {.title = tr("convert.running", {{"name", name}}), .window = window(), .can_stop = false});
    auto pdf = co_await lanes.run(Lane::Compute, [file] { return joining::file_as_pdf(file); });
    if (!pdf && pdf.error() == convert::Failure::Damaged)
      message = tr("convert.damaged", {{"name", name}});
    if (!pdf && pdf.error() == convert::Failure::Gone) message = tr("open.gone", {{"name", name}});
    if (!pdf && pdf.error() == convert::Failure::TooLarge)
      message = tr("convert.too_large", {{"name", name}});
    if (!pdf && pdf.error() == convert::Failure::Protected)
      message = tr("convert.protected", {{"name", name}});
    if (pdf)
      if (auto reply = co_await engine->open_bytes(std::string(pdf->view())))
        opened = std::move(*reply);
  }
  if (!opened) co_return Err(message);
  const SharedString new_name(file.stem().string() + ".pdf");
  auto document = make_entity<Document>(*engine, std::move(*opened), new_name);
  document.update([&](Document& it) {
    it.mark_never_saved();
    it.suggest_folder(file.parent_path());
  });
  {
    const tool::AskedBy asked(asked_by);
    window().update([&](Window& window) { add_document(document, window); });
  }
  ui::Notice::show({.text = tr("convert.done", {{"name", new_name}}),
                    .tone = ui::Notice::Tone::Hint,
                    .window = window()});
  co_return document;
}

Task<Result<engine::DocumentSnapshot, EngineError>> Workspace::open_with_password(
    SharedString name, Opener open, SharedString asked_by) {
  PasswordSheet::Question question{.title = tr("password.open", {{"name", name}}),
                                   .detail = with_asker(asked_by, tr("password.open_detail")),
                                   .button = tr("password.open_button")};
  auto sheet = ui::open_sheet<PasswordSheet>(window(), std::move(question));
  const Opening waiting(opening_, -1);  // for the user
  Result<engine::DocumentSnapshot, EngineError> opened = Err(EngineError(Kind::Cancelled));
  while (co_await sheet.answered()) {
    opened = co_await open(sheet->password());
    if (opened || !(opened.error() == Kind::WrongPassword)) break;
    sheet.refuse(tr("password.wrong"));
    opened = Err(EngineError(Kind::Cancelled));
  }
  co_return opened;
}

}  // namespace pdf_editor::workspace
