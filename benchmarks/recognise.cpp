/*
 * Makes a scan out of a text document, times its recognition as a whole process beside another
 * tool, and looks at how much the file has grown. Then the recognition runs once more on a thread
 * of this program, while the main thread scrolls a window with the same document. The steps build
 * on each other: the comparison leaves the file whose size is read next, and without a scan there
 * is just one row, which fails.
 */
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <thread>

#include "figures/figures.h"
#include "figures/programs.h"
#include "figures/text_document.h"
#include "framework/testing.h"
#include "pdf_editor/viewer/pdf_viewer.h"
#include "pdf_engine/recognition/recognise.h"
#include "ui/gallery/gallery.h"

// Reading the text of five scanned pages, beside the tool of the field. Meanwhile the user reads
// on.

using namespace framework;
using namespace pdf_editor;

namespace {

/// Pages of text at 300 dots an inch, as a scanner delivers them.
bool make_scan(const std::string& folder, const std::string& probe, const std::string& scan) {
  write_text_document(folder + "/text.pdf", 5);
  // The result comes first, then the pictures in the order of the pages. With fewer than ten pages
  // `pdftoppm` writes numbers of one digit; with more it would pad them, and these names would not
  // match.
  Command merge{probe, "merge", scan};
  for (int page = 1; page <= 5; ++page)
    merge.push_back(fmt::format("{}/page-{}.jpg", folder, page));
  // The merge runs only when the pictures have been made.
  return usage_of({"pdftoppm", "-r", "300", "-jpeg", folder + "/text.pdf", folder + "/page"}) &&
         usage_of(merge);
}

void in_the_window(const std::string& scan) {
  TestApp desktop;
  ui::gallery::init(false);
  auto engine = *engine::Engine::global();
  auto opened = engine.open_document(scan).wait();
  if (!opened) return figure(opened.error().message(), no_limit, "", 0);
  // The id and the pages are copied before the document takes over `*opened`; the thread needs
  // them later.
  const auto id = opened->document;
  const std::vector<engine::PageEntry> pages(opened->pages->begin(), opened->pages->end());
  auto document = make_entity<document::Document>(engine, std::move(*opened), "");
  TestWindow window = desktop.open(
      [&](Window& it) { return make_entity<viewer::PdfViewer>(document, it); }, {1200, 900});

  // The thread works with this job, and `cancel` below reaches it from the main thread.
  const JobControl job = JobControl::watched();
  using Clock = std::chrono::steady_clock;
  const auto since = [](Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
  };
  // Written by the thread and read by the loop, hence atomic.
  std::atomic<bool> ended = false;
  std::jthread reader([&] {
    (void)recognise::recognise_pages(engine, id, pages, recognise::Language::English, job);
    ended = true;
  });
  std::vector<double> frames;
  // Scrolls for a second and a half, or less when the recognition ends sooner, so that the frames
  // counted are those drawn beside it.
  for (const auto start = Clock::now(); since(start) < 1500 && !ended;) {
    const auto frame = Clock::now();
    // Thirty turns down, then thirty up: 1,800 pixels each way, again and again.
    window.wheel("pdf-viewer", {0, frames.size() % 60 < 30 ? -60.f : 60.f});
    frames.push_back(since(frame));
  }
  // From the request to the end of the thread, so this is how long the recognition takes to notice
  // it. The thread refers to locals here and must have ended before they go.
  const auto stop = Clock::now();
  job.cancel();
  reader.join();
  figure("stopping", since(stop), "ms", 500);
  std::ranges::sort(frames);
  figure("meanwhile: 95 of 100 frames", frames[frames.size() * 95 / 100], "ms", 16);
}

void scanned_pages() {
  const std::string probe = program_beside("pdf-probe");
  const WorkFolder folder;
  const std::string scan = folder / "scan.pdf", out = folder / "out.pdf";
  if (make_scan(folder.path, probe, scan)) {
    compare("five scanned pages", {{probe, "recognise", scan, out}},
            {{"ocrmypdf", "--quiet", "--force-ocr", "--output-type", "pdf", "--optimize", "0", scan,
              folder / "other.pdf"}},
            1);
    const auto before = static_cast<double>(std::filesystem::file_size(scan));
    const auto after = static_cast<double>(std::filesystem::file_size(out));
    // A twentieth of the scan, but 15 KB at least: a scan of 1,000,000 bytes may grow by 50 KB,
    // one of 200,000 by 15 rather than 10.
    figure("what it adds to the file", (after - before) / 1000, "KB",
           std::max(15., before * 0.05 / 1000));
    in_the_window(scan);
  } else {
    figure("the scan could not be made", no_limit, "", 0);
  }
}
MEASURE(scanned_pages);

}  // namespace
