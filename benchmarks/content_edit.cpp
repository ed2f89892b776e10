/*
 * Shows a document of one page in a test window, clicks into its text and times 60 key presses one
 * by one. The window is built from a viewer with the edit tool set on it. Two waits come before
 * the typing, one for the page images and one for the text editor, so that neither is counted as
 * part of a key press.
 */
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "figures/figures.h"
#include "figures/text_document.h"
#include "framework/testing.h"
#include "pdf_editor/content_edit/edit_tool.h"
#include "pdf_editor/viewer/page_images.h"
#include "ui/gallery/gallery.h"

// Typing on a page: from the key to the picture that shows the letter.

using namespace framework;
using namespace pdf_editor;

namespace {

void typing_on_a_page() {
  TestApp desktop;
  ui::gallery::init(false);
  auto engine = *engine::Engine::global();
  const std::filesystem::path file =
      std::filesystem::temp_directory_path() / fmt::format("bench-typing-{}.pdf", getpid());
  write_text_document(file, 1);
  auto opened = engine.open_document(file).wait();
  std::filesystem::remove(file);
  if (!opened) return figure(opened.error().message(), no_limit, "", 0);
  auto document = make_entity<document::Document>(engine, std::move(*opened), "");
  Entity<viewer::PdfViewer> viewer;
  Entity<content_edit::EditTool> tool;
  TestWindow window = desktop.open(
      [&](Window& it) {
        viewer = make_entity<viewer::PdfViewer>(document, it);
        tool = make_entity<content_edit::EditTool>(viewer);
        Entity<viewer::PageLayer> shown = tool;
        viewer.update([&](viewer::PdfViewer& view) { view.set_tool(shown.weak()); });
        return viewer;
      },
      {1920, 1080});
  desktop.wait_until([&] { return viewer->images()->pending_count() == 0; });
  // A spot in the coordinates of the page; window_bounds turns it into those of the window for the
  // click.
  const engine::Rect word{100, 40, 1, 1};
  window.click(viewer->window_bounds(0, word).center());
  desktop.wait_until([&] { return window.has("text-editor"); });

  std::vector<double> times;
  // The sixth key of each group is a space, at i = 5, 11 and so on, which makes ten words of five
  // letters.
  for (int i = 0; i < 60; ++i)
    times.push_back(milliseconds([&] { window.type(i % 6 == 5 ? " " : "x"); }));
  figure("the first letter typed on a page", times.front(), "ms", 16);
  // Sorting loses the order of typing, so the first letter is reported before it. Afterwards index
  // 30 is the median and index 60 * 95 / 100 = 57 the slow end.
  std::ranges::sort(times);
  figure("half of the letters", times[times.size() / 2], "ms", 16);
  // Every now and then a word goes to the next row, and all 42 rows of the text with it.
  figure("95 of 100 letters", times[times.size() * 95 / 100], "ms");
}
MEASURE(typing_on_a_page);

}  // namespace
