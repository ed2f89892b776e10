/*
 * Draws scrolled content so that the view ends between two lines of text instead of through one.
 * Layout and prepaint pass straight through to the content; only paint narrows the mask, using the
 * placed lines that it shares with its caller. These must therefore be filled in before paint
 * runs.
 */
#include "ui_base/text/whole_lines.h"

#include <algorithm>

#include "framework/window.h"

namespace ui_base::text {

using namespace framework;

namespace {

class WholeLinesNode final : public ElementNode {
 public:
  WholeLinesNode(Element content, ScrollHandle scroll, AllLines lines)
      : content_(std::move(content)), scroll_(std::move(scroll)), lines_(std::move(lines)) {}

  LayoutId request_layout(Window& window) override { return content_.request_layout(window); }
  void prepaint(const Bounds&, Window& window) override { content_.prepaint(window); }
  void paint(const Bounds& bounds, Window& window) override {
    Bounds seen = scroll_.viewport();
    // Content that ends in view, give or take a pixel, needs no cut.
    if (bounds.bottom() <= seen.bottom() + 1) return content_.paint(window);
    // Of a line that is higher than the view, its upper part has to do.
    float height = end_of_whole_lines(*lines_, seen.bottom()) - seen.top();
    if (height > 1) seen.size.height = height;
    window.with_content_mask({seen}, [&] { content_.paint(window); });
  }

 private:
  Element content_;
  ScrollHandle scroll_;
  AllLines lines_;
};

}  // namespace

// First moves the end up to the top of the highest row that crosses the edge: with the edge at 100
// and a row from 90 to 110, it becomes 90. Then it looks for the lowest row that ends above. If
// that one ends at 80 and is 20 high, the gap of 10 is less than a row, and the result is 80; a
// wider gap, which may hold something else, stays in view.
float end_of_whole_lines(const std::vector<PlacedLines>& lines, float edge) {
  auto row_at = [](const PlacedLines& it, float y) {
    return it.place->caret(it.place->closest_index({it.bounds.left(), y}));
  };
  float end = edge;
  for (const PlacedLines& it : lines)
    if (it.bounds.top() < edge && it.bounds.bottom() > edge + 1)
      if (float top = row_at(it, edge).top(); top < edge - 1) end = std::min(end, top);
  // What belongs to the next line, such as a frame around it, is none of this one's.
  float above = 0, height = 0;
  for (const PlacedLines& it : lines) {
    if (it.bounds.top() >= end) continue;
    // One pixel above the end, so that the point falls into the last row and not the one after it.
    Bounds row = row_at(it, std::min(it.bounds.bottom(), end) - 1);
    if (row.bottom() <= end + 1 && row.bottom() > above)
      above = row.bottom(), height = row.size.height;
  }
  return end - above > 1 && end - above < height ? above : end;
}

Element whole_lines(Element content, ScrollHandle scroll, AllLines lines) {
  return Element(static_cast<ElementNode*>(
      make_node<WholeLinesNode>(std::move(content), std::move(scroll), std::move(lines))));
}

}  // namespace ui_base::text
