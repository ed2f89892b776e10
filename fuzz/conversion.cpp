/*
 * Tries the same bytes with three readers, for RTF, Word and HTML, and writes out each document
 * that comes of it.
 */
#include "pdf_engine/conversion/convert.h"
#include "pdf_engine/conversion/readers.h"

using namespace pdf_editor::convert;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  for (const auto& document : {read_rtf(bytes), read_word(bytes), read_html(bytes, "nowhere")})
    if (document) (void)write_converted(*document);
  return 0;
}
