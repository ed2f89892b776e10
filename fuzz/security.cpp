/*
 * Puts the input into the trailer of a fixed document, opens that with a password, and uses the
 * security that results to read a stream and to encrypt a string.
 */
#include "pdf_engine/pdf/security.h"

#include <string>

#include "foundation/log.h"
#include "pdf_engine/pdf/reader.h"

using namespace pdf_editor::pdf;

/// The input is the /Encrypt dictionary of a small document.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  foundation::set_log_filter("off");
  const std::string_view dictionary(reinterpret_cast<const char*>(data), size);
  // There is no cross-reference table, so the reader has to find the objects without one. Object 3
  // is the only stream, with 40 bytes as its /Length says.
  const std::string document =
      "%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R /Text (secret) >> endobj\n"
      "2 0 obj << /Type /Pages /Kids [] >> endobj\n"
      "3 0 obj << /Length 40 >> stream\n0123456789012345678901234567890123456789\nendstream "
      "endobj\n"
      "trailer << /Root 1 0 R /ID [(id) (id)] /Encrypt " +
      std::string(dictionary) + " >>";
  const auto reader = Reader::open(SourceBytes::borrow(document), {.password = "user"});
  if (!reader) return 0;
  if (const auto stream = reader->get_object({3, 0})) (void)reader->raw_stream(*stream);
  (void)pdf_editor::security::encrypt_string(reader->security(), {3, 0}, "text");
  return 0;
}
