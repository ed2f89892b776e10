/*
 * Builds up to two filters from the first six bytes, undoes them on the rest and checks the size
 * of what comes out.
 */
#include <array>

#include "foundation/fatal.h"
#include "pdf_engine/pdf/stream_filter.h"

using namespace pdf_editor::pdf;

/// The first bytes choose the filters and the predictor; the rest is the data.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr std::array names = {"FlateDecode",     "LZWDecode", "ASCIIHexDecode", "ASCII85Decode",
                                "RunLengthDecode", "Crypt",     "CCITTFaxDecode"};
  constexpr size_t limit = 1 << 20;
  if (size < 6) return 0;
  std::vector<StreamFilter> filters;
  // Choices of 7 and above add no filter. Both filters share their settings; a sixth byte of 131
  // gives 1 << 5 = 32 bits and an early change of 1.
  for (const uint8_t choice : {data[0], data[1]})
    if (choice < names.size())
      filters.push_back({.name = names[choice],
                         .predictor = data[2] % 16,
                         .columns = data[3] * 3,
                         .colors = data[4] % 8,
                         .bits_per_component = 1 << data[5] % 6,
                         .early_change = data[5] / 128});
  const std::string_view bytes(reinterpret_cast<const char*>(data + 6), size - 6);
  const auto result = undo_filters(bytes, filters, limit);
  // The larger bound counts: four times the input matters only above 256 KiB.
  expect(!result || filters.empty() || result->data.size() <= std::max(limit, 4 * size),
         "the limit does not hold");
  return 0;
}
