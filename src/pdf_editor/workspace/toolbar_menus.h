#pragma once

#include "pdf_editor/workspace/toolbar.h"

namespace pdf_editor::workspace {

inline constexpr float zoom_menu_width = 60;
/// The present zoom, with all others behind it.
framework::Element zoom_menu(const framework::Entity<viewer::PdfViewer>& viewer, bool is_available);

/// What found no room in the toolbar, and what is needed less often.
framework::Element more_menu(const ToolbarFit& fit);

}  // namespace pdf_editor::workspace
