#include "pdf_editor/workspace/start_source.h"

#include <algorithm>

#include "foundation/texts.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/export/export.h"
#include "pdf_editor/workspace/tools.h"
#include "pdf_editor/workspace/workspace.h"

namespace pdf_editor::workspace {

using shell::home::FilePreview;

SharedString StartSource::keywords(const std::optional<foundation::TextKey>& search_words) {
  const std::string any = tr("words.any").str();
  return search_words ? tr(*search_words).str() + " " + any : any;
}

std::vector<shell::home::ToolGroup> StartSource::tools() const {
  using tool::ToolGroup;
  const std::pair<ToolGroup, SharedString> headings[] = {
      {ToolGroup::Edit, tr("tools.edit")},
      {ToolGroup::Organise, tr("tools.organise")},
      {ToolGroup::Convert, tr("tools.convert")},
      {ToolGroup::Protect, tr("tools.protect")},
  };
  std::vector<shell::home::ToolGroup> groups;
  for (const auto& [kind, title] : headings) {
    std::vector<const tool::ToolType*> types;
    for (const ToolSection& section : tool_sections())
      std::ranges::copy_if(section.tools, std::back_inserter(types),
                           [&](const tool::ToolType* it) { return it->group == kind; });
    std::ranges::stable_sort(types, {}, &tool::ToolType::place);
    shell::home::ToolGroup group{.title = title};
    for (const tool::ToolType* type : types)
      group.tools.push_back({.id = type->name(),
                             .icon = type->icon,
                             .title = type->name(),
                             .description = type->description ? tr(*type->description) : "",
                             .keywords = keywords(type->search_words),
                             .action = ::pdf::StartTool{type}});
    if (!group.tools.empty()) groups.push_back(std::move(group));
  }
  return groups;
}

std::vector<shell::home::StartEntry> StartSource::tasks() const {
  struct Row {
    const char* id;
    const char* icon;
    foundation::TextKey title, about, search_words;
    const char* tool;
  };
  static constexpr Row rows[] = {
      {"fill-sign", "icons/signature.svg", "task.fill_sign"_text, "task.fill_sign_about"_text,
       "words.fill"_text, "pdf::FillAndSign"},
      {"combine", "icons/combine.svg", "task.combine"_text, "task.combine_about"_text,
       "words.merge"_text, "merge::merge"},
      {"edit-text", "icons/text-cursor-input.svg", "task.edit_text"_text,
       "task.edit_text_about"_text, "words.edit"_text, "content_edit::edit_content"},
      {"compress", "icons/shrink.svg", "task.compress"_text, "task.compress_about"_text,
       "words.compress"_text, "compress::compress"},
      {"word", "icons/file-type.svg", "task.word"_text, "task.word_about"_text, "words.export"_text,
       "exporting::export_pages"},
      {"send-mail", "icons/mail.svg", "task.send"_text, "task.send_about"_text, "words.send"_text,
       "pdf::SendByEmail"},
      {"protect", "icons/lock.svg", "task.protect"_text, "task.protect_about"_text,
       "words.protect"_text, "protect::protect"},
  };
  std::vector<shell::home::StartEntry> entries;
  for (const Row& row : rows)
    if (const tool::ToolType* tool = find_tool(row.tool)) {
      AnyAction action = ::pdf::StartTool{tool};
      // Its sheet would begin with pictures.
      if (tool == &exporting::export_pages) action = ::pdf::ExportAs{exports::Format::Word};
      entries.push_back({.id = SharedString(std::string_view(row.id)),
                         .icon = SharedString(std::string_view(row.icon)),
                         .title = tr(row.title),
                         .description = tr(row.about),
                         .keywords = keywords(row.search_words),
                         .action = std::move(action)});
    }
  return entries;
}

std::vector<shell::home::Sample> StartSource::samples() const {
  return {
      {.id = "form",
       .title = tr("sample.form"),
       .description = tr("sample.form_use"),
       .details = tr("sample.form_details"),
       .file_name = "Membership application.pdf",
       .document = "samples/membership-application.pdf",
       .picture = "samples/membership-application.png"},
      {.id = "report",
       .title = tr("sample.report"),
       .description = tr("sample.report_use"),
       .details = tr_count("sample.pages", 6),
       .file_name = "Annual report 2026.pdf",
       .document = "samples/annual-report.pdf",
       .picture = "samples/annual-report.png"},
      {.id = "agreement",
       .title = tr("sample.agreement"),
       .description = tr("sample.agreement_use"),
       .details = tr("sample.agreement_details"),
       .file_name = "Garden agreement.pdf",
       .document = "samples/garden-agreement.pdf",
       .picture = "samples/garden-agreement.png",
       .companion = {{"Garden agreement, revised.pdf", "samples/garden-agreement-revised.pdf"}}},
      {.id = "invoice",
       .title = tr("sample.invoice"),
       .description = tr("sample.invoice_use"),
       .details = tr_count("sample.pages", 1),
       .file_name = "Invoice 2027-014.pdf",
       .document = "samples/invoice.pdf",
       .picture = "samples/invoice.png"},
      {.id = "leaflet",
       .title = tr("sample.leaflet"),
       .description = tr("sample.leaflet_use"),
       .details = tr_count("sample.pages", 2),
       .file_name = "Open nights.pdf",
       .document = "samples/open-nights.pdf",
       .picture = "samples/open-nights.png"},
      {.id = "scan",
       .title = tr("sample.scan"),
       .description = tr("sample.scan_use"),
       .details = tr("sample.scan_details"),
       .file_name = "Prehistoric times, page 103.pdf",
       .document = "samples/book-page.pdf",
       .picture = "samples/book-page.png"}};
}

void StartSource::prepare_previews(const std::vector<Path>& files) {
  previews_.update([&](previews::RecentPreviews& it) { it.show(files); });
}

FilePreview StartSource::preview(const Path& file) const {
  using State = previews::Preview::State;
  previews::Preview known = previews_->preview(file);
  switch (known.state) {
    case State::Pending:
      return {FilePreview::State::Pending};
    case State::Ready:
      return {FilePreview::State::Ready, known.picture};
    case State::Protected:
      return {FilePreview::State::Protected};
    case State::Failed:
      break;
  }
  return {FilePreview::State::Failed};
}

void StartSource::remove_recent(const Path& file) {
  recent_.update([&](RecentFiles& it) { it.remove(file); });
}

void StartSource::clear_recent() {
  recent_.update([](RecentFiles& it) { it.clear(); });
}

void StartSource::open(const Path& file) {
  workspace_.update([&](Workspace& it) { it.open_files({file}); });
}

framework::AnyAction StartSource::choose_files() const {
  return ::pdf::Open{};
}

}  // namespace pdf_editor::workspace
