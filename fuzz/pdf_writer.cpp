/*
 * Counts the pages of the input and writes it in two ways: as an incremental update with a changed
 * catalog entry and an added stream, and as a complete rewrite. Each result is opened again and
 * its pages are counted.
 */
#include "foundation/fatal.h"
#include "foundation/log.h"
#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/protection.h"
#include "pdf_engine/save/rewrite.h"

// Whatever can be read can be written, and what was written reads again with the same pages.

using namespace pdf_editor;
using pdf::Reader;
using pdf::SourceBytes;

// A page tree that cannot be read counts as zero. That ends the run for the input, and it fails
// the check for a written file, where more than zero is expected.
static size_t count_pages(const Reader& reader) {
  const auto pages = pdf::page_ids(reader);
  return pages ? pages->size() : 0;
}

// The reader borrows written, which therefore has to outlive it.
static void check(const std::string& written, size_t pages, const char* problem) {
  const auto reader = Reader::open(SourceBytes::borrow(written));
  expect(reader && count_pages(*reader) == pages, problem);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  foundation::set_log_filter("off");
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  const auto reader = Reader::open(SourceBytes::borrow(bytes));
  const size_t pages = reader ? count_pages(*reader) : 0;
  if (pages == 0) return 0;

  if (auto update = pdf::update::IncrementalUpdate::open(*reader)) {
    update->set_value(*reader->trailer().get("Root")->reference(), {"Lang"},
                      pdf::ObjectText().text("en"));
    update->add_stream("/A 1", SourceBytes::borrow("data"));
    if (const auto result = std::move(*update).finish())
      check(result->bytes.to_string(), pages, "an update keeps the pages");
  }
  const auto protection = security::existing_protection(*reader);
  if (!protection) return 0;
  // The rewrite is given the protection found in the source.
  const auto result = pdf::save::rewrite(*reader, protection->get());
  if (result) check(result->to_string(), pages, "a new file keeps the pages");
  return 0;
}
