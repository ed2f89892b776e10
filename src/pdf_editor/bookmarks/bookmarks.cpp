#include "framework/window_order.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/bookmarks/bookmarks_window.h"
#include "pdf_editor/tool/tool_type.h"
#include "ui_kit/open_window.h"

namespace pdf_editor::bookmarks {

using namespace framework;

void show_bookmarks(const Entity<tool::OpenDocuments>& documents) {
  const WindowHandle below = app().active_window();  // it shows the documents
  ui_kit::open_only_window<BookmarksWindow>(
      {.title = tr("bookmarks.title"), .size = {340, 460}, .minimum_size = {300, 320}},
      [&](Window& window) {
        keep_above(window, below);
        return make_entity<BookmarksWindow>(documents, window);
      });
}

extern const tool::ToolType bookmarks;
const tool::ToolType bookmarks{.title = "menu.bookmarks"_text,
                               .icon = "icons/bookmark.svg",
                               .needs = {},
                               .action = ::pdf::ShowBookmarks{},
                               .run = [](const tool::ToolContext& context) {
                                 if (auto documents = context.documents.upgrade())
                                   show_bookmarks(documents);
                               }};

}  // namespace pdf_editor::bookmarks
