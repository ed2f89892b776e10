#include "pdf_engine/content/marks/shown_page.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/write.h"

namespace pdf_editor::content::marks {

ShownPage::ShownPage(const pdf::PageEntry& page)
    : turns_(static_cast<int>(((page.rotate.value_or(0) / 90) % 4 + 4) % 4)),
      box_(pdf::visible_box(page)) {}

ShownPage ShownPage::turned(int quarters) const {
  ShownPage page = *this;
  page.turns_ = (turns_ + quarters) & 3;
  return page;
}

Point ShownPage::to_shown(double x, double y) const {
  double left = x - box_.left, right = box_.right - x;
  double below = y - box_.bottom, above = box_.top - y;
  auto point = [](double a, double b) {
    return Point{static_cast<float>(a), static_cast<float>(b)};
  };
  switch (turns_) {
    case 1:
      return point(below, left);
    case 2:
      return point(right, below);
    case 3:
      return point(above, right);
    default:
      return point(left, above);
  }
}

Point ShownPage::to_page(Point shown) const {
  auto point = [](double a, double b) {
    return Point{static_cast<float>(a), static_cast<float>(b)};
  };
  switch (turns_) {
    case 1:
      return point(box_.left + shown.y, box_.bottom + shown.x);
    case 2:
      return point(box_.right - shown.x, box_.bottom + shown.y);
    case 3:
      return point(box_.right - shown.y, box_.top - shown.x);
    default:
      return point(box_.left + shown.x, box_.top - shown.y);
  }
}

Rect ShownPage::to_shown(const pdf::Box& box) const {
  return bounds_of({to_shown(box[0], box[1]), to_shown(box[2], box[3])});
}

pdf::Box ShownPage::to_page(const Rect& shown) const {
  Rect box = bounds_of({to_page(Point{shown.x, shown.y}),
                        to_page(Point{shown.x + shown.width, shown.y + shown.height})});
  return {box.x, box.y, box.x + box.width, box.y + box.height};
}

std::string ShownPage::matrix_operator() const {
  constexpr const char* turned[] = {"1 0 0 -1", "0 1 1 0", "-1 0 0 1", "0 -1 -1 0"};
  Point origin = to_page(Point{0, 0});
  return fmt::format("{} {} {} cm", turned[turns_], pdf::write::fmt_number(origin.x),
                     pdf::write::fmt_number(origin.y));
}

Rect grown(const Rect& box, float by) {
  return {box.x - by, box.y - by, box.width + 2 * by, box.height + 2 * by};
}

Rect bounds_of(const Stroke& points) {
  if (points.empty()) return {};
  auto [left, right] = std::ranges::minmax(points, {}, &Point::x);
  auto [top, bottom] = std::ranges::minmax(points, {}, &Point::y);
  return {left.x, top.y, right.x - left.x, bottom.y - top.y};
}

}  // namespace pdf_editor::content::marks
