/*
 * Parses the input value by value, first with the strict and then with the forgiving syntax, and
 * checks each value's span and that it equals itself.
 */
#include "foundation/fatal.h"
#include "pdf_engine/pdf/parse.h"

using namespace pdf_editor::pdf;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  for (const auto syntax : {parse::Syntax::Strict, parse::Syntax::Forgiving}) {
    parse::Cursor cursor{bytes, 0, syntax};
    while (const auto value = parse::parse_value(cursor)) {
      // The strict comparison of start and end demands at least one byte for each value.
      expect(value->span.start < value->span.end && value->span.end <= size, "a span is wrong");
      std::vector<Reference> references;
      value->value.collect_references(references);
      expect(values_equal(value->value, value->value), "a value differs from itself");
    }
  }
  return 0;
}
