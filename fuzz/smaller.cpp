/*
 * Opens a document with at least one page, makes it smaller at the medium level, and opens the
 * result to compare the page counts.
 */
#include "foundation/fatal.h"
#include "foundation/log.h"
#include "pdf_engine/compression/make_smaller.h"
#include "pdf_engine/pdf/page_tree.h"

// A smaller file has the same pages, whatever its pictures and fonts are.

using namespace pdf_editor;
using pdf::Reader;
using pdf::SourceBytes;

// An unreadable page tree counts as zero: such an input is skipped, and such a result fails the
// comparison.
static size_t count_pages(const Reader& reader) {
  const auto pages = pdf::page_ids(reader);
  return pages ? pages->size() : 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  foundation::set_log_filter("off");
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  const auto reader = Reader::open(SourceBytes::borrow(bytes));
  if (!reader || count_pages(*reader) == 0) return 0;
  const auto smaller = compression::make_smaller(*reader, compression::Level::Medium);
  if (!smaller) return 0;
  // to_string() gives a temporary, so the source has to own it.
  const auto result = Reader::open(SourceBytes::own(smaller->bytes.to_string()));
  expect(result && count_pages(*result) == count_pages(*reader), "a smaller file keeps the pages");
  return 0;
}
