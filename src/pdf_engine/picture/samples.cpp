/*
 * Scales samples down by averaging areas, with any number of colours. The shares of old pixels in
 * new ones are worked out once for columns and once for rows. Each old row is first narrowed to
 * the new width, then added to the new row by its share, so the costly step across is not repeated
 * for each share.
 */
#include "pdf_engine/picture/samples.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace pdf_editor::picture {
namespace {

/// Which old pixels of a line make up a new one: the first and the last may count in part.
struct Area {
  uint32_t first;
  std::vector<float> shares;
};

std::vector<Area> areas(uint32_t old_length, uint32_t new_length) {
  std::vector<Area> result(new_length);
  // From 5 pixels to 2 the step is 2.5: the first area has shares 0.4, 0.4 and 0.2 from pixel 0,
  // the second 0.2, 0.4 and 0.4 from pixel 2. Shares of an area add up to 1.
  const double step = static_cast<double>(old_length) / new_length;
  for (uint32_t i = 0; i < new_length; ++i) {
    const double start = i * step, end = std::min<double>(start + step, old_length);
    Area& area = result[i];
    area.first = static_cast<uint32_t>(start);
    for (uint32_t old = area.first; old < old_length && old < end; ++old)
      area.shares.push_back(static_cast<float>(
          (std::min<double>(old + 1, end) - std::max<double>(old, start)) / (end - start)));
  }
  return result;
}

}  // namespace

Samples scale_down(const Samples& picture, uint32_t width, uint32_t height) {
  Samples result{width, height, picture.colors};
  result.bytes.resize(result.row_bytes() * height);
  const std::vector<Area> columns = areas(picture.width, width);
  const std::vector<Area> rows = areas(picture.height, height);
  const size_t colors = picture.colors;
  std::vector<float> narrow(result.row_bytes()), sum(result.row_bytes());

  const auto* old = reinterpret_cast<const uint8_t*>(picture.bytes.data());
  auto* out = reinterpret_cast<uint8_t*>(result.bytes.data());
  uint32_t narrow_row = UINT32_MAX;  // the one that is in `narrow`: neighbours share it
  for (const Area& row : rows) {
    // Starting at a half makes the cut to whole numbers below round to the nearest.
    std::ranges::fill(sum, 0.5f);
    for (size_t i = 0; i < row.shares.size(); ++i) {
      const uint32_t y = row.first + static_cast<uint32_t>(i);
      // An old row split between two new ones is the last of one and the first of the next, so
      // remembering a single narrowed row is enough.
      if (y != narrow_row) {
        narrow_row = y;
        const uint8_t* line = old + y * picture.row_bytes();
        for (size_t x = 0; x < columns.size(); ++x) {
          const uint8_t* pixel = line + columns[x].first * colors;
          for (size_t color = 0; color < colors; ++color) {
            float value = 0;
            for (size_t part = 0; part < columns[x].shares.size(); ++part)
              value += columns[x].shares[part] * pixel[part * colors + color];
            narrow[x * colors + color] = value;
          }
        }
      }
      for (size_t x = 0; x < sum.size(); ++x) sum[x] += row.shares[i] * narrow[x];
    }
    for (const float value : sum) *out++ = static_cast<uint8_t>(std::min(value, 255.f));
  }
  return result;
}

}  // namespace pdf_editor::picture
