#pragma once

#include <deque>
#include <filesystem>
#include <map>
#include <vector>

#include "framework/entity.h"
#include "framework/image.h"
#include "pdf_editor/previews/stored_pictures.h"

namespace pdf_editor::previews {

struct Preview {
  enum class State : uint8_t { Pending, Ready, Protected, Failed } state = State::Pending;
  framework::ImagePtr picture;  ///< the whole first page, once it is ready
};

/// Small pictures of files that are not open. It notifies when one is there.
class RecentPreviews : public framework::Model {
 public:
  static constexpr uint32_t width = 232;

  /// Makes the pictures that are missing, and anew those of files that have changed; all others are
  /// forgotten.
  void show(const std::vector<std::filesystem::path>& files);

  Preview preview(const std::filesystem::path& file) const;

 private:
  struct Known {
    Preview preview;
    std::optional<FileVersion> version;  ///< what the preview shows, or will show
  };
  struct Undrawn {
    std::filesystem::path file;
    FileVersion version;
  };

  Task<void> look(std::filesystem::path file);
  /// One after the other: each takes as much memory as its file.
  Task<void> draw_waiting();
  void settle(const std::filesystem::path& file, std::optional<FileVersion> version,
              Preview preview);

  std::map<std::filesystem::path, Known> known_;
  std::deque<Undrawn> waiting_;
  Task<void> drawing_;
};

}  // namespace pdf_editor::previews
