/*
 * Turns a bitmap by its camera orientation and shrinks it to a longest side. Both functions take
 * the bitmap by value and return it as it is when there is nothing to do. Turning copies each
 * pixel whole; shrinking weighs old pixels by the area they cover and by their alpha, in floating
 * point, and writes plain colours again.
 */
#include "pdf_engine/picture/upright.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace pdf_editor::picture {

Bitmap upright(Bitmap bitmap, uint8_t orientation) {
  if (orientation < 2 || orientation > 8) return bitmap;
  size_t width = bitmap.width, height = bitmap.height;
  bool sideways = is_sideways(orientation);
  // Which edge of the stored picture is above, and which on the left.
  bool from_right = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
  // Orientation 6 is sideways and from below: in a stored picture of 3 by 2, the new top left
  // pixel comes from column 0, row 1.
  bool from_below = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
  Bitmap turned{bitmap.width, bitmap.height, std::vector<uint8_t>(bitmap.bgra.size()),
                bitmap.opaque};
  if (sideways) std::swap(turned.width, turned.height);
  uint8_t* to = turned.bgra.data();
  for (size_t y = 0; y < turned.height; ++y)
    for (size_t x = 0; x < turned.width; ++x, to += 4) {
      // The loop runs over the new picture in writing order and looks up the old place; mirroring
      // therefore uses the stored width and height, not the swapped ones.
      size_t column = sideways ? y : x, row = sideways ? x : y;
      if (from_right) column = width - 1 - column;
      if (from_below) row = height - 1 - row;
      std::memcpy(to, &bitmap.bgra[4 * (row * width + column)], 4);
    }
  return turned;
}

namespace {

/// How much of each old pixel goes into each new one, along one side.
struct Shares {
  struct Share {
    size_t first;
    std::vector<float> weights;
  };
  std::vector<Share> of;

  // From 3 pixels to 2 the step is 1.5: the first new pixel takes two thirds of pixel 0 and one
  // third of pixel 1, the second one third of pixel 1 and two thirds of pixel 2.
  Shares(size_t from, size_t to) {
    double step = static_cast<double>(from) / static_cast<double>(to);
    for (size_t i = 0; i < to; ++i) {
      double start = step * static_cast<double>(i), end = std::min(start + step, double(from));
      Share share{static_cast<size_t>(start), {}};
      for (size_t at = share.first; at < from && static_cast<double>(at) < end; ++at)
        share.weights.push_back(static_cast<float>(
            (std::min(end, double(at) + 1) - std::max(start, double(at))) / (end - start)));
      of.push_back(std::move(share));
    }
  }
};

}  // namespace

Bitmap shrunk(Bitmap bitmap, uint32_t longer_side) {
  uint32_t longer = std::max(bitmap.width, bitmap.height);
  if (longer <= longer_side) return bitmap;
  auto fit = [&](uint32_t side) {
    // A very thin picture keeps at least one pixel: 10000 by 2 shrunk to 2400 would round to a
    // height of 0.
    return std::max(
        1u, static_cast<uint32_t>(std::lround(double(side) * longer_side / double(longer))));
  };
  Bitmap small{fit(bitmap.width), fit(bitmap.height), {}, bitmap.opaque};
  small.bgra.reserve(size_t{4} * small.width * small.height);
  Shares columns(bitmap.width, small.width), rows(bitmap.height, small.height);
  std::vector<float> sums(size_t{4} * small.width);
  for (const auto& row : rows.of) {
    std::ranges::fill(sums, 0.f);
    for (size_t y = 0; y < row.weights.size(); ++y) {
      const uint8_t* line = &bitmap.bgra[4 * (row.first + y) * bitmap.width];
      for (size_t x = 0; x < columns.of.size(); ++x) {
        const auto& column = columns.of[x];
        float* sum = &sums[4 * x];
        for (size_t i = 0; i < column.weights.size(); ++i) {
          // What can't be seen must not colour its neighbours.
          const uint8_t* pixel = line + 4 * (column.first + i);
          // The shares add up to 1 in both directions, so the summed weights are the new alpha
          // itself, and no separate count is needed.
          float weight = row.weights[y] * column.weights[i] * pixel[3];
          for (int channel = 0; channel < 3; ++channel) sum[channel] += weight * pixel[channel];
          sum[3] += weight;
        }
      }
    }
    // Dividing by the summed weight takes alpha out of the colours again. An opaque 200 and a
    // fully transparent pixel in equal shares give 25500 / 127.5, so 200, with alpha 128. Where
    // all is transparent the colours are 0, which avoids dividing by zero.
    for (size_t x = 0; x < columns.of.size(); ++x) {
      const float* sum = &sums[4 * x];
      for (int channel = 0; channel < 3; ++channel)
        small.bgra.push_back(
            sum[3] > 0 ? static_cast<uint8_t>(std::min(sum[channel] / sum[3] + 0.5f, 255.f)) : 0);
      small.bgra.push_back(static_cast<uint8_t>(std::min(sum[3] + 0.5f, 255.f)));
    }
  }
  return small;
}

}  // namespace pdf_editor::picture
