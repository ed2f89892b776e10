#pragma once

#include "pdf_editor/organizer/page_selection.h"
#include "pdf_editor/viewer/page_images.h"
#include "pdf_editor/viewer/pdf_viewer.h"
#include "ui_base/auto_scroll.h"
#include "ui_component/menu/context_menu.h"

namespace pdf_editor::organizer {

/// A page was opened by a double click or Enter.
struct PageOpened {
  size_t page = 0;
};

/// All pages of a document side by side, to be chosen and dragged to other places.
class PageGrid : public framework::View {
 public:
  explicit PageGrid(framework::Entity<viewer::PdfViewer> viewer);
  ~PageGrid() override;

  const PageSelection& selection() const { return selection_; }
  /// That of the viewer, whose place it takes: who gives the keys back to the pages means these.
  const framework::FocusHandle& focus() const { return viewer_->focus(); }
  void choose_all();
  void choose(size_t page);
  bool covers(framework::Point point) const { return scroll_.viewport().contains(point); }

  framework::Element render(framework::Window& window) override;

 private:
  const framework::Entity<document::Document>& document() const { return viewer_->document(); }
  void follow_document();
  void with_keys(framework::Container& grid);
  void move_cursor(int64_t step, bool extend);
  void show_cursor();
  void set_width(float width);

  std::vector<framework::Element> rows(size_t first, size_t end, framework::Window& window);
  framework::Element cell(size_t page, const framework::ImagePtr& image, bool ends_row,
                          framework::Window& window);
  framework::Element drop_line(size_t page, bool ends_row) const;

  void drag_over_cell(size_t page, framework::Point pointer, const framework::Bounds& cell);
  void drag_over_grid(framework::Point pointer);
  engine::InsertPosition take_drop_place();
  void move_here(uint64_t dragged);
  void insert_here(std::vector<std::filesystem::path> files);

  framework::Entity<viewer::PdfViewer> viewer_;
  framework::Entity<viewer::images::PageImages> images_;
  PageSelection selection_;
  framework::ScrollHandle scroll_;
  ui_base::auto_scroll::AutoScroll auto_scroll_;
  ui_component::menu::RowMenus menus_;
  float width_ = 0;  ///< of the grid in the last frame
  size_t columns_ = 1;
  std::optional<size_t> drop_place_;  ///< what is dragged would land before this page
};

}  // namespace pdf_editor::organizer
