#include "pdf_editor/sidebar/sidebar.h"

#include "framework/elements.h"
#include "ui/palette.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::sidebar {

using namespace framework;

struct Sidebar::State {
  Entity<viewer::PdfViewer> viewer;
  ScrollHandle scroll;
};

Sidebar::Sidebar(Entity<viewer::PdfViewer> viewer, Window&) : state_(std::make_unique<State>()) {
  observe(viewer, [this] { notify(); });
  state_->viewer = std::move(viewer);
}

Sidebar::~Sidebar() = default;

std::vector<uint64_t> Sidebar::command_pages() const {
  const auto& viewer = state_->viewer;
  const auto& pages = *viewer->document()->pages();
  size_t page = viewer->current_page();
  if (page >= pages.size()) return {};
  return {pages[page].key.id};
}

Element Sidebar::render(Window&) {
  const auto& theme = ui_component::theme::Theme::global();
  auto list = column()
                  .id("pages")
                  .fill()
                  .scroll_y()
                  .track_scroll(state_->scroll)
                  .padding(8)
                  .gap(2)
                  .role(Role::List);
  size_t current = state_->viewer->current_page();
  size_t count = state_->viewer->document()->page_count();
  for (size_t i = 0; i < count; ++i) {
    auto row = framework::row()
                   .id({"page", i})
                   .no_shrink()
                   .height(28)
                   .center()
                   .radius(6)
                   .tabular_figures()
                   .role(Role::ListItem)
                   .hover(style().background(theme.hover()))
                   .on_click([viewer = state_->viewer, i] {
                     viewer.update([i](viewer::PdfViewer& it) { it.scroll_to_page(i); });
                   })
                   .child(SharedString(std::to_string(i + 1)));
    if (i == current) row.background(ui::palette().selected_row);
    list.child(row);
  }
  return list;
}

}  // namespace pdf_editor::sidebar
