#pragma once

#include <span>
#include <string_view>

namespace framework {

/// A file of assets/ that the build compiled in.
struct EmbeddedAsset {
  std::string_view path, data;
};
std::span<const EmbeddedAsset> embedded_assets();  ///< sorted by path

}  // namespace framework
