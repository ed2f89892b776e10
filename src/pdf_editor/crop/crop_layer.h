#pragma once

#include "pdf_editor/tool/tool_host.h"

namespace pdf_editor::crop {

/// A click beside the text and the marks of a cropped page frames what is left of it, with a button
/// that brings the rest back.
class CropLayer : public viewer::PageLayer {
 public:
  explicit CropLayer(framework::Entity<viewer::PdfViewer> viewer) : viewer_(std::move(viewer)) {}

  framework::Element over_page(const viewer::PagePlace& place, framework::Window& window) override;
  bool click(const viewer::PagePress& at, framework::Window& window) override;
  void leave() override;
  bool dismiss(framework::Window& window) override;

 private:
  void select(std::optional<engine::PageKey> page);
  Task<void> select_cropped(engine::PageKey page);

  framework::Entity<viewer::PdfViewer> viewer_;
  std::optional<engine::PageKey> selected_;  ///< another revision of the page is not framed
  std::optional<engine::PageKey> left_;      ///< by the press that the next click began with
  Task<void> asking_;
};

}  // namespace pdf_editor::crop
