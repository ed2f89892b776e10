#pragma once

#include "pdf_editor/viewer/pdf_viewer.h"

namespace pdf_editor::sidebar {

/// Page thumbnails and the outline of the viewer's document, beside it. Pages can be selected,
/// dragged to another place, and have a context menu.
class Sidebar : public framework::View {
 public:
  Sidebar(framework::Entity<viewer::PdfViewer> viewer, framework::Window& window);
  ~Sidebar() override;

  /// What page commands work on: the selected pages, in order; the page in view if there are none.
  std::vector<uint64_t> command_pages() const;

  framework::Element render(framework::Window& window) override;

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace pdf_editor::sidebar
