#include "pdf_engine/export/format.h"

#include <fmt/format.h>

#include <algorithm>

namespace pdf_editor::exports {

namespace fs = std::filesystem;

std::string ending_of(Format format) {
  constexpr const char* endings[] = {".png", ".jpg", ".txt", ".docx", ".csv", ".xlsx", ".pptx"};
  return endings[static_cast<size_t>(format)];
}

std::vector<fs::path> paths_named(const fs::path& folder, const std::string& name,
                                  const std::vector<uint32_t>& pages, size_t page_count,
                                  Format format) {
  const size_t digits = std::max<size_t>(3, std::to_string(page_count).size());
  std::vector<fs::path> paths;
  for (const uint32_t page : pages)
    paths.push_back(folder / fmt::format("{}-{:0{}}{}", name, page + 1, digits, ending_of(format)));
  return paths;
}

std::vector<fs::path> picture_paths(const fs::path& folder, const std::string& name,
                                    const std::vector<uint32_t>& pages, size_t page_count,
                                    Format format) {
  const auto is_taken = [](const fs::path& path) {
    std::error_code unknown;
    return fs::exists(fs::symlink_status(path, unknown));
  };
  for (int copy = 1;; ++copy) {
    const std::string base = copy == 1 ? name : fmt::format("{} ({})", name, copy);
    auto paths = paths_named(folder, base, pages, page_count, format);
    if (std::ranges::none_of(paths, is_taken)) return paths;
  }
}

}  // namespace pdf_editor::exports
