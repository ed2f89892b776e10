#pragma once

#include "pdf_editor/organizer/page_grid.h"
#include "pdf_editor/tool/tool_type.h"

namespace pdf_editor::organizer {

/// "Manage pages": all pages in place of the viewer, and what can be done with the chosen ones.
class PageOrganizer : public tool::Tool {
 public:
  explicit PageOrganizer(const tool::ToolContext& context);

  framework::Entity<framework::View> instead_of_pages() const override { return grid_; }
  void show_page(size_t page) override {
    grid_.update([&](PageGrid& it) { it.choose(page); });
  }
  std::optional<engine::PageIds> command_pages() const override {
    return grid_->selection().in_order();
  }
  bool takes_files(framework::Point place) const override { return grid_->covers(place); }
  framework::Element render(framework::Window& window) override;

 private:
  framework::Element summary() const;

  framework::Entity<viewer::PdfViewer> viewer_;
  framework::Entity<PageGrid> grid_;
};

extern const tool::ToolType organizer;

}  // namespace pdf_editor::organizer
