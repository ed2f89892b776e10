#pragma once

#include "pdf_editor/sidebar/comments.h"
#include "pdf_editor/sidebar/outline.h"
#include "pdf_editor/viewer/page_images.h"
#include "pdf_editor/viewer/pdf_viewer.h"
#include "ui_component/menu/context_menu.h"

namespace pdf_editor::sidebar {

enum class SidebarTab : uint8_t { Thumbnails, Outline, Comments };

/// The panel beside a document's pages: their thumbnails, the outline if there is one, and the
/// comments.
class Sidebar : public framework::View {
 public:
  Sidebar(framework::Entity<viewer::PdfViewer> viewer, framework::Window& window);

  void set_tab(SidebarTab tab);
  SidebarTab tab() const { return tab_; }
  const framework::FocusHandle& focus() const { return focus_; }
  bool has_keys(const framework::Window& window) const;

  /// What page commands work on: the page that stands out here.
  std::vector<uint64_t> command_pages() const;

  framework::Element render(framework::Window& window) override;

 private:
  const framework::Entity<document::Document>& document() const { return viewer_->document(); }
  void on_viewer_changed();
  void show_page(size_t page, framework::Window& window);

  framework::Element tabs(framework::Window& window);
  framework::Element thumbnails(const framework::Window& window);
  std::vector<framework::Element> thumbnail_rows(size_t start, size_t end);
  framework::Element thumbnail(size_t page, const framework::ImagePtr& picture);

  /// Asks for the outline anew; what comes is shown when the document still is the same.
  void load_outline();
  Task<void> receive_outline(engine::Ticket<std::vector<engine::OutlineItem>> ticket);
  framework::Element outline(const framework::Window& window);
  /// Keys in the outline: up, down, and left and right to close and open.
  void on_outline_key(const framework::KeyDownEvent& event, framework::Window& window);
  void show_entry(size_t row);
  framework::Container outline_row(size_t index);

  framework::Entity<viewer::PdfViewer> viewer_;
  framework::Entity<viewer::images::PageImages> images_;
  framework::FocusHandle focus_ = framework::FocusHandle::create();
  framework::ScrollHandle thumbnail_scroll_, outline_scroll_;
  size_t current_page_ = 0;
  bool has_key_focus_ = false;  ///< the thumbnails, in this frame
  ui_component::menu::RowMenus page_menus_;
  SidebarTab tab_ = SidebarTab::Thumbnails;
  framework::Entity<CommentsPanel> comments_;
  OutlineTree outline_;
  size_t outline_row_ = 0;  ///< that keys start from
  framework::FocusHandle outline_focus_ = framework::FocusHandle::create();
  uint64_t outline_state_ = 0;  ///< the state of the document that it was read from
  Task<void> loading_;
};

}  // namespace pdf_editor::sidebar
