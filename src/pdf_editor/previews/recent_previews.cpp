#include "pdf_editor/previews/recent_previews.h"

#include <algorithm>

#include "framework/app.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::previews {

using framework::app;
using State = Preview::State;
namespace fs = std::filesystem;

Preview RecentPreviews::preview(const fs::path& file) const {
  auto found = known_.find(file);
  return found == known_.end() ? Preview() : found->second.preview;
}

void RecentPreviews::show(const std::vector<fs::path>& files) {
  std::erase_if(known_,
                [&](const auto& it) { return std::ranges::find(files, it.first) == files.end(); });
  for (const fs::path& file : files) {
    auto& loading = known_[file].loading;
    if (!loading || loading.is_finished()) loading = spawn(load(file));
  }
}

Task<void> RecentPreviews::load(fs::path file) {
  auto version = co_await app().background([file] { return FileVersion::of(file); });
  const Known& known = known_[file];
  if (known.preview.state != State::Pending && known.version == version) co_return;
  Preview preview{State::Failed, nullptr};
  if (version) preview = co_await make(file, *version);
  known_[file].preview = std::move(preview);
  known_[file].version = version;
  notify();
}

Task<Preview> RecentPreviews::make(fs::path file, FileVersion version) {
  auto picture = co_await app().background([=] { return load_picture(file, version); });
  if (!picture) {
    auto engine = engine::Engine::global();
    if (!engine) co_return Preview{State::Failed, nullptr};
    auto drawn = co_await engine->render_first_page(file, width);
    if (!drawn) {
      bool is_protected = drawn.error() == engine::EngineError::Kind::PasswordProtected;
      co_return Preview{is_protected ? State::Protected : State::Failed, nullptr};
    }
    picture = Picture{drawn->width, drawn->height, std::move(drawn->pixels)};
    app().background([=, copy = *picture] { store_picture(file, version, copy); }).detach();
  }
  auto image =
      framework::Image::create(static_cast<int>(picture->width), static_cast<int>(picture->height),
                               std::move(picture->pixels), true);
  co_return Preview{image ? State::Ready : State::Failed, image};
}

}  // namespace pdf_editor::previews
