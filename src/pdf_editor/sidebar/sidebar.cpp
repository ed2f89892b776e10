#include "pdf_editor/sidebar/sidebar.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/list.h"
#include "ui/segmented.h"
#include "ui_component/scroll_area.h"

namespace pdf_editor::sidebar {

using namespace framework;

Sidebar::Sidebar(Entity<viewer::PdfViewer> viewer, Window&)
    : viewer_(std::move(viewer)), images_(viewer_->images()) {
  current_page_ = viewer_->current_page();
  observe(viewer_, [this] { on_viewer_changed(); });
  observe(images_, [this] { notify(); });
  observe(document(), [this] {
    if (document()->state().number != outline_state_) load_outline();
    notify();
  });
  load_outline();
}

void Sidebar::set_tab(SidebarTab tab) {
  tab_ = tab;
  notify();
}

std::vector<uint64_t> Sidebar::command_pages() const {
  const auto& pages = *document()->pages();
  if (current_page_ >= pages.size()) return {};
  return {pages[current_page_].key.id};
}

void Sidebar::on_viewer_changed() {
  size_t page = viewer_->current_page();
  if (page == current_page_) return;
  current_page_ = page;
  thumbnail_scroll_.show_child(page);
  notify();
}

void Sidebar::show_page(size_t page, Window& window) {
  viewer_.update([&](viewer::PdfViewer& it) { it.scroll_to_page(page); });
  current_page_ = page;
  thumbnail_scroll_.show_child(page);
  focus_.focus(window);
  notify();
}

Element Sidebar::tabs() {
  using ui::components::segmented::SegmentedControl;
  return row().padding(8).padding_bottom(4).no_shrink().child(SegmentedControl{
      .id = "tabs",
      .options = {{tr("sidebar.thumbnails")}, {tr("sidebar.outline")}},
      .selected = static_cast<size_t>(tab_),
      .compact = true,
      .full_width = true,
      .name = tr("menu.sidebar"),
      .on_change = listener([this](size_t tab) { set_tab(static_cast<SidebarTab>(tab)); })});
}

Element Sidebar::render(Window&) {
  if (outline_.is_empty()) tab_ = SidebarTab::Thumbnails;
  auto panel = column().id("sidebar").fill();
  if (!outline_.is_empty()) panel.child(tabs());
  return panel.child(tab_ == SidebarTab::Outline ? outline() : thumbnails());
}

}  // namespace pdf_editor::sidebar
