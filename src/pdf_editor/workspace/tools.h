#pragma once

#include "pdf_editor/tool/tool_host.h"

namespace pdf_editor::workspace {

/// One titled group of the tool panel.
struct ToolSection {
  foundation::TextKey title;
  std::vector<const tool::ToolType*> tools;
};
/// All that tool_list.h names.
const std::vector<ToolSection>& tool_sections();
/// By its command or its constant, "pdf::Print" or "sign::check_signatures"; null if there is none.
const tool::ToolType* find_tool(std::string_view name);

/// What lies over the pages of each document, the lowest first.
std::vector<tool::LayerPtr> make_layers(const framework::Entity<viewer::PdfViewer>& viewer,
                                        framework::Window& window);

}  // namespace pdf_editor::workspace
