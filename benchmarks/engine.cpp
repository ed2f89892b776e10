/*
 * Compares the probe as a whole process with other programs, and then times the engine inside this
 * process. The tests within the process open their documents through an Engine, wait on the
 * tickets it returns and pass the results through need, so that a failed step isn't timed as if it
 * had worked. Test documents are written to a temporary folder that is deleted at the end. Several
 * limits are ratios to a simpler case measured in the same run, which makes them depend less on
 * the speed of the machine.
 */
#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>

#include "figures/programs.h"
#include "figures/text_document.h"
#include "pdf_engine/content/marks/edits.h"
#include "pdf_engine/content/pages.h"
#include "pdf_engine/engine/engine.h"

// The engine beside PDFium with nothing around it and beside the tools of the field, each as a
// whole process, on 2,000 pages of text.

namespace {

void beside_bare_pdfium() {
  const std::filesystem::path folder =
      std::filesystem::read_symlink("/proc/self/exe").parent_path();
  // Both programs are expected in the folder of this one.
  const std::string probe = folder / "pdf-probe", bare = folder / "bare-pdfium";
  // mkdtemp replaces the six X in place, so afterwards this string holds the name of the real
  // folder.
  std::string files = std::filesystem::temp_directory_path() / "engine-XXXXXX";
  if (!mkdtemp(files.data())) return figure("temporary folder", no_limit, "", 0);
  const std::string file = files + "/text.pdf", out = files + "/out.pdf", other = files + "/2.pdf";
  write_text_document(file);

  // The probe also loads the libraries of its other commands, which takes some milliseconds.
  compare("first page", {{probe, "draw", file, "1"}}, {{bare, "draw", file, "1"}}, 1.5);
  compare("50 pages", {{probe, "draw", file, "50"}}, {{bare, "draw", file, "50"}}, 1.2);
  // Faster than with nothing around it, as memory stays between pages.
  compare("all text", {{probe, "text", file}}, {{bare, "text", file}}, 1.05);
  compare("save one turned page", {{probe, "rotate", file, "1", out}},
          {{bare, "save", file, other}}, 1.3);
  // At 72 dots per inch a point becomes one pixel.
  compare("50 pages", {{probe, "draw", file, "50"}},
          {{"mutool", "draw", "-q", "-r", "72", "-o", files + "/%d.ppm", file, "1-50"}}, no_limit);
  compare("all text", {{probe, "text", file}}, {{"pdftotext", file, files + "/text.txt"}},
          no_limit);

  const std::string pages = files + "/pages.pdf";
  write_text_document(pages, 200);
  compare("200 pages as PNG",
          {{probe, "batch", "png", pages, "--folder", files, "--exists", "replace"}},
          {{"mutool", "draw", "-q", "-r", "150", "-o", files + "/%d.png", pages}}, 0.6);
  std::filesystem::remove_all(files);
}
MEASURE(beside_bare_pdfium);

using namespace pdf_editor;
using namespace pdf_editor::engine;

// Takes the value out of a result, or passes the error's message to fatal. For a result without a
// value the return is left out at compile time, as there is nothing to move.
template <class T>
T need(Result<T, EngineError> result) {
  if (!result) fatal("{}", result.error().message());
  if constexpr (!std::is_void_v<T>) return std::move(*result);
}

// Owns a temporary folder and deletes it with its contents. Don't copy it: the first copy to be
// destroyed would take the folder from the others. The measurements declare it after the engine,
// so the folder goes first and the engine after it.
struct Folder {
  std::filesystem::path path;
  Folder() {
    std::string name = std::filesystem::temp_directory_path() / "engine-XXXXXX";
    // mkdtemp gives null on failure; wrapping both outcomes in a Result lets need deal with them.
    path = need(mkdtemp(name.data()) ? Result<char*, EngineError>(name.data())
                                     : Err(EngineError::failed("no temporary folder")));
  }
  ~Folder() { std::filesystem::remove_all(path); }
};

/// One page, and beside it a stream of this size.
void write_heavy_document(const std::filesystem::path& path, size_t megabytes) {
  std::ofstream file(path, std::ios::binary);
  file << "%PDF-1.7\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R /Heavy 4 0 R >>\nendobj\n";
  const std::string pages =
      "2 0 obj\n<< /Type /Pages /Count 1 /Kids [3 0 R] >>\nendobj\n"
      "3 0 obj\n<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 600] >>\nendobj\n";
  // The table at the end needs the byte offset of each object, so positions are noted while
  // writing. Objects 2 and 3 go out as one string, and the third offset is the second plus the
  // place of "3 0 obj" in that string.
  const auto second = file.tellp();
  file << pages;
  const auto third = static_cast<long>(second) + static_cast<long>(pages.find("3 0 obj"));
  const auto fourth = file.tellp();
  // The shift turns megabytes into bytes: 1500 becomes 1,572,864,000.
  file << fmt::format("4 0 obj\n<< /Length {} >>\nstream\n", megabytes << 20);
  std::string block(1 << 20, 'x');
  // Writing the same block again and again keeps the memory of this process at about a megabyte
  // for the stream, however large the file gets. That matters where the memory of started programs
  // is measured.
  for (size_t i = 0; i < megabytes; ++i) file << block;
  file << "\nendstream\nendobj\n";
  const auto table = file.tellp();
  file << "xref\n0 5\n0000000000 65535 f\r\n";
  // The first object starts at 9, right after the header line of nine bytes. An entry must be
  // exactly 20 bytes long, line end included: 9 becomes "0000000009 00000 n" and two bytes for the
  // line end.
  for (long offset : {9l, static_cast<long>(second), third, static_cast<long>(fourth)})
    file << fmt::format("{:010} 00000 n\r\n", offset);
  file << "trailer\n<< /Size 5 /Root 1 0 R >>\nstartxref\n" << table << "\n%%EOF\n";
}

/// First of all: a program that is started inherits the greatest memory of the one that starts it.
void memory_for_a_file_of_1500_megabytes() {
  const Folder folder;
  const std::string file = folder.path / "heavy.pdf", out = folder.path / "out.pdf";
  const std::string probe =
      std::filesystem::read_symlink("/proc/self/exe").parent_path() / "pdf-probe";
  write_heavy_document(file, 1500);
  const double opened = most_memory({probe, "pages", file});
  figure("memory to open a file of 1.5 GB", opened, "MB");
  // Only the growth counts here: if opening takes 100 MB and turning and saving 250 MB, the figure
  // is 150.
  figure("more to turn a page and save it", most_memory({probe, "rotate", file, "1", out}) - opened,
         "MB", 300);
}
MEASURE(memory_for_a_file_of_1500_megabytes);

/// The milliseconds that this takes, the median of some times.
template <class F>
double time_of(F run) {
  // Calls run exactly seven times, one after another. save_changed depends on that number.
  std::vector<double> times;
  for (int i = 0; i < 7; ++i) times.push_back(milliseconds(run));
  return median(std::move(times));
}

/// The find bar has the pages read while the user types; each search after that looks only at the
/// pages that have the word's letters.
void searching_long_documents() {
  const Engine engine = need(Engine::global());
  const Folder folder;
  write_text_document(folder.path / "text.pdf");
  const auto open = [&] {
    return need(engine.open_document(folder.path / "text.pdf").wait()).document;
  };
  const auto search = [&](DocumentId document, std::string text) {
    const auto start = std::chrono::steady_clock::now();
    const auto hits = need(engine.find_text(document, {.text = std::move(text)}).wait());
    // A search without hits would make a meaningless time, so it ends the measurement.
    if (hits.empty()) fatal("nothing found");
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
        .count();
  };
  // The same file is opened twice: one document is searched as it is, the other only after
  // read_for_search has finished.
  const DocumentId unread = open(), read = open();
  figure("search in 2,000 pages that nobody has read", search(unread, "page 12"), "ms");
  need(engine.read_for_search(read).wait());
  figure("first search, those pages read ahead", search(read, "page 12"), "ms", 500);
  // Another word than before, so this isn't the same search repeated.
  figure("next search", search(read, "page 17"), "ms", 500);
  for (const DocumentId document : {unread, read}) engine.close_document(document);
}
MEASURE(searching_long_documents);

DocumentEdit comment_on(const DocumentSnapshot& document) {
  return content::AddMarks{{{.page_id = document.pages->front().key.id,
                             .shape = content::marks::Rectangle{{100, 100, 50, 50}, 2}}}};
}

void small_changes_of_long_documents() {
  const Engine engine = need(Engine::global());
  const Folder folder;
  write_text_document(folder.path / "text.pdf");
  const auto save_changed = [&](auto edit) {
    std::vector<DocumentId> open;
    // One document for each of the seven runs of time_of, opened beforehand so that opening isn't
    // timed. Each run uses up the last one. With fewer documents than runs, open.back() would be
    // called on an empty list.
    for (int i = 0; i < 7; ++i)
      open.push_back(need(engine.open_document(folder.path / "text.pdf").wait()).document);
    const double time = time_of([&] {
      const auto document = need(engine.snapshot(open.back()).wait());
      need(engine.apply_edit(document.document, edit(document)).wait());
      need(engine.save(document.document, folder.path / "out.pdf").wait());
      engine.close_document(document.document);
      open.pop_back();
    });
    return time;
  };
  const auto page = [](const DocumentSnapshot& document) {
    // Index 1000 is the 1001st page, in the middle of the document.
    return PageIds{(*document.pages)[1000].key.id};
  };
  const double comment = save_changed(comment_on);
  figure("comment on one of 2,000 pages, saved", comment, "ms");
  const auto beside = [&](const char* name, double limit, auto edit) {
    // The comment is the yardstick: if it takes 20 ms and the other edit 50 ms, the figure is 2.5.
    figure(name, save_changed(edit) / comment, "x", limit);
  };
  beside("a turned page, times that", 3,
         [&](const auto& document) { return content::RotatePages{page(document)}; });
  beside("a cropped page, times that", 3, [&](const auto& document) {
    return content::CropPages{page(document), {10, 10, 300, 300}};
  });
  beside("a moved page, times that", 3, [&](const auto& document) {
    return content::MovePages{{InsertPosition::Place::Start}, page(document)};
  });
  beside("a deleted page, times that", no_limit,
         [&](const auto& document) { return content::DeletePages{page(document)}; });
}
MEASURE(small_changes_of_long_documents);

void small_changes_of_heavy_documents() {
  const Engine engine = need(Engine::global());
  const Folder folder;
  const auto comment = [&](size_t megabytes) {
    write_heavy_document(folder.path / "heavy.pdf", megabytes);
    auto document = need(engine.open_document(folder.path / "heavy.pdf").wait());
    // The seven comments go into the same open document, and only applying them is timed, not
    // opening or saving.
    const double time =
        time_of([&] { need(engine.apply_edit(document.document, comment_on(document)).wait()); });
    engine.close_document(document.document);
    return time;
  };
  const double light = comment(1);
  figure("comment in a file of 1 MB", light, "ms");
  // The stream grows a hundredfold, but the time for a comment may only triple. A cost that rises
  // with the size of the file shows up here.
  figure("in one of 100 MB, times that", comment(100) / light, "x", 3);
}
MEASURE(small_changes_of_heavy_documents);

/// The longest that somebody waits for a page meanwhile.
template <class T>
double wait_beside(const Engine& engine, const DocumentSnapshot& document, const Ticket<T>& work) {
  // Draws pages of the document one at a time until the work is done, and returns the longest wait
  // in milliseconds. It is 0 if the work has finished before the first poll.
  double longest = 0;
  // 37 and 2,000 have no common divisor, so in a document of 2,000 pages none comes twice before
  // all have been drawn: 0, 37, up to 1998, then 35.
  for (uint32_t page = 0; !work.poll(); page = (page + 37) % document.pages->size()) {
    const auto start = std::chrono::steady_clock::now();
    need(engine
             .render_page(document.document,
                          {.page = page, .target_width = 900, .target_height = 1270})
             .wait());
    longest = std::max(
        longest, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
                     .count());
    // A pause of 20 ms between two pages, outside the measured time.
    usleep(20000);
  }
  return longest;
}

void pages_beside_long_work() {
  const Engine engine = need(Engine::global());
  const Folder folder;
  write_text_document(folder.path / "text.pdf");
  auto document = need(engine.open_document(folder.path / "text.pdf").wait());
  std::vector<uint32_t> pages;
  std::vector<std::filesystem::path> pictures;
  for (uint32_t page = 0; page < 40; ++page) {
    pages.push_back(page);
    pictures.push_back(folder.path / fmt::format("{}.png", page));
  }
  // Pages and pictures belong together by index: page 7 goes to 7.png.
  figure("a page while 40 are exported as pictures",
         wait_beside(engine, document,
                     engine.export_pictures(document.document, pages, pictures, 300)),
         "ms", 150);

  content::AddMarks comments;
  // Lays the squares out in rows of 500, one unit apart: number 1234 lies at x = 234, y = 2. They
  // are 9 units wide and so overlap heavily.
  for (int i = 0; i < 100'000; ++i)
    comments.marks.push_back(
        {.page_id = document.pages->front().key.id,
         .shape = content::marks::Rectangle{
             {static_cast<float>(i % 500), static_cast<float>(i / 500), 9, 9}, 1}});
  auto commented = need(engine.open_document(folder.path / "text.pdf").wait());
  // The marks carry the page id of the other document. This one was opened separately, so its own
  // id has to be set before the edit.
  for (auto& mark : comments.marks) mark.page_id = commented.pages->front().key.id;
  need(engine.apply_edit(commented.document, comments).wait());
  const RenderRequest heavy{.page = 0u, .target_width = 900, .target_height = 1270};
  RenderRequest quick = heavy;
  // The two requests differ only in this flag. The quick one is waited for alone; the full one
  // then serves as the long work beside which pages of the other document are timed.
  quick.text_first = true;
  const auto start = std::chrono::steady_clock::now();
  need(engine.render_page(commented.document, quick).wait());
  figure(
      "the text of a page with 100,000 comments",
      std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count(),
      "ms", 1000);
  figure("a page while that one is drawn",
         wait_beside(engine, document, engine.render_page(commented.document, heavy)), "ms", 1000);
}
MEASURE(pages_beside_long_work);

}  // namespace
