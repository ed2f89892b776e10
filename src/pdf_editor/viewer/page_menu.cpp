#include "pdf_editor/viewer/page_menu.h"

#include "foundation/texts.h"
#include "pdf_editor/actions/actions.h"

namespace pdf_editor::viewer {

void fill_page_menu(ui_component::menu::PopupMenu& menu, framework::Window&) {
  menu.item({.label = tr("menu.rotate_left"), .action = ::pdf::RotateLeft{}})
      .item({.label = tr("menu.rotate_right"), .action = ::pdf::RotateRight{}})
      .separator()
      .item({.label = tr("menu.duplicate_pages"), .action = ::pdf::DuplicatePages{}})
      .item({.label = tr("menu.insert_blank_page"), .action = ::pdf::InsertBlankPage{}})
      .item({.label = tr("menu.insert_from_file"), .action = ::pdf::InsertFromFile{}})
      .item({.label = tr("menu.extract_pages"), .action = ::pdf::ExtractPages{}})
      .separator()
      .item({.label = tr("menu.delete_pages"), .action = ::pdf::DeletePages{}});
}

}  // namespace pdf_editor::viewer
