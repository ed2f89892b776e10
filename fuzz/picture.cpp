/*
 * Reads a picture's facts, decodes it unless it has more than a million pixels, and checks the
 * size of the bitmap.
 */
#include "pdf_engine/picture/picture.h"
#include "foundation/fatal.h"

using namespace pdf_editor::picture;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::string_view file(reinterpret_cast<const char*>(data), size);
  auto facts = read_facts(file);
  // Large ones take time and find nothing that small ones don't.
  if (!facts || uint64_t{facts->width} * facts->height > 1'000'000) return 0;
  auto bitmap = decode(file, 500);
  if (!bitmap) return 0;
  // Four bytes a pixel and no padding between rows: 3 by 2 pixels take 24 bytes.
  expect(bitmap->bgra.size() == size_t{4} * bitmap->width * bitmap->height, "pixels are missing");
  expect(bitmap->width <= 500 && bitmap->height <= 500, "it is too large");
  return 0;
}
