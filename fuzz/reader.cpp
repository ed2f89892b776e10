/*
 * Opens the input as a document and asks for much of what it holds: the unfolded sizes of up to 50
 * pages, the number of form fields, the targets of named destinations and the decoded streams. The
 * results are dropped.
 */
#include "pdf_engine/pdf/reader.h"

#include "foundation/log.h"
#include "pdf_engine/pdf/named_dests.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/unfolded_size.h"

using namespace pdf_editor::pdf;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  foundation::set_log_filter("off");
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  const auto reader = Reader::open(SourceBytes::borrow(bytes));
  if (!reader) return 0;
  UnfoldedSizes sizes(*reader);
  if (const auto tree = read_page_tree(*reader))
    for (size_t i = 0; i < std::min<size_t>(tree->pages.size(), 50); ++i)
      (void)sizes.of_page(tree->pages[i].page);
  (void)unfolded_field_count(*reader);
  const auto names = dests::NamedDests::build(*reader);
  for (const auto& [name, value] : names.by_string)
    (void)dests::resolve_destination(*reader, names, value);

  auto ids = reader->live_object_ids();
  // The limit counts objects, not streams: if the first 200 ids hold 5 streams, 5 are decoded.
  ids.resize(std::min<size_t>(ids.size(), 200));
  for (const Reference& id : ids)
    if (const auto object = reader->get_object(id); object && object->is_stream)
      (void)reader->decode_stream(*object);
  return 0;
}
