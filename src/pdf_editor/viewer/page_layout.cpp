#include "pdf_editor/viewer/page_layout.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace pdf_editor::viewer {

using framework::Bounds;
using framework::Point;

PageLayout::PageLayout(const std::vector<engine::PageEntry>& pages, float zoom, Size view,
                       float scale)
    : zoom_(zoom), scale_(scale), view_(view) {
  const float device = std::max(scale, 1.0f);
  auto snap = [&](float value) { return std::round(value * device) / device; };
  // A file may claim any size for its pages.
  auto length = [&](float points) {
    return std::isfinite(points) ? snap(std::max(points, 0.0f) * zoom) : 0.0f;
  };

  float widest = 0;
  for (const auto& page : pages) widest = std::max(widest, length(page.width));
  content_.width = std::max(widest + 2 * margin, view.width);

  pages_.reserve(pages.size());
  // Float would lose pixels further down in a document of thousands of pages.
  double top = margin;
  for (const auto& page : pages) {
    const float width = length(page.width), height = length(page.height);
    const bool centred = view.width + 0.5f >= width + 2 * margin;
    const float x = snap(((centred ? view.width : content_.width) - width) / 2);
    const auto y = static_cast<float>(std::round(top * device) / device);
    pages_.push_back({{{x, y}, {width, height}}, centred});
    top += height + gap;
  }
  content_.height = pages.empty() ? 0 : static_cast<float>(top - gap + margin);
}

Bounds PageLayout::bounds(size_t page, Point scroll) const {
  const Slot& slot = pages_[page];
  return slot.centred ? slot.bounds.moved({scroll.x, 0}) : slot.bounds;
}

Point PageLayout::max_scroll() const {
  return {std::max(content_.width - view_.width, 0.0f),
          std::max(content_.height - view_.height, 0.0f)};
}

Point PageLayout::clamp(Point scroll) const {
  const Point most = max_scroll();
  return {std::clamp(scroll.x, 0.0f, most.x), std::clamp(scroll.y, 0.0f, most.y)};
}

size_t PageLayout::page_at(float y) const {
  auto found = std::ranges::partition_point(
      pages_, [&](const Slot& slot) { return slot.bounds.bottom() + gap < y; });
  return std::min<size_t>(static_cast<size_t>(found - pages_.begin()), pages_.size() - 1);
}

PageRange PageLayout::pages_between(float top, float bottom) const {
  auto start = std::ranges::partition_point(
      pages_, [&](const Slot& slot) { return slot.bounds.bottom() < top; });
  auto end = std::partition_point(start, pages_.end(),
                                  [&](const Slot& slot) { return slot.bounds.top() <= bottom; });
  return {static_cast<size_t>(start - pages_.begin()), static_cast<size_t>(end - pages_.begin())};
}

size_t PageLayout::most_visible(float scroll_y, size_t before) const {
  if (scroll_y <= 0.5f) return 0;
  const float bottom = scroll_y + view_.height;
  const PageRange seen = pages_between(scroll_y, bottom);
  if (seen.start >= seen.end) return before;
  const size_t last = seen.end - 1;
  const bool at_end = scroll_y >= max_scroll().y - 0.5f;
  if (at_end && last > seen.start && pages_[last].bounds.bottom() <= bottom) return last;

  size_t best = seen.start;
  float most = -1;
  for (size_t page = seen.start; page < seen.end; ++page) {
    const Bounds& it = pages_[page].bounds;
    const float visible = std::min(it.bottom(), bottom) - std::max(it.top(), scroll_y);
    if (visible >= most) best = page, most = visible;
  }
  return best;
}

std::optional<PagePoint> PageLayout::point_at(Point at, Point scroll) const {
  if (pages_.empty()) return std::nullopt;
  const Point place = at + scroll;
  const size_t page = page_at(place.y);
  const Bounds area = bounds(page, scroll);
  if (place.x < area.left() || place.x > area.right() || place.y < area.top() ||
      place.y > area.bottom())
    return std::nullopt;
  return PagePoint{page, point_on(page, at, scroll)};
}

std::optional<PagePoint> PageLayout::nearest_point(Point at, Point scroll) const {
  if (pages_.empty()) return std::nullopt;
  const size_t page = page_at(at.y + scroll.y);
  return PagePoint{page, point_on(page, at, scroll)};
}

Point PageLayout::point_on(size_t page, Point at, Point scroll) const {
  const Bounds area = bounds(page, scroll);
  const Point from_corner = at + scroll - area.origin;
  return Point{std::clamp(from_corner.x, 0.0f, area.size.width),
               std::clamp(from_corner.y, 0.0f, area.size.height)} *
         (1 / zoom_);
}

float typical_page_width(const std::vector<engine::PageEntry>& pages) {
  struct Seen {
    size_t count = 0, first = 0;
  };
  std::unordered_map<float, Seen> widths;
  for (size_t i = 0; i < pages.size(); ++i) {
    const float width = std::isfinite(pages[i].width) ? std::round(pages[i].width) : 1;
    auto [seen, is_new] = widths.try_emplace(std::max(width, 1.0f), Seen{0, i});
    ++seen->second.count;
  }
  float typical = 612;
  Seen best;
  for (const auto& [width, seen] : widths)
    if (seen.count > best.count || (seen.count == best.count && seen.first < best.first))
      typical = width, best = seen;
  return typical;
}

}  // namespace pdf_editor::viewer
