/*
 * Paints over rows of evenly spaced dots in a grey picture, so that they do not disturb the
 * reading of text. Small dark spots are found and sorted from left to right, then strung into rows
 * as they pass by. A row that can grow no further is painted white if it is long enough. When
 * nothing can be done, the picture comes back as it came.
 */
#include "pdf_engine/recognition/leaders.h"

#include <allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <vector>

namespace pdf_editor::recognise {
namespace {

// Leptonica's destroy functions want the address of the pointer, to clear it; here that is only
// the local copy.
struct Destroy {
  void operator()(PIX* picture) const { pixDestroy(&picture); }
  void operator()(BOXA* boxes) const { boxaDestroy(&boxes); }
};
using Picture = std::unique_ptr<PIX, Destroy>;

struct Dot {
  int x, y, width, height;
};

/// From left to right. Scans of printed pictures have far too many.
std::vector<Dot> find_dots(const Picture& grey) {
  constexpr int largest = 12;  // of letters with 18 points, at 300 dpi
  constexpr size_t most = 20'000;
  // Pixels darker than 200 count as black, and those that touch, even at a corner, form one spot.
  const Picture black(pixThresholdToBinary(grey.get(), 200));
  const std::unique_ptr<BOXA, Destroy> boxes(black ? pixConnCompBB(black.get(), 8) : nullptr);
  std::vector<Dot> dots;
  for (int i = 0; boxes && i < boxaGetCount(boxes.get()); ++i) {
    Dot dot{};
    boxaGetBoxGeometry(boxes.get(), i, &dot.x, &dot.y, &dot.width, &dot.height);
    if (dot.width <= largest && dot.height <= largest) dots.push_back(dot);
  }
  // With more than this no dot is returned at all, and the picture stays unchanged.
  if (dots.size() > most) dots.clear();
  std::ranges::sort(dots, {}, &Dot::x);
  return dots;
}

/// Dots side by side at equal distances.
using Row = std::vector<Dot>;

// A dot continues a row if it starts beyond the last dot, at about the same height and step. After
// dots at 100 and 110, one at 122 fits, as its step of 12 is within 3 of 10; one at 125 does not.
bool goes_on(const Row& row, const Dot& dot) {
  constexpr int widest = 60, tolerance = 3;
  const Dot& last = row.back();
  const int step = dot.x - last.x;
  return step > last.width && step <= widest && std::abs(dot.y - last.y) <= tolerance &&
         (row.size() < 2 || std::abs(step - (last.x - row[row.size() - 2].x)) <= tolerance);
}

}  // namespace

std::string without_leaders(std::string pgm) {
  constexpr size_t shortest = 6;
  const Picture grey(pixReadMem(reinterpret_cast<const l_uint8*>(pgm.data()), pgm.size()));
  if (!grey) return pgm;
  std::vector<Row> rows;
  bool has_leaders = false;
  const auto erase = [&](const Row& row) {
    // Shorter rows, such as the three dots of an ellipsis, stay in the picture.
    if (row.size() < shortest) return;
    has_leaders = true;
    constexpr int rim = 2;
    for (const Dot& dot : row)
      pixRasterop(grey.get(), dot.x - rim, dot.y - rim, dot.width + 2 * rim, dot.height + 2 * rim,
                  PIX_SET, nullptr, 0, 0);
  };
  for (const Dot& dot : find_dots(grey)) {
    constexpr int out_of_reach = 60;
    // The dots come sorted by x, so a row that ends more than 60 pixels behind cannot grow again.
    // Dropping it at once keeps the search below short.
    std::erase_if(rows, [&](const Row& row) {
      const bool has_ended = dot.x - row.back().x > out_of_reach;
      if (has_ended) erase(row);
      return has_ended;
    });
    const auto row = std::ranges::find_if(rows, [&](const Row& it) { return goes_on(it, dot); });
    if (row != rows.end())
      row->push_back(dot);
    else
      rows.push_back({dot});
  }
  // Rows still open at the end have not been looked at for painting yet.
  std::ranges::for_each(rows, erase);
  l_uint8* bytes = nullptr;
  size_t size = 0;
  if (!has_leaders || pixWriteMemPnm(&bytes, &size, grey.get()) != 0) return pgm;
  pgm.assign(reinterpret_cast<char*>(bytes), size);
  std::free(bytes);
  return pgm;
}

}  // namespace pdf_editor::recognise
