#include "framework/global.h"
#include "framework/window_order.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/bookmarks/bookmarks_window.h"
#include "pdf_editor/tool/tool_type.h"
#include "ui_kit/open_window.h"

namespace pdf_editor::bookmarks {

using namespace framework;

namespace {

struct OpenWindow {
  WindowHandle window;
};

}  // namespace

void show_bookmarks(const Entity<tool::OpenDocuments>& documents) {
  if (const auto* open = find_global<OpenWindow>();
      open && open->window.update([](Window& it) { it.activate(); }))
    return;
  OpenWindow opened;
  const WindowHandle below = app().active_window();  // it shows the documents
  const auto view = ui_kit::open_window<BookmarksWindow>(
      {.title = tr("bookmarks.title"), .size = {340, 460}, .minimum_size = {300, 320}},
      [&](Window& window) {
        opened.window = WindowHandle(window.id());
        keep_above(window, below);
        return make_entity<BookmarksWindow>(documents, window);
      });
  if (view) set_global(std::move(opened));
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
