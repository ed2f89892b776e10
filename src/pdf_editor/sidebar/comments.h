#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "framework/list.h"
#include "pdf_editor/viewer/pdf_viewer.h"
#include "ui_component/menu/context_menu.h"

namespace pdf_editor::sidebar {

/// Right of a list's rows: the scrollbar lies over them.
inline constexpr float kBesideScrollbar = 11;

/// The document's comments and other marks, page after page. One that is chosen is shown on its
/// page; `pdf::DeleteMark` then removes it. They are listed only while somebody looks.
class CommentsPanel : public framework::View {
 public:
  explicit CommentsPanel(framework::Entity<viewer::PdfViewer> viewer);

  const framework::FocusHandle& focus() const { return focus_; }

  framework::Element render(framework::Window& window) override;

 private:
  using Mark = content::marks::MarkEntry;
  void refresh();
  Task<void> receive(engine::Ticket<std::vector<Mark>> listing);
  void show(size_t index);
  void step(int by);
  std::optional<size_t> selected() const;
  framework::Element row_of(size_t index);

  framework::Entity<viewer::PdfViewer> viewer_;
  std::vector<Mark> marks_;
  framework::ListState list_{0};
  /// From here the arrow keys go on, also when it was deleted.
  std::optional<std::pair<viewer::PdfViewer::MarkId, size_t>> last_chosen_;
  engine::PageTable listed_;  ///< the pages that the list was asked for
  Task<void> listing_;
  framework::FocusHandle focus_ = framework::FocusHandle::create();
  ui_component::menu::RowMenus menus_;
};

}  // namespace pdf_editor::sidebar
