#pragma once

#include "pdf_editor/document/document.h"
#include "pdf_editor/find/find_bar.h"
#include "pdf_editor/tool/tool_type.h"
#include "pdf_editor/viewer/pdf_viewer.h"
#include "ui_base/input/state.h"

namespace pdf_editor::workspace {

/// The title bar of the main window, with what is always at hand for a document. What finds no room
/// goes into the More menu.
struct Toolbar {
  framework::Entity<document::Document> document = {};  ///< none: menus only
  framework::Entity<viewer::PdfViewer> viewer = {};
  framework::Entity<ui_base::input::InputBaseState> page_entry = {};  ///< in place of the page
  framework::Entity<find::FindBar> find_bar = {};
  bool is_unsaved = false;
  // What the document does not have yet has steps, too.
  bool can_undo = false, can_redo = false;
  bool sidebar_open = false, tools_open = false, assistant_open = false;
  const tool::ToolType* tool = nullptr;  ///< the open one: the side panels make room for it
  bool shows_pages = true;               ///< to be zoomed and searched; a tool may stand there

  framework::Element render(framework::Window& window) const;
};

/// Which parts a window is wide enough for.
struct ToolbarFit {
  bool zoom_buttons = true, menu_strip = true, undo_redo = true, save_button = true;
  bool zoom_menu = true, find_button = true;
  bool manage_pages_button = true, share_buttons = true, panel_buttons = true;
  bool chip_label = true;
  bool badge = true;  ///< beside the page: the document was changed
};
/// The widths of the parts that depend on language and document.
struct ToolbarWidths {
  float menu_strip = 0, menu_button = 0;
  float center = 0;
  int manage_pages = 0, share = 0, panels = 1;  ///< buttons that there are
  float chip = 0, chip_icon = 0;                ///< that of AI Connect, with and without its label
  float badge = 0;                              ///< its part of the centre
};
/// The centre stays in the middle of the window as long as that is possible at all.
ToolbarFit fit_toolbar(float window_width, const ToolbarWidths& widths);

}  // namespace pdf_editor::workspace
