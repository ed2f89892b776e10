#pragma once

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "framework/testing.h"
#include "pdf_editor/document/document.h"
#include "pdf_editor/viewer/page_images.h"
#include "pdf_editor/viewer/pdf_viewer.h"
#include "pdf_engine/small_pdf.h"
#include "ui/gallery/gallery.h"
#include "ui_kit/open_window.h"

namespace pdf_editor::viewer {

/// Square pages that say "Page 1", "Page 2" and so on, with a second line below.
/// The first page has two links: to an address, and to the last page.
inline std::string numbered_pages(size_t count, int side = 612) {
  std::vector<std::string> objects{
      "<< /Type /Catalog /Pages 2 0 R >>", "",
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
      "<< /Type /Annot /Subtype /Link /Rect [72 400 172 420] /Border [0 0 0] "
      "/A << /S /URI /URI (https://example.org/) >> >>",
      fmt::format("<< /Type /Annot /Subtype /Link /Rect [72 360 172 380] /Border [0 0 0] "
                  "/Dest [{} 0 R /Fit] >>",
                  4 + 2 * count)};
  std::string kids;
  for (size_t page = 1; page <= count; ++page) {
    kids += fmt::format("{} 0 R ", objects.size() + 1);
    const std::string text = fmt::format(
        "BT /F 24 Tf 72 512 Td (Page {}) Tj 0 -40 Td (It's a second line, really.) Tj ET", page);
    objects.push_back(fmt::format(
        "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 {1} {1}] /Contents {0} 0 R /Resources << "
        "/Font << /F 3 0 R >> >> {2} >>",
        objects.size() + 2, side, page == 1 ? "/Annots [4 0 R 5 0 R]" : ""));
    objects.push_back(fmt::format("<< /Length {} >>\nstream\n{}\nendstream", text.size(), text));
  }
  objects[1] = fmt::format("<< /Type /Pages /Count {} /Kids [{}] >>", count, kids);
  return pdf::small_pdf(objects);
}

/// A window that shows nothing but a document's pages.
struct OpenViewer {
  explicit OpenViewer(std::string pdf, framework::Size size = {800, 600}) {
    ui::gallery::init(false);
    framework::app().keymap().add(key_bindings());
    auto opened = engine.open_bytes(std::move(pdf)).wait();
    if (!opened) throw std::runtime_error(opened.error().message());
    document = framework::make_entity<document::Document>(engine, *opened, "sample.pdf");
    ui_kit::open_window({.size = size}, [&](framework::Window& it) {
      return viewer = framework::make_entity<PdfViewer>(document, it);
    });
    desktop.settle();
    window = desktop.window();
  }

  template <class F>
  void update(F f) {
    viewer.update(f);
    desktop.settle();
  }
  void finish_pictures() {
    desktop.wait_until([&] { return viewer->images()->pending_count() == 0; });
  }
  /// Text and links come after the pictures.
  void finish_page() {
    finish_pictures();
    EXPECT_TRUE(engine.snapshot(document->engine_id()).wait());  // it answers in order
    desktop.settle();
  }
  /// A point of a page, in points, where the window shows it.
  framework::Point place(size_t page, framework::Point at) const {
    const auto bounds = window->bounds(fmt::format("page-{}", page + 1));
    return bounds.origin + at * viewer->zoom();
  }

  framework::TestApp desktop;
  engine::Engine engine = *engine::Engine::global();
  framework::Entity<document::Document> document;
  framework::Entity<PdfViewer> viewer;
  std::optional<framework::TestWindow> window;
};

}  // namespace pdf_editor::viewer
