/*
 * Opens the same bytes twice as input files and runs them through joining, page choice and
 * appending. Whatever is written must open again, and the two new files must do so without a
 * repair.
 */
#include "foundation/fatal.h"
#include "pdf_engine/joining/append_files.h"

using namespace pdf_editor;

/// Joins a document, or a picture, with itself, takes its last page out, and puts it into itself.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  std::vector<joining::InputFile> files;
  while (files.size() < 2) {
    auto opened = joining::InputFile::open("file", pdf::SourceBytes::borrow(bytes));
    if (!opened) return 0;
    files.push_back(std::move(*opened));
  }
  // Pages count from zero: of three, the last is 2.
  const auto last = static_cast<uint32_t>(files[0].tree.pages.size() - 1);
  const joining::PageChoice page{0, last};
  for (const auto& joined : {joining::join_files(files),
                             joining::join_pages({files.data(), 1}, {&page, 1}, {.primary = 0})}) {
    if (!joined) continue;
    // to_string() gives a temporary, so the source has to own it.
    const auto reader = pdf::Reader::open(pdf::SourceBytes::own(joined->to_string()));
    expect(reader && !reader->was_repaired(), "the new file is damaged");
  }

  auto update = pdf::update::IncrementalUpdate::open(files[0].reader);
  if (!update || !joining::append_files(*update, files[0].tree.root, {&files[1], 1})) return 0;
  // The update is used up here, hence the move; the first file with the second behind it comes
  // out.
  if (const auto longer = std::move(*update).append())
    expect(pdf::Reader::open(*longer).has_value(), "the longer file is damaged");
  return 0;
}
