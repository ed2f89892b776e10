/*
 * Sorts areas into horizontal rows of the page, so that a search looks only at the rows that its
 * box crosses. The rows hold indexes into one list of entries, which keeps the order in which the
 * areas were given. A second function drops repeated areas.
 */
#include "pdf_engine/redaction/area_map.h"

#include <algorithm>
#include <set>

namespace pdf_editor::redact {
namespace {

constexpr size_t row_count = 256;

/// What lies above or below all rows belongs to the last or the first one.
size_t row_at(double height) {
  // Height 20 falls into row 2. The limit comes before the cast, because a huge or endless height
  // does not fit an integer.
  constexpr double row_height = 8;
  return height > 0 ? static_cast<size_t>(std::min(height / row_height, row_count - 1.)) : 0;
}

}  // namespace

AreaMap::AreaMap(const Areas& areas) : rows_(row_count) {
  for (const Area& area : areas) {
    constexpr double hair = 0.01;  // turning it back and forth is not exact
    const pdf::Rect exact = area.bounds();
    const pdf::Rect bounds{exact.left - hair, exact.bottom - hair, exact.right + hair,
                           exact.top + hair};
    // The index is the size before the entry is added, so the rows must be filled first.
    for (size_t row = row_at(bounds.bottom); row <= row_at(bounds.top); ++row)
      rows_[row].push_back(entries_.size());
    entries_.push_back({bounds, area});
  }
}

Areas AreaMap::near(const pdf::Rect& box) const {
  std::vector<size_t> found;
  for (size_t row = row_at(box.bottom); row <= row_at(box.top); ++row)
    for (const size_t index : rows_[row])
      if (const pdf::Rect& it = entries_[index].bounds;
          it.left <= box.right && it.right >= box.left && it.bottom <= box.top &&
          it.top >= box.bottom)
        found.push_back(index);
  // An area that spans several rows is found once in each. Sorting the indexes brings the repeats
  // together and restores the given order.
  std::ranges::sort(found);
  found.erase(std::ranges::unique(found).begin(), found.end());
  Areas areas;
  for (const size_t index : found) areas.push_back(entries_[index].area);
  return areas;
}

Areas distinct(const Areas& areas) {
  std::set<std::array<double, 6>> seen;
  Areas left;
  for (const Area& area : areas) {
    // The direction is private to the area, so it is won back as the way from its origin to (1,
    // 0).
    const content::Place start = area.to_page({0, 0}), along = area.to_page({1, 0});
    const pdf::Rect& box = area.box;
    if (seen.insert(
                {along.x - start.x, along.y - start.y, box.left, box.bottom, box.right, box.top})
            .second)
      left.push_back(area);
  }
  return left;
}

}  // namespace pdf_editor::redact
