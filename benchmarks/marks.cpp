/*
 * Times the movements of a pointer that draws on a page, once with the page empty and once with
 * many marks on it. A second measurement asks the engine for the marks of one page after another
 * in a long document. Both write a text document to the temporary folder, open it and remove the
 * file at once.
 */
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "figures/figures.h"
#include "figures/text_document.h"
#include "framework/testing.h"
#include "pdf_editor/marks/mark_layer.h"
#include "pdf_editor/viewer/page_images.h"
#include "pdf_engine/content/marks/list.h"
#include "ui/gallery/gallery.h"

// Drawing by hand: from a movement of the pointer to the picture that shows it.

using namespace framework;
using namespace pdf_editor;

namespace {

// Puts `marks` rectangles on the only page, starts the drawing tool and times 500 movements
// between one press and one release.
void draw_on(const std::string& name, size_t marks) {
  TestApp desktop;
  ui::gallery::init(false);
  auto engine = *engine::Engine::global();
  const std::filesystem::path file =
      std::filesystem::temp_directory_path() / fmt::format("bench-marks-{}.pdf", getpid());
  write_text_document(file, 1);
  auto opened = engine.open_document(file).wait();
  // Comes before the check, so that a failed opening leaves no file behind either.
  std::filesystem::remove(file);
  // An infinite value is above the limit of 0, so a failure shows as a row with its message and
  // the program ends with 1.
  if (!opened) return figure(opened.error().message(), no_limit, "", 0);
  auto document = make_entity<document::Document>(engine, std::move(*opened), "");
  if (marks > 0) {
    const uint64_t page = document->pages()->front().key.id;
    content::AddMarks edit;
    // A grid with 50 in a row. The last of 2,000 stands at 490, 585, so all of them fit on the
    // page.
    for (size_t i = 0; i < marks; ++i)
      edit.marks.push_back(
          {page, content::marks::Rectangle{
                     {static_cast<float>(i % 50) * 10, static_cast<float>(i / 50) * 15, 8, 8}, 1}});
    auto added = document.update([&](document::Document& it) { return it.apply(std::move(edit)); });
    // The marks must be in the document before the viewer opens on it.
    desktop.wait_until([&] { return !document->is_busy(); });
  }
  // Declared out here because the steps below still need them; the viewer gets only a weak handle
  // to the layer.
  Entity<viewer::PdfViewer> viewer;
  Entity<marks::MarkLayer> layer;
  TestWindow window = desktop.open(
      [&](Window& it) {
        viewer = make_entity<viewer::PdfViewer>(document, it);
        layer = make_entity<marks::MarkLayer>(viewer, it);
        Entity<viewer::PageLayer> shown = layer;
        viewer.update([&](viewer::PdfViewer& view) { view.set_layers({shown.weak()}); });
        return viewer;
      },
      {1920, 1080});
  window.update([&](Window& it) {
    layer.update([&](marks::MarkLayer& marks) { marks.start(marks::MarkTool::Draw, it); });
  });
  // Otherwise the first movements would share their time with pictures of the page that are still
  // on their way.
  desktop.wait_until([&] { return viewer->images()->pending_count() == 0; });

  const Bounds page = window.bounds("page-1");
  auto place = [&](int step) {
    // A spiral around the middle of the page: the radius is 50 plus twice the angle. Step 500 has
    // the angle 25, about four turns, and the radius 100.
    const float angle = static_cast<float>(step) * 0.05f;
    return page.center() + Point{std::cos(angle), std::sin(angle)} * (50 + 0.2f * angle * 10);
  };
  window.press_at(place(0));
  std::vector<double> times;
  for (int step = 1; step <= 500; ++step)
    times.push_back(milliseconds([&] { window.move_to(place(step)); }));
  window.release_at(place(500));
  // The stroke that the release ends may still be on its way into the document.
  desktop.wait_until([&] { return !document->is_busy(); });
  std::ranges::sort(times);
  // Of 500 sorted times this is index 475, with 24 slower ones after it.
  figure(name + ": 95 of 100 movements", times[times.size() * 95 / 100], "ms", 16);
  figure(name + ": half of the movements", times[times.size() / 2], "ms");
}

void drawing() {
  draw_on("drawing on an empty page", 0);
  draw_on("drawing on a page with 2,000 marks", 2000);
}
MEASURE(drawing);

/// Every page that scrolls by is asked for its marks; its picture waits for that.
void listing() {
  auto engine = *engine::Engine::global();
  const std::filesystem::path file =
      std::filesystem::temp_directory_path() / fmt::format("bench-book-{}.pdf", getpid());
  write_text_document(file);
  auto opened = engine.open_document(file).wait();
  std::filesystem::remove(file);
  if (!opened) return figure(opened.error().message(), no_limit, "", 0);
  // The first 200 pages stand for the 2,000. Each answer is awaited before the next question, so
  // the figure is the mean time of one page.
  constexpr int pages = 200;
  const double time = milliseconds([&] {
    for (uint32_t page = 0; page < pages; ++page)
      (void)content::marks::marks_of(engine, opened->document, page).wait();
  });
  figure("marks of a page of 2,000", time / pages, "ms", 1);
}
MEASURE(listing);

}  // namespace
