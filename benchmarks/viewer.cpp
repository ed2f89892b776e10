/*
 * Opens a long document in one window and measures, in this order, the opening, scrolling over
 * pages seen before, scrolling over new ones, the wait until those are sharp, and the memory in
 * use. All steps share one viewer and its pictures, so each starts from what the one before has
 * left behind.
 */
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>

#include "figures/figures.h"
#include "figures/text_document.h"
#include "framework/testing.h"
#include "pdf_editor/viewer/page_images.h"
#include "pdf_editor/viewer/pdf_viewer.h"
#include "ui/gallery/gallery.h"

// Reading a document of 3,000 pages in a window of 1920 x 1080 pixels. A frame is everything
// between a turn of the wheel and the finished picture; what the engine draws meanwhile on its own
// thread is no part of it.

using namespace framework;
using namespace pdf_editor;

namespace {

constexpr uint32_t page_count = 3000;

// A point in time, to be subtracted from a later one; alone it means nothing. The function of the
// same name in the header takes what it should time.
double milliseconds() {
  return std::chrono::duration<double, std::milli>(
             std::chrono::steady_clock::now().time_since_epoch())
      .count();
}

// The first two numbers in the file are the whole and the resident size, in memory pages: 51,200
// resident pages of 4,096 bytes are 200 MB.
double megabytes_in_use() {
  size_t pages = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> pages >> resident;
  return static_cast<double>(resident * static_cast<size_t>(sysconf(_SC_PAGESIZE))) / (1 << 20);
}

// Collects the times of single frames. `tell` sorts them in place and needs at least one.
struct Frames {
  std::vector<double> times;

  template <class F>
  void add(F frame) {
    const double start = milliseconds();
    frame();
    times.push_back(milliseconds() - start);
  }
  void tell(const std::string& name) {
    std::ranges::sort(times);
    // With 400 frames this is index 380, so 19 slower ones are left out.
    figure(name + ": 95 of 100 frames", times[times.size() * 95 / 100], "ms", 16);
    figure(name + ": half of the frames", times[times.size() / 2], "ms");
  }
};

void reading() {
  const std::filesystem::path file =
      std::filesystem::temp_directory_path() / fmt::format("bench-viewer-{}.pdf", getpid());
  write_text_document(file, page_count);

  TestApp desktop;
  ui::gallery::init(false);
  auto engine = *engine::Engine::global();
  // Starts before the document is opened, so the figure holds the opening, the window and the
  // first picture.
  double start = milliseconds();
  auto opened = engine.open_document(file).wait();
  std::filesystem::remove(file);
  if (!opened) return figure(opened.error().message(), no_limit, "", 0);
  auto document = make_entity<document::Document>(engine, std::move(*opened), "");
  Entity<viewer::PdfViewer> viewer;
  TestWindow window = desktop.open(
      [&](Window& it) { return viewer = make_entity<viewer::PdfViewer>(document, it); },
      {1920, 1080});
  // Keeps the desktop running until no picture is pending; scrolling alone does not wait for them.
  auto finish_pictures = [&] {
    desktop.wait_until([&] { return viewer->images()->pending_count() == 0; });
  };
  finish_pictures();
  figure("opened, first page sharp", milliseconds() - start, "ms", 1000);

  auto go_to = [&](size_t page) {
    viewer.update([&](viewer::PdfViewer& it) { it.scroll_to_page(page); });
    desktop.settle();
  };
  auto turn_wheel = [&](float pixels) { window.wheel("pdf-viewer", {0, pixels}); };

  // 25 pages there and back, as often as it takes to pass 200.
  for (size_t page = 0; page < 25; ++page) go_to(page), finish_pictures();
  Frames cached;
  go_to(0);
  for (int round = 0; round < 8; ++round) {
    // Even rounds go down to page 24, odd ones back up to page 0, so each round starts where the
    // last one ended.
    const bool down = round % 2 == 0;
    while (viewer->current_page() != (down ? 24 : 0))
      cached.add([&] { turn_wheel(down ? -120 : 120); });
  }
  cached.tell("cached");

  // Starts far from the 25 pages above. No turn waits for its pictures, and what is still pending
  // at the end is what the next figure measures.
  Frames thrown;
  go_to(1000);
  while (viewer->current_page() < 1200) thrown.add([&] { turn_wheel(-120); });
  thrown.tell("nothing cached");
  start = milliseconds();
  finish_pictures();
  figure("sharp after a throw over 200 pages", milliseconds() - start, "ms", 1000);

  // Waits on every page, so that each has had its picture before the memory is read.
  for (size_t page = 0; page < page_count; ++page) go_to(page), finish_pictures();
  // The budget is in bytes and becomes MB here; the 200 on top are for everything that is not a
  // picture.
  const double budget = viewer::images::PageImages::default_budget >> 20;
  figure("memory after reading all pages", megabytes_in_use(), "MB", budget + 200);
  // The limit has no room for the budget any more, so this figure tells whether parking gives the
  // pictures' memory back.
  viewer.update([](viewer::PdfViewer& it) { it.park(); });
  figure("memory when its tab is hidden", megabytes_in_use(), "MB", 200);
}
MEASURE(reading);

}  // namespace
