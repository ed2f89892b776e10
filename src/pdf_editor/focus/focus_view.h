#pragma once

#include "framework/image.h"
#include "pdf_editor/tool/open_documents.h"

namespace pdf_editor::focus {

/// One page at a time, as large as the window allows, for reading and presenting. The viewer stays
/// at the page that was shown last.
class FocusView : public framework::View {
 public:
  explicit FocusView(framework::Entity<viewer::PdfViewer> viewer);

  size_t page() const { return page_; }
  framework::Element render(framework::Window& window) override;
  /// Whoever opens another document wants to see that one.
  void close_with_document(const framework::Entity<tool::OpenDocuments>& documents, uint64_t layer);

  /// Has the keys while the view is open; given by the layer that shows it.
  framework::FocusHandle focus;

 private:
  struct PictureKey {
    engine::PageKey page;
    uint32_t width = 0, height = 0;  ///< pixels
    bool operator==(const PictureKey&) const = default;
  };
  const framework::Entity<document::Document>& document() const { return viewer_->document(); }
  void go_to(int64_t page);
  framework::ImagePtr picture_of(const PictureKey& key);
  Task<void> draw(PictureKey key);
  framework::Element page_box(framework::Window& window);
  SharedString page_name() const;
  framework::Element indicator() const;

  framework::Entity<viewer::PdfViewer> viewer_;
  size_t page_;
  uint64_t moves_ = 0;  ///< each shows the page's number again
  std::vector<std::pair<PictureKey, framework::ImagePtr>> pictures_;
  std::optional<PictureKey> drawn_;  ///< what was asked for last
  Task<void> drawing_;
};

/// Opens it over everything in the window.
void show_focus_view(framework::Entity<viewer::PdfViewer> viewer,
                     const framework::WeakEntity<tool::OpenDocuments>& documents,
                     framework::Window& window);

}  // namespace pdf_editor::focus
