#include <time.h>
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

double milliseconds(clockid_t clock) {
  timespec now{};
  clock_gettime(clock, &now);
  return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

double megabytes_in_use() {
  size_t pages = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> pages >> resident;
  return static_cast<double>(resident * static_cast<size_t>(sysconf(_SC_PAGESIZE))) / (1 << 20);
}

struct Frames {
  std::vector<double> work;  ///< of the UI thread
  std::vector<double> time;

  template <class F>
  void add(F frame) {
    const double start = milliseconds(CLOCK_MONOTONIC);
    const double started = milliseconds(CLOCK_THREAD_CPUTIME_ID);
    frame();
    work.push_back(milliseconds(CLOCK_THREAD_CPUTIME_ID) - started);
    time.push_back(milliseconds(CLOCK_MONOTONIC) - start);
  }
  static double of_hundred(std::vector<double> values, size_t count) {
    std::ranges::sort(values);
    return values[(values.size() - 1) * count / 100];
  }
  void tell(const std::string& name) const {
    figure(name + ": 95 of 100 frames, work", of_hundred(work, 95), "ms", 16);
    figure(name + ": 95 of 100 frames, time", of_hundred(time, 95), "ms");
    figure(name + ": half of the frames, time", of_hundred(time, 50), "ms");
  }
};

void reading() {
  const std::filesystem::path file =
      std::filesystem::temp_directory_path() / fmt::format("bench-viewer-{}.pdf", getpid());
  write_text_document(file, page_count);

  TestApp desktop;
  ui::gallery::init(false);
  auto engine = *engine::Engine::global();
  double start = milliseconds(CLOCK_MONOTONIC);
  auto opened = engine.open_document(file).wait();
  std::filesystem::remove(file);
  if (!opened) return figure(opened.error().message(), no_limit, "", 0);
  auto document = make_entity<document::Document>(engine, std::move(*opened), "");
  Entity<viewer::PdfViewer> viewer;
  TestWindow window = desktop.open(
      [&](Window& it) { return viewer = make_entity<viewer::PdfViewer>(document, it); },
      {1920, 1080});
  auto finish_pictures = [&] {
    desktop.wait_until([&] { return viewer->images()->pending_count() == 0; });
  };
  finish_pictures();
  figure("opened, first page sharp", milliseconds(CLOCK_MONOTONIC) - start, "ms", 1000);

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
    const bool down = round % 2 == 0;
    while (viewer->current_page() != (down ? 24 : 0))
      cached.add([&] { turn_wheel(down ? -120 : 120); });
  }
  cached.tell("cached");

  Frames thrown;
  go_to(1000);
  while (viewer->current_page() < 1200) thrown.add([&] { turn_wheel(-120); });
  thrown.tell("nothing cached");
  start = milliseconds(CLOCK_MONOTONIC);
  finish_pictures();
  figure("sharp after a throw over 200 pages", milliseconds(CLOCK_MONOTONIC) - start, "ms", 1000);

  for (size_t page = 0; page < page_count; ++page) go_to(page), finish_pictures();
  const double budget = viewer::images::PageImages::default_budget >> 20;
  figure("memory after reading all pages", megabytes_in_use(), "MB", budget + 200);
}
MEASURE(reading);

}  // namespace
