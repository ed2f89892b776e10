/*
 * Splits the input into content tokens, checks that their spans are in order and within the input,
 * and passes them on to the object analysis.
 */
#include "foundation/fatal.h"
#include "pdf_engine/content/analysis.h"

using namespace pdf_editor::content;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  auto tokens = lexer::tokenize({reinterpret_cast<const char*>(data), size});
  if (!tokens) return 0;
  uint64_t end = 0;
  for (const lexer::Token& token : *tokens) {
    // Spans may touch, as 0 to 3 and 3 to 5 do.
    expect(token.span.start >= end && token.span.end >= token.span.start, "tokens overlap");
    end = token.span.end;
  }
  expect(end <= size, "a token ends behind the content");
  (void)analysis::analyse_objects(*tokens);
  return 0;
}
