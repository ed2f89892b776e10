#pragma once

#include <optional>
#include <vector>

#include "framework/geometry.h"
#include "pdf_editor/viewer/page_point.h"
#include "pdf_engine/engine/snapshot.h"

namespace pdf_editor::viewer {

/// Places in the page table, from `start` up to, not including, `end`.
struct PageRange {
  size_t start = 0, end = 0;
  bool contains(size_t page) const { return page >= start && page < end; }
  bool operator==(const PageRange&) const = default;
};

/// Where the pages stand at one zoom: one below the other, on whole device pixels. Lengths are
/// logical pixels; places are in the content, which `scroll` moves under the view.
class PageLayout {
 public:
  using Point = framework::Point;
  using Size = framework::Size;
  using Bounds = framework::Bounds;

  static constexpr float margin = 24;  ///< around all pages together
  static constexpr float gap = 14;     ///< between two pages

  PageLayout() = default;
  /// `zoom`: pixels for each point. `scale`: device pixels for each pixel.
  PageLayout(const std::vector<engine::PageEntry>& pages, float zoom, Size view, float scale);

  size_t count() const { return pages_.size(); }
  float zoom() const { return zoom_; }
  float scale() const { return scale_; }
  Size view() const { return view_; }
  Size content() const { return content_; }

  /// A page that fits into the view stays in its middle, however the others are scrolled.
  bool is_centred(size_t page) const { return pages_[page].centred; }
  Bounds bounds(size_t page, Point scroll) const;
  float top(size_t page) const { return pages_[page].bounds.top(); }

  Point max_scroll() const;
  Point clamp(Point scroll) const;

  /// The page at a height; the gap below a page belongs to it. There must be pages.
  size_t page_at(float y) const;
  /// Those that reach into [top, bottom].
  PageRange pages_between(float top, float bottom) const;
  /// The one that counts as the page in view; `before` when none is seen.
  size_t most_visible(float scroll_y, size_t before) const;

  /// `at` is a point of the view. None beside the pages.
  std::optional<PagePoint> point_at(Point at, Point scroll) const;
  /// The nearest place on the page at that height.
  std::optional<PagePoint> nearest_point(Point at, Point scroll) const;
  Point point_on(size_t page, Point at, Point scroll) const;

 private:
  struct Slot {
    Bounds bounds;  ///< x of a centred page counts from the view's left edge
    bool centred;
  };
  std::vector<Slot> pages_;
  float zoom_ = 1, scale_ = 1;
  Size view_, content_;
};

/// The width that most pages have, rounded to points; the first of those equally frequent.
float typical_page_width(const std::vector<engine::PageEntry>& pages);

}  // namespace pdf_editor::viewer
