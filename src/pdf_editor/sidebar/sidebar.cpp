#include "pdf_editor/sidebar/sidebar.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/list.h"
#include "ui/segmented.h"
#include "ui_component/scroll_area.h"

namespace pdf_editor::sidebar {

using namespace framework;

Sidebar::Sidebar(Entity<viewer::PdfViewer> viewer, Window&)
    : viewer_(std::move(viewer)),
      images_(viewer_->images()),
      comments_(make_entity<CommentsPanel>(viewer_)) {
  focus_.tab_stop(true);
  outline_focus_.tab_stop(true);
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

Element Sidebar::tabs(Window& window) {
  using ui::components::segmented::SegmentedControl;
  struct Entry {
    SidebarTab tab;
    SharedString name, icon;
  };
  std::vector<Entry> entries{
      {SidebarTab::Thumbnails, tr("sidebar.thumbnails"), "icons/gallery-vertical-end.svg"},
      {SidebarTab::Outline, tr("sidebar.outline"), "icons/list-tree.svg"},
      {SidebarTab::Comments, tr("sidebar.comments"), "icons/message-square-text.svg"}};
  if (outline_.is_empty()) entries.erase(entries.begin() + 1);

  // Some languages have longer words than there is room for.
  constexpr float kRoom = 196, kPadding = 8;
  float wanted = 0;
  for (const Entry& entry : entries) {
    TextRun run = window.text_style().run(entry.name.size());
    run.font.weight = 500;
    wanted += app().text_system().shape_line(entry.name, 12, {&run, 1}).width() + kPadding;
  }
  SegmentedControl control{
      .id = "tabs", .compact = true, .full_width = true, .name = tr("menu.sidebar")};
  for (const Entry& entry : entries) {
    if (wanted <= kRoom)
      control.options.push_back({.label = entry.name});
    else
      control.options.push_back({.icon = entry.icon, .tooltip = ui::Tip{entry.name}});
    if (entry.tab == tab_) control.selected = control.options.size() - 1;
  }
  control.on_change = listener([this, entries](size_t index) { set_tab(entries[index].tab); });
  return row().padding(8).padding_bottom(4).no_shrink().child(std::move(control));
}

bool Sidebar::has_keys(const Window& window) const {
  return focus_.contains_focused(window) || outline_focus_.contains_focused(window) ||
         comments_->focus().contains_focused(window);
}

Element Sidebar::render(Window& window) {
  if (tab_ == SidebarTab::Outline && outline_.is_empty()) tab_ = SidebarTab::Thumbnails;
  auto panel = column().id("sidebar").fill().child(tabs(window));
  if (tab_ == SidebarTab::Comments) return panel.child(comments_);
  return panel.child(tab_ == SidebarTab::Outline ? outline(window) : thumbnails(window));
}

}  // namespace pdf_editor::sidebar
