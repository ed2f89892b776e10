#include <algorithm>
#include <mutex>
#include <set>

#include "framework/embedded_assets.h"
#include "framework/image.h"

namespace framework {
namespace {

struct Sources {
  std::mutex mutex;
  std::vector<std::shared_ptr<const AssetSource>> added;
};
Sources& sources() {
  static Sources instance;
  return instance;
}

std::vector<std::shared_ptr<const AssetSource>> added_sources() {
  std::lock_guard lock(sources().mutex);
  return sources().added;
}

std::span<const EmbeddedAsset> embedded_from(std::string_view path) {
  std::span<const EmbeddedAsset> all = embedded_assets();
  auto first =
      std::lower_bound(all.begin(), all.end(), path,
                       [](const EmbeddedAsset& a, std::string_view p) { return a.path < p; });
  return {first, all.end()};
}

}  // namespace

void add_asset_source(std::shared_ptr<const AssetSource> source) {
  std::lock_guard lock(sources().mutex);
  sources().added.push_back(std::move(source));
}

std::optional<std::string_view> load_asset(std::string_view path) {
  auto added = added_sources();
  for (auto source = added.rbegin(); source != added.rend(); ++source)
    if (std::optional<std::string_view> found = (*source)->load(path)) return found;
  std::span<const EmbeddedAsset> rest = embedded_from(path);
  if (rest.empty() || rest.front().path != path) return std::nullopt;
  return rest.front().data;
}

std::vector<SharedString> list_assets(std::string_view prefix) {
  std::set<SharedString> paths;
  for (const auto& source : added_sources())
    for (SharedString& path : source->list(prefix)) paths.insert(std::move(path));
  for (const EmbeddedAsset& asset : embedded_from(prefix)) {
    if (!asset.path.starts_with(prefix)) break;
    paths.insert(SharedString(asset.path));
  }
  return {paths.begin(), paths.end()};
}

}  // namespace framework
