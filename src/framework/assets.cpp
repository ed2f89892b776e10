#include <algorithm>

#include "framework/embedded_assets.h"
#include "framework/image.h"

namespace framework {
namespace {

std::span<const EmbeddedAsset> embedded_from(std::string_view path) {
  std::span<const EmbeddedAsset> all = embedded_assets();
  return {std::ranges::lower_bound(all, path, {}, &EmbeddedAsset::path), all.end()};
}

}  // namespace

std::optional<std::string_view> load_asset(std::string_view path) {
  std::span<const EmbeddedAsset> rest = embedded_from(path);
  if (rest.empty() || rest.front().path != path) return std::nullopt;
  return rest.front().data;
}

std::vector<SharedString> list_assets(std::string_view prefix) {
  std::vector<SharedString> paths;
  for (const EmbeddedAsset& asset : embedded_from(prefix)) {
    if (!asset.path.starts_with(prefix)) break;
    paths.emplace_back(asset.path);
  }
  return paths;
}

}  // namespace framework
