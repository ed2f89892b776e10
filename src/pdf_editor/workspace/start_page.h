#pragma once

#include <filesystem>
#include <vector>

#include "framework/element.h"
#include "pdf_editor/previews/recent_previews.h"

namespace pdf_editor::workspace {

/// What the window shows without a document: how to open one.
struct StartPage {
  std::vector<std::filesystem::path> recent;
  framework::Entity<previews::RecentPreviews> previews;
  framework::Element render(framework::Window& window) const;
};

}  // namespace pdf_editor::workspace
