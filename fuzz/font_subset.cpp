#include "foundation/fatal.h"
#include "pdf_engine/fonts/subset.h"

using namespace pdf_editor::pdf::fonts;

/// The first byte names a glyph; the rest is the font.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  std::string_view font(reinterpret_cast<const char*>(data + 1), size - 1);
  auto subset = build_font_subset(font, {0, data[0]}, {"F", "Regular", "F-Regular"});
  expect(!subset || glyph_slices(*subset).has_value(), "the subset cannot be read");
  return 0;
}
