#pragma once

#include <filesystem>
#include <vector>

#include "framework/entity.h"

namespace pdf_editor::workspace {

/// The files that were opened or saved last, the newest first, as many as the user wants to see.
/// Every change is kept for the next start.
class RecentFiles : public framework::Model {
 public:
  explicit RecentFiles(std::vector<std::filesystem::path> files);

  const std::vector<std::filesystem::path>& files() const { return files_; }
  void add(const std::filesystem::path& file);
  void remove(const std::filesystem::path& file);
  void clear() { replace({}); }

 private:
  void replace(std::vector<std::filesystem::path> files);
  void apply_limit();
  /// Forgets files that were deleted or moved.
  Task<void> check(std::vector<std::filesystem::path> files);

  std::vector<std::filesystem::path> files_;
};

}  // namespace pdf_editor::workspace
