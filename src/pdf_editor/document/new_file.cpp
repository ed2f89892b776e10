#include "pdf_editor/document/new_file.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/app.h"
#include "platform/folders.h"
#include "ui_component/dialog/dialog.h"

namespace pdf_editor::document {

using namespace framework;
using Button = PromptOptions::Button;
namespace fs = std::filesystem;

namespace {

struct Target {
  fs::path path;
  bool ending_added = false;
  bool exists = false;
};

std::string lower(std::string text) {
  std::ranges::transform(text, text.begin(), [](unsigned char c) { return std::tolower(c); });
  return text;
}

/// "report" becomes "report.pdf", which may name a file that the dialog did not ask about. A link
/// stays, and what it leads to is written.
Target complete(fs::path chosen, const std::string& ending) {
  Target target;
  if (!has_file_ending(chosen) && lower(chosen.extension().string()) != ending) {
    chosen += ending;
    target.ending_added = true;
  }
  std::error_code error;
  target.path = fs::weakly_canonical(chosen, error);
  if (error) target.path = chosen;
  target.exists = fs::exists(target.path, error);
  return target;
}

}  // namespace

bool has_file_ending(const fs::path& name) {
  constexpr std::string_view known[] = {
      ".pdf", ".txt", ".text", ".md",   ".rtf",  ".doc", ".docx", ".odt",  ".xls",  ".xlsx",
      ".ods", ".csv", ".ppt",  ".pptx", ".odp",  ".htm", ".html", ".xml",  ".json", ".epub",
      ".ps",  ".eps", ".png",  ".jpg",  ".jpeg", ".gif", ".tif",  ".tiff", ".bmp",  ".webp",
      ".svg", ".zip", ".bak",  ".tmp",  ".old",  ".fdf", ".xfdf", ".ai",   ".indd", ".log"};
  return std::ranges::find(known, lower(name.extension().string())) != std::end(known);
}

fs::path folder_for_new_files(fs::path source) {
  const bool is_ours = source.string().starts_with((platform::data_folder() / "").string());
  return source.empty() || is_ours ? platform::documents_folder() : source;
}

Task<std::optional<fs::path>> ask_for_new_file(WindowHandle window, fs::path folder,
                                               std::string name, FileKind kind,
                                               SharedString title) {
  if (!has_file_ending(name) && !name.ends_with(kind.ending)) name += kind.ending;
  std::string upper = kind.ending;
  std::ranges::transform(upper, upper.begin(), [](unsigned char c) { return std::toupper(c); });
  SaveDialogOptions options{.title = title.str(),
                            .folder = folder_for_new_files(std::move(folder)),
                            .name = std::move(name),
                            .filters = {{kind.name.str(), {"*" + kind.ending, "*" + upper}}}};
  Task<std::optional<fs::path>> choice;
  if (!window.update([&](Window& it) { choice = it.prompt_for_new_path(std::move(options)); }))
    co_return std::nullopt;
  auto chosen = co_await std::move(choice);
  if (!chosen) co_return std::nullopt;

  Target target = co_await app().background(
      [chosen, ending = kind.ending] { return complete(*chosen, ending); });
  if (target.ending_added && target.exists) {
    PromptOptions question{
        .level = PromptOptions::Level::Warning,
        .message = tr("save.replace", {{"name", target.path.filename().string()}}).str(),
        .detail = tr("save.replace_detail").str(),
        .buttons = {{Button::Kind::Cancel, tr("common.cancel").str()},
                    {Button::Kind::Default, tr("save.replace_button").str()}}};
    if (co_await ui_component::dialog::ask(std::move(question), window) != 1u)
      co_return std::nullopt;
  }
  co_return target.path;
}

ui::Notice written_notice(const Document& document, SharedString text, fs::path file) {
  return with_prepared(
      document, {.text = std::move(text),
                 .action = ui::Notice::Action{tr("common.show"),
                                              [file] { app().platform().reveal_file(file); }},
                 .tone = ui::Notice::Tone::Done});
}

ui::Notice with_prepared(const Document& document, ui::Notice notice) {
  const SharedString prepared = document.prepared();
  if (prepared.empty()) return notice;
  notice.title = std::exchange(notice.text, prepared);
  notice.tone = ui::Notice::Tone::Warning;
  return notice;
}

}  // namespace pdf_editor::document
