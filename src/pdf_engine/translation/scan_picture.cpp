/*
 * Measures printed words in the bitmap of a page: their colours, exact place, height and
 * blackness. Areas come in as points and become pixel boxes in one function; ink is then whatever
 * differs enough from the paper of the word. A caller takes the paper first, as ink is measured
 * against it, and puts both into the word together with a size before it asks for ends, area,
 * height or blackness. The picture and its scale never change, so nothing is carried from one call
 * to the next.
 */
#include "pdf_engine/translation/scan_picture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

namespace pdf_editor::translation {

int distance(content::marks::Colour a, content::marks::Colour b) {
  return std::abs(a.red - b.red) + std::abs(a.green - b.green) + std::abs(a.blue - b.blue);
}

// Both edges are rounded for themselves and held inside the picture, so an area beyond its border
// gives an empty box. At 2.5 pixels a point, x 10.1 and width 4 become the columns from 25 up to
// 35, without 35.
ScanPicture::Pixels ScanPicture::pixels_of(const Rect& area) const {
  const auto pixel = [&](float place, uint32_t size) {
    return std::clamp(static_cast<int>(std::lround(place * scale_)), 0, static_cast<int>(size));
  };
  return {pixel(area.x, picture_.width), pixel(area.y, picture_.height),
          pixel(area.x + area.width, picture_.width), pixel(area.y + area.height, picture_.height)};
}

ScanPicture::Colour ScanPicture::at(int x, int y) const {
  // Four bytes a pixel, blue first. x and y must lie inside the picture: has_ink cuts its area to
  // it, the other callers go through pixels_of.
  const size_t i = 4 * (static_cast<size_t>(y) * picture_.width + static_cast<size_t>(x));
  return {picture_.pixels[i + 2], picture_.pixels[i + 1], picture_.pixels[i]};
}

ScanPicture::Colour ScanPicture::paper(const Rect& area) const {
  std::array<std::array<size_t, 256>, 3> counts{};
  size_t all = 0;
  const Pixels pixels = pixels_of(area);
  for (int y = pixels.top; y < pixels.bottom; ++y)
    for (int x = pixels.left; x < pixels.right; ++x, ++all) {
      const Colour colour = at(x, y);
      ++counts[0][colour.red], ++counts[1][colour.green], ++counts[2][colour.blue];
    }
  // The median, for each channel by itself. Of 10 pixels, 4 with 20 and 6 with 250, it is 250, so
  // letters do not darken the paper while they cover less than half. An empty area runs on to 255,
  // which is white.
  const auto middle = [&](const std::array<size_t, 256>& count) {
    size_t value = 0;
    for (size_t seen = count[0]; value < 255 && 2 * seen <= all;) seen += count[++value];
    return static_cast<uint8_t>(value);
  };
  return {middle(counts[0]), middle(counts[1]), middle(counts[2])};
}

ScanPicture::Colour ScanPicture::ink(const Rect& area, Colour paper) const {
  const Pixels pixels = pixels_of(area);
  const auto each = [&](auto use) {
    for (int y = pixels.top; y < pixels.bottom; ++y)
      for (int x = pixels.left; x < pixels.right; ++x) use(at(x, y));
  };
  int most = 0;
  each([&](Colour colour) { most = std::max(most, distance(colour, paper)); });
  // The edges of letters are mixed with paper.
  std::array<size_t, 3> sum{};
  size_t count = 0;
  each([&](Colour colour) {
    // With a greatest distance of 600, pixels from 525 up count. Where all is paper, 0 < 0 leaves
    // nothing out, and the ink equals the paper.
    if (8 * distance(colour, paper) < 7 * most) return;
    sum[0] += colour.red, sum[1] += colour.green, sum[2] += colour.blue;
    ++count;
  });
  if (count == 0) return {};
  const auto mean = [&](size_t i) { return static_cast<uint8_t>(sum[i] / count); };
  return {mean(0), mean(1), mean(2)};
}

bool ScanPicture::has_ink(const Pixels& area, const Word& word) const {
  // A quarter of the way from paper to ink: 150 of 600. Where the two are nearly alike, slight
  // differences below 12 still count as paper.
  const int least = std::max(distance(word.paper, word.ink) / 4, 12);
  const int right = std::min(area.right, static_cast<int>(picture_.width));
  const int bottom = std::min(area.bottom, static_cast<int>(picture_.height));
  for (int y = std::max(area.top, 0); y < bottom; ++y)
    for (int x = std::max(area.left, 0); x < right; ++x)
      if (distance(at(x, y), word.paper) >= least) return true;
  return false;
}

bool ScanPicture::is_line(int x, const Word& word) const {
  // From 1.1 sizes above the base line to 0.3 below it, without a gap. The width of 0 does not
  // matter, as only top and bottom are used.
  const Pixels box = pixels_of({word.x, word.baseline - 1.1f * word.size, 0, 1.4f * word.size});
  for (int y = box.top; y < box.bottom; ++y)
    if (!has_ink({x, y, x + 1, y + 1}, word)) return false;
  return box.top < box.bottom;
}

void ScanPicture::find_ends(Word& word, float start, float end) const {
  // Without the line that may run below it.
  const Pixels band =
      pixels_of({word.x, word.baseline - 0.85f * word.size, word.width, 0.8f * word.size});
  const auto is_clean = [&](int x) {
    return !has_ink({x, band.top, x + 1, band.bottom}, word) || is_line(x, word);
  };
  // For size 10 at 2.5 pixels a point, more than 4 clean columns end the word, and it grows by at
  // most 20 columns on either side.
  const int between_letters = steps(0.15f * word.size), most = steps(0.8f * word.size);
  const int first = std::max(steps(start), band.left - most);
  const int last = std::min(steps(end - 0.1f * word.size), band.right + most);
  int left = band.right, right = band.left;
  // Starts at the far edge, so left ends at the outermost ink even where that lies inside the
  // given width. Gaps end the search only beyond this width.
  for (int x = band.right - 1, clean = 0; x >= first; --x) {
    clean = is_clean(x) ? clean + 1 : 0;
    if (clean == 0) left = x;
    if (x < band.left && clean > between_letters) break;
  }
  for (int x = band.left, clean = 0; x < last; ++x) {
    clean = is_clean(x) ? clean + 1 : 0;
    if (clean == 0) right = x + 1;
    if (x >= band.right && clean > between_letters) break;
  }
  // No ink was found: the word keeps the place it came with.
  if (left >= right) return;
  word.x = static_cast<float>(left) / scale_;
  word.width = static_cast<float>(right - left) / scale_;
}

ScanPicture::Rect ScanPicture::area_of(const Word& word) const {
  Pixels box = pixels_of({word.x, word.baseline - 0.8f * word.size, word.width, 1.05f * word.size});
  // Up to the first clean row, or where the next line may begin.
  const auto row = [&](int y) { return Pixels{box.left, y, box.right, y + 1}; };
  // At the border of the picture has_ink finds nothing, which also ends the growing.
  for (int i = steps(0.15f * word.size); i > 0 && has_ink(row(box.top - 1), word); --i) --box.top;
  for (int i = steps(0.2f * word.size); i > 0 && has_ink(row(box.bottom), word); --i) ++box.bottom;
  const auto points = [&](int pixels) { return static_cast<float>(pixels) / scale_; };
  // The edges of letters are pale, and other programs draw the patch less exactly.
  constexpr int margin = 2;
  return {points(box.left - margin), points(box.top - margin),
          points(box.right - box.left + 2 * margin), points(box.bottom - box.top + 2 * margin)};
}

float ScanPicture::height_of(const Word& word) const {
  const Pixels box =
      pixels_of({word.x, word.baseline - 0.2f * word.size, word.width, 0.2f * word.size});
  std::vector<int> columns;
  for (int x = box.left; x < box.right; ++x)
    if (!is_line(x, word)) columns.push_back(x);
  // Columns of a table line are left out, since they would offer no clean row. If no others
  // remain, the height stays near 0.2 sizes.
  int top = box.top;
  while (top > 0 && std::ranges::any_of(columns, [&](int x) {
           return has_ink({x, top - 1, x + 1, top}, word);
         }))
    --top;
  return word.baseline - static_cast<float>(top) / scale_;
}

float ScanPicture::blackness(const Word& word) const {
  const Pixels box =
      pixels_of({word.x, word.baseline - 0.45f * word.size, word.width, 0.45f * word.size});
  // Pale pixels count in part: a box half full of ink gives 0.5. Where ink equals paper or the box
  // is empty, all stays 0.
  int64_t black = 0, all = 0;
  for (int y = box.top; y < box.bottom; ++y)
    for (int x = box.left; x < box.right; ++x, all += distance(word.ink, word.paper))
      black += distance(at(x, y), word.paper);
  return all > 0 ? static_cast<float>(black) / static_cast<float>(all) : 0;
}

}  // namespace pdf_editor::translation
