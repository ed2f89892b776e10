#pragma once

#include "ui_component/menu/popup_menu.h"

namespace pdf_editor::viewer {

/// The menu of a page among others: what can be done with the pages that commands work on.
void fill_page_menu(ui_component::menu::PopupMenu& menu, framework::Window& window);

}  // namespace pdf_editor::viewer
