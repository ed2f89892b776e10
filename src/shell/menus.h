#pragma once

#include <optional>
#include <vector>

#include "ui_base/global_state.h"

namespace shell::menus {

using ui_base::global_state::Menu;
using ui_base::global_state::MenuItem;

/// What the menus show of the documents.
struct MenuContent {
  std::vector<MenuItem> recent;   ///< recent files
  std::vector<MenuItem> exports;  ///< formats
  std::vector<MenuItem> file_tools, page_tools;
  std::vector<MenuItem> tabs;  ///< open documents
  SharedString undo, redo;     ///< names of the changes; empty when there is none
  bool operator==(const MenuContent&) const = default;
};

/// The application's menus in the present language. Commands that the program does not have are
/// left out.
std::vector<Menu> build_menus(const MenuContent& content);

/// "Undo Rotate Pages", or "Undo" without a name.
SharedString undo_label(const SharedString& change);
SharedString redo_label(const SharedString& change);

/// Builds them and puts them into every window's title bar.
void install_menus(const MenuContent& content);

}  // namespace shell::menus
