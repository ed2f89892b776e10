/*
 * Turns decoded pictures upright and shrinks them, with four bytes for each pixel. Both functions
 * take the picture by value and hand it back untouched when there is nothing to do; otherwise they
 * fill a new one. Turning moves whole pixels, while shrinking averages blocks of them in integers.
 */
#include "pdf_engine/picture/fit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <utility>

namespace pdf_editor::picture {

DecodedPicture turn_upright(DecodedPicture picture, Orientation orientation) {
  const uint32_t turns = orientation.quarter_turns % 4;
  if (turns == 0 && !orientation.mirrored) return picture;
  DecodedPicture result{std::vector<uint8_t>(picture.bgra.size()), picture.width, picture.height};
  if (turns % 2) std::swap(result.width, result.height);
  for (uint32_t y = 0; y < picture.height; ++y) {
    for (uint32_t x = 0; x < picture.width; ++x) {
      // Mirroring comes first and the clockwise turns work on its result; the other order would
      // give a different picture for odd turns. With one turn, the top left pixel of a 3 by 2
      // picture goes to x 1, y 0, the top right.
      uint32_t to_x = orientation.mirrored ? picture.width - 1 - x : x, to_y = y;
      if (turns == 1) to_x = std::exchange(to_y, to_x), to_x = picture.height - 1 - to_x;
      if (turns == 2) to_x = picture.width - 1 - to_x, to_y = picture.height - 1 - to_y;
      if (turns == 3) to_x = std::exchange(to_y, picture.width - 1 - to_x);
      std::memcpy(&result.bgra[4 * (size_t{to_y} * result.width + to_x)],
                  &picture.bgra[4 * (size_t{y} * picture.width + x)], 4);
    }
  }
  return result;
}

DecodedPicture shrink_to_fit(DecodedPicture picture, uint32_t longest) {
  const uint32_t side = std::max(picture.width, picture.height);
  if (side <= longest) return picture;
  const auto shrunk = [&](uint32_t length) {
    return std::max(1u, static_cast<uint32_t>(std::lround(double(length) * longest / side)));
  };
  DecodedPicture result{{}, shrunk(picture.width), shrunk(picture.height)};
  result.bgra.reserve(size_t{4} * result.width * result.height);
  // Neighbouring blocks share their edges, so no pixel is skipped or counted twice: 10 pixels made
  // into 4 are cut at 0, 2, 5, 7 and 10. The product needs 64 bits.
  const auto edge = [](uint32_t at, uint32_t from, uint32_t to) {
    return static_cast<uint32_t>(uint64_t{at} * from / to);
  };
  for (uint32_t y = 0; y < result.height; ++y) {
    const uint32_t top = edge(y, picture.height, result.height);
    const uint32_t bottom = std::max(top + 1, edge(y + 1, picture.height, result.height));
    for (uint32_t x = 0; x < result.width; ++x) {
      const uint32_t left = edge(x, picture.width, result.width);
      const uint32_t right = std::max(left + 1, edge(x + 1, picture.width, result.width));
      // Colours of transparent pixels must not shine through.
      std::array<uint64_t, 4> sums{};
      for (uint32_t row = top; row < bottom; ++row)
        for (uint32_t column = left; column < right; ++column) {
          const uint8_t* pixel = &picture.bgra[4 * (size_t{row} * picture.width + column)];
          for (size_t i = 0; i < 3; ++i) sums[i] += uint64_t{pixel[i]} * pixel[3];
          sums[3] += pixel[3];
        }
      // Colours are divided by the summed alpha, but alpha by the number of pixels. An opaque 200
      // beside a fully transparent pixel gives colour 200 with alpha 127.
      for (size_t i = 0; i < 3; ++i)
        result.bgra.push_back(static_cast<uint8_t>(sums[3] ? sums[i] / sums[3] : 0));
      result.bgra.push_back(
          static_cast<uint8_t>(sums[3] / (uint64_t{bottom - top} * (right - left))));
    }
  }
  return result;
}

}  // namespace pdf_editor::picture
