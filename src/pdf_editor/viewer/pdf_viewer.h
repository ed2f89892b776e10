#pragma once

#include <optional>

#include "framework/window.h"
#include "pdf_editor/document/document.h"

namespace pdf_editor::viewer {

enum class ZoomMode : uint8_t { Automatic, FitWidth, FitPage, ActualSize, Custom };

/// The page in view, the zoom or the selection changed; also while scrolling.
struct ViewChanged {};
/// A press on a link: ask before an address is opened.
struct LinkPressed {
  std::string uri;
};

/// Shows a document's pages one below the other: scrolling, zoom, text selection, links.
class PdfViewer : public framework::View {
 public:
  PdfViewer(framework::Entity<document::Document> document, framework::Window& window);
  ~PdfViewer() override;

  const framework::Entity<document::Document>& document() const;
  const framework::FocusHandle& focus() const;

  size_t current_page() const;  ///< the page in view, from 0
  /// Brings the page's top, or the place on it (points from its top left corner), to the view's
  /// top.
  void scroll_to_page(size_t page, std::optional<framework::Point> place = {});

  float zoom() const;  ///< 1 is 100 %: as large as on paper
  ZoomMode zoom_mode() const;
  void set_zoom_mode(ZoomMode mode);
  void set_zoom(float zoom);
  void zoom_in();
  void zoom_out();

  bool has_selection() const;
  /// The selected text; asks the engine for pages whose text is not here yet.
  Task<std::string> selected_text() const;

  /// The tab is no longer shown: its pictures are given back.
  void park();

  framework::Element render(framework::Window& window) override;

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace pdf_editor::viewer
