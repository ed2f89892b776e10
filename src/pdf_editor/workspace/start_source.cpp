#include "pdf_editor/workspace/start_source.h"

#include "foundation/texts.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/workspace/tools.h"
#include "pdf_editor/workspace/workspace.h"

namespace pdf_editor::workspace {

using shell::home::FilePreview;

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
    shell::home::ToolGroup group{.title = title};
    for (const ToolSection& section : tool_sections())
      for (const tool::ToolType* type : section.tools)
        if (type->group == kind)
          group.tools.push_back({.id = type->name(),
                                 .icon = type->icon,
                                 .title = type->name(),
                                 .description = type->description ? tr(*type->description) : "",
                                 .action = type->command()});
    if (!group.tools.empty()) groups.push_back(std::move(group));
  }
  return groups;
}

std::vector<shell::home::Sample> StartSource::samples() const {
  return {{.id = "report",
           .title = tr("sample.report"),
           .description = tr("sample.report_about"),
           .details = tr_count("sample.pages", 6),
           .file_name = "Annual report 2026.pdf",
           .document = "samples/annual-report.pdf",
           .picture = "samples/annual-report.png"},
          {.id = "agreement",
           .title = tr("sample.agreement"),
           .description = tr("sample.agreement_about"),
           .details = tr_count("sample.pages", 2),
           .file_name = "Garden agreement.pdf",
           .document = "samples/garden-agreement.pdf",
           .picture = "samples/garden-agreement.png"}};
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
