#include "pdf_engine/engine/page_lookup.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

namespace pdf_editor::engine {

Result<FoundPage, EngineError> resolve_page(const PageTable& pages, const PageSelector& selector) {
  if (auto* position = std::get_if<uint32_t>(&selector)) {
    if (*position >= pages->size()) return Err(EngineError::no_such_page(*position));
    return FoundPage{*position, (*pages)[*position]};
  }
  const auto& key = std::get<PageKey>(selector);
  auto found = std::ranges::find(*pages, key, &PageEntry::key);
  if (found == pages->end()) return Err(EngineError(EngineError::Kind::PageChanged));
  return FoundPage{static_cast<uint32_t>(found - pages->begin()), *found};
}

Result<std::vector<uint32_t>, EngineError> page_positions(const PageTable& pages,
                                                          const std::vector<uint64_t>& ids) {
  if (ids.empty()) return Err(EngineError(EngineError::Kind::NotApplicable));
  std::unordered_set<uint64_t> wanted(ids.begin(), ids.end());
  std::vector<uint32_t> positions;
  for (uint32_t i = 0; i < pages->size(); ++i)
    if (wanted.contains((*pages)[i].key.id)) positions.push_back(i);
  if (positions.size() != wanted.size()) return Err(EngineError(EngineError::Kind::PageChanged));
  return positions;
}

Result<uint32_t, EngineError> place_of(const PageTable& pages, const InsertPosition& to) {
  using enum InsertPosition::Place;
  if (to.place == Start) return 0;
  if (to.place == End) return static_cast<uint32_t>(pages->size());
  auto page = std::ranges::find(*pages, to.page_id, [](auto& entry) { return entry.key.id; });
  if (page == pages->end()) return Err(EngineError(EngineError::Kind::PageChanged));
  return static_cast<uint32_t>(page - pages->begin()) + (to.place == After ? 1 : 0);
}

Result<PageTransform, EngineError> page_transform(FPDF_PAGE page) {
  // PDFium answers in whole device units: 32 of them a point, over a long distance.
  constexpr float units = 32, distance = 1000, longest = 200000;
  float width = pdfium.FPDF_GetPageWidthF(page), height = pdfium.FPDF_GetPageHeightF(page);
  auto usable = [](float side) { return std::isfinite(side) && side >= 1; };
  if (!usable(width) || !usable(height)) width = 612, height = 792;
  int device_width = static_cast<int>(std::lround(std::min(width, longest) * units));
  int device_height = static_cast<int>(std::lround(std::min(height, longest) * units));

  struct Point {
    float x = 0, y = 0;
  };
  bool mapped = true;
  auto map = [&](double x, double y) {
    int device_x = 0, device_y = 0;
    mapped &= pdfium.FPDF_PageToDevice(page, 0, 0, device_width, device_height, 0, x, y, &device_x,
                                       &device_y) != 0;
    return Point{static_cast<float>(device_x) / units, static_cast<float>(device_y) / units};
  };
  Point zero = map(0, 0), right = map(distance, 0), up = map(0, distance);
  if (!mapped) return Err(EngineError::failed("the page has no usable size"));
  return PageTransform{(right.x - zero.x) / distance,
                       (right.y - zero.y) / distance,
                       (up.x - zero.x) / distance,
                       (up.y - zero.y) / distance,
                       zero.x,
                       zero.y};
}

Rect to_display(const PageTransform& t, float left, float bottom, float right, float top) {
  float x1 = t.a * left + t.c * bottom + t.e, y1 = t.b * left + t.d * bottom + t.f;
  float x2 = t.a * right + t.c * top + t.e, y2 = t.b * right + t.d * top + t.f;
  Rect box{std::min(x1, x2), std::min(y1, y2), std::abs(x2 - x1), std::abs(y2 - y1)};
  bool finite = std::isfinite(box.x) && std::isfinite(box.y) && std::isfinite(box.width) &&
                std::isfinite(box.height);
  return finite ? box : Rect{};
}

}  // namespace pdf_editor::engine
