#pragma once

#include <fmt/format.h>

#include <fstream>

#include "framework/testing.h"
#include "pdf_editor/document/document.h"
#include "pdf_editor/viewer/pdf_viewer.h"
#include "pdf_engine/small_pdf.h"
#include "ui/gallery/gallery.h"

namespace pdf_editor::viewer {

/// Pages of 612 x 792 points that say "Page 1", "Page 2" and so on, with a second line below.
/// The first page has links: to the third page, and to an address.
inline std::string numbered_pages(size_t count, std::string_view page_entries = "") {
  std::vector<std::string> objects{
      "<< /Type /Catalog /Pages 2 0 R >>", "",
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
      "<< /Type /Annot /Subtype /Link /Rect [72 600 172 620] /Border [0 0 0] "
      "/A << /S /URI /URI (https://example.org/) >> >>",
      fmt::format("<< /Type /Annot /Subtype /Link /Rect [72 560 172 580] /Border [0 0 0] "
                  "/Dest [{} 0 R /Fit] >>",
                  count > 2 ? 10 : 6)};
  std::string kids;
  for (size_t page = 1; page <= count; ++page) {
    kids += fmt::format("{} 0 R ", objects.size() + 1);
    const std::string text = fmt::format(
        "BT /F 24 Tf 72 700 Td (Page {}) Tj 0 -40 Td (It's a second line, really.) Tj ET", page);
    objects.push_back(fmt::format(
        "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 612 792] /Contents {} 0 R /Resources << "
        "/Font << /F 3 0 R >> >> {} {} >>",
        objects.size() + 2, page == 1 ? "/Annots [4 0 R 5 0 R]" : "", page_entries));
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
    window = desktop.open(
        [&](framework::Window& it) {
          viewer = framework::make_entity<PdfViewer>(document, it);
          return viewer;
        },
        size);
  }

  template <class F>
  void update(F f) {
    viewer.update(f);
    desktop.settle();
  }

  framework::TestApp desktop;
  engine::Engine engine = *engine::Engine::global();
  framework::Entity<document::Document> document;
  framework::Entity<PdfViewer> viewer;
  std::optional<framework::TestWindow> window;
};

}  // namespace pdf_editor::viewer
