#include "pdf_editor/workspace/start_source.h"

#include "pdf_editor/actions/actions.h"
#include "pdf_editor/workspace/workspace.h"

namespace pdf_editor::workspace {

using shell::home::FilePreview;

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
